import { type ReactNode, useEffect, useRef } from 'react';
import { Form } from '../../shell/kit/index.ts';

interface EntryFormProps {
  onSubmit: () => void;
  /** The fields are disabled meanwhile, which takes the focus from them. */
  busy: boolean;
  children: ReactNode;
}

/** Begins in its first field, and goes on where the person was when an attempt has failed. */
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
