import { type ReactNode, useEffect, useRef } from 'react';
import { Form } from '../../shell/kit/index.ts';

interface EntryFormProps {
  onSubmit: () => void;
  /** Fields are disabled while busy, and lose the focus. */
  busy: boolean;
  children: ReactNode;
}

/** Focuses the first field, and after a failed attempt the one that was used last. */
export function EntryForm({ onSubmit, busy, children }: EntryFormProps) {
  const form = useRef<HTMLFormElement>(null);
  const lastField = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!busy) (lastField.current ?? form.current?.querySelector('input'))?.focus();
  }, [busy]);
  return (
    <Form
      ref={form}
      className="entry-form"
      onSubmit={onSubmit}
      onFocus={({ target }) => {
        if (target instanceof HTMLInputElement) lastField.current = target;
      }}
    >
      {children}
    </Form>
  );
}
