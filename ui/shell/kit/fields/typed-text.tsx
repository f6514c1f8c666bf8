import { CircleAlert } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useContext, useState } from 'react';
import { createPortal } from 'react-dom';
import { useLanguage } from '../../contexts/language.tsx';
import { NotesContext } from './field.tsx';
import type { Reading } from './typed.ts';

interface TypedTextOptions<V> {
  value: V;
  onChange: (value: V) => void;
  show: (value: V) => string;
  read: (text: string) => Reading<V>;
}

/**
 * A field whose text means a value. What is typed stands until the field is left, then what it means. A text that
 * means nothing changes no value: it stays, marked with the reason, and `sendOnceRead` leads back to it.
 */
export function useTypedText<V>({ value, onChange, show, read }: TypedTextOptions<V>) {
  const { t } = useLanguage();
  const [typed, setTyped] = useState<{ text: string; leftAt?: { value: V } }>();
  // What was left unread goes when the value changes elsewhere: by the calendar, or by another choice in the form.
  const shown = typed?.leftAt && typed.leftAt.value !== value ? undefined : typed;
  const reading = shown && read(shown.text);
  const refusal = reading && 'refusal' in reading ? reading.refusal : undefined;
  const isMarked = Boolean(refusal && shown?.leftAt);

  function type(text: string) {
    setTyped({ text });
    const meant = read(text);
    if ('value' in meant) onChange(meant.value);
  }

  const leave = () => setTyped(shown && refusal && { ...shown, leftAt: { value } });

  let note: ReactNode;
  if (refusal && isMarked) note = <Refused>{t(refusal.key, refusal.params)}</Refused>;
  else if (reading && 'value' in reading && !reading.isAsTyped)
    note = t('common.number_input.saved_as', { value: show(reading.value) });

  return {
    input: {
      value: shown?.text ?? show(value),
      'data-unread': refusal ? true : undefined,
      ...(isMarked && { 'aria-invalid': true as const }),
    },
    note: note && <Note>{note}</Note>,
    isRead: !refusal,
    type,
    leave,
    /** Enter sends the form, and what it sends must be seen. */
    leaveOnEnter: (event: KeyboardEvent) => event.key === 'Enter' && leave(),
    /** The value is about to be set in another way than by typing. */
    forget: () => setTyped(undefined),
  };
}

/** Stands below the control in its `Field`, or right behind it where there is none. */
function Note({ children }: { children: ReactNode }) {
  const place = useContext(NotesContext)?.current;
  const note = (
    <div className="hint" role="status">
      {children}
    </div>
  );
  return place ? createPortal(note, place) : note;
}

const Refused = ({ children }: { children: ReactNode }) => (
  <span className="error">
    <CircleAlert />
    <span>{children}</span>
  </span>
);

/** Sends what the fields hold, or leads to the first of them whose text means nothing. */
export function sendOnceRead(fields: ParentNode | null, send: () => void) {
  const unread = fields?.querySelector<HTMLElement>('[data-unread]:enabled');
  if (unread) unread.focus();
  else send();
}
