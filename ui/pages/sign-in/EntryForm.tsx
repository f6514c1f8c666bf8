import { type ReactNode, useEffect, useRef } from 'react';

interface EntryFormProps {
  onSubmit: () => void;
  children: ReactNode;
}

/**
 * Begins in its first field and is sent by its button or by Enter. What is wrong with the entries the screen tells
 * itself, not the browser.
 */
export function EntryForm({ onSubmit, children }: EntryFormProps) {
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => form.current?.querySelector('input')?.focus(), []);
  return (
    <form
      ref={form}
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
}
