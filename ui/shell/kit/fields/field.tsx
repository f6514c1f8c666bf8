import { CircleAlert } from 'lucide-react';
import { createContext, type ReactNode, useContext, useId, useState } from 'react';
import { cx } from '../cx.ts';

interface FieldProps {
  label: ReactNode;
  required?: boolean;
  hint?: ReactNode;
  error?: ReactNode;
  children: ReactNode;
}

interface FieldLink {
  id?: string;
  'aria-describedby'?: string;
  'aria-invalid'?: true;
  'aria-required'?: true;
}

const FieldContext = createContext<FieldLink>({});

/** Links a control to the `Field` around it. Every control of the kit spreads this first. */
export const useField = () => useContext(FieldContext);

/** The place for a control's own notes on what was typed. */
export const NotesContext = createContext<HTMLElement | null>(null);

/** A label above one control, and its error or hint below. */
export function Field({ label, required, hint, error, children }: FieldProps) {
  const id = useId();
  const noteId = `${id}-note`;
  const link: FieldLink = {
    id,
    'aria-describedby': error || hint ? noteId : undefined,
    'aria-invalid': error ? true : undefined,
    'aria-required': required ? true : undefined,
  };
  return (
    <div className="field">
      <label className={cx('label', required && 'required')} htmlFor={id}>
        {label}
      </label>
      <WithNotes>
        <FieldContext value={link}>{children}</FieldContext>
      </WithNotes>
      {error ? (
        <p className="error" id={noteId} role="alert">
          <CircleAlert />
          <span>{error}</span>
        </p>
      ) : (
        hint && (
          <p className="hint" id={noteId}>
            {hint}
          </p>
        )
      )}
    </div>
  );
}

/**
 * Their place is a state, for notes that are there from the first moment, but not one of `Field`, which would draw its
 * control twice.
 */
function WithNotes({ children }: { children: ReactNode }) {
  const [notes, setNotes] = useState<HTMLElement | null>(null);
  return (
    <>
      <NotesContext value={notes}>{children}</NotesContext>
      <div className="notes" ref={setNotes} />
    </>
  );
}

/** For a hint about what was just typed. It is scrolled to, since a low window may end above it. */
export const Caveat = ({ children }: { children: ReactNode }) => (
  <span className="text-warning-ink" ref={scrollTo}>
    {children}
  </span>
);

const scrollTo = (hint: HTMLElement | null) => hint?.scrollIntoView({ block: 'nearest' });

/** Two fields side by side, one below the other in a narrow window. */
export const FieldRow = ({ children }: { children: ReactNode }) => <div className="form-row">{children}</div>;
