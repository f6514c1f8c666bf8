import { type ReactNode, useEffect, useRef } from 'react';
import { Form } from '../../shell/kit/index.ts';

interface EntryFormProps {
  onSubmit: () => void;
  children: ReactNode;
}

/** Begins in its first field. */
export function EntryForm({ onSubmit, children }: EntryFormProps) {
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => form.current?.querySelector('input')?.focus(), []);
  return (
    <Form ref={form} className="entry-form" onSubmit={onSubmit}>
      {children}
    </Form>
  );
}
