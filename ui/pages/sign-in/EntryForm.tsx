import type { ReactNode } from 'react';

interface EntryFormProps {
  onSubmit: () => void;
  children: ReactNode;
}

/** Sent by its button and by Enter. What is wrong with it the screen tells itself, not the browser. */
export const EntryForm = ({ onSubmit, children }: EntryFormProps) => (
  <form
    className="entry-form"
    noValidate
    onSubmit={event => {
      event.preventDefault();
      onSubmit();
    }}
  >
    {children}
  </form>
);
