import { CircleAlert } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, type Ref, useContext, useState } from 'react';
import { createPortal } from 'react-dom';
import { useLanguage } from '../../contexts/language.tsx';
import { useUnread } from './controls.ts';
import { NotesContext } from './field.tsx';
import type { Reading } from './typed.ts';

interface TypedTextOptions<V> {
  ref?: Ref<HTMLInputElement>;
  value: V;
  onChange: (value: V) => void;
  show: (value: V) => string;
  /** `over` is what stood there before it was typed. */
  read: (text: string, over: V) => Reading<V>;
}

/**
 * A field whose text means a value. What is typed stands until the field is left, then what it means. A text that
 * means nothing changes no value: it stays, marked with the reason, and its form is not sent.
 */
export function useTypedText<V>({ ref, value, onChange, show, read }: TypedTextOptions<V>) {
  const { t } = useLanguage();
  const [typed, setTyped] = useState<{ text: string; over: V; leftAt?: { value: V } }>();
  // What was left unread goes when the value changes elsewhere: by the calendar, or by another choice in the form.
  const shown = typed?.leftAt && typed.leftAt.value !== value ? undefined : typed;
  const reading = shown && read(shown.text, shown.over);
  const refusal = reading && 'refusal' in reading ? reading.refusal : undefined;
  const refused = refusal && t(refusal.key, refusal.params);
  const isMarked = Boolean(refusal && shown?.leftAt);
  const input = useUnread(ref, refused);

  function type(text: string) {
    const over = shown ? shown.over : value;
    setTyped({ text, over });
    const meant = read(text, over);
    if ('value' in meant) onChange(meant.value);
  }

  const leave = () => onceReleased(() => setTyped(shown && refusal && { ...shown, leftAt: { value } }));

  let note: ReactNode;
  if (isMarked) note = <Refused>{refused}</Refused>;
  else if (reading && 'value' in reading && !reading.isAsTyped)
    note = t('common.number_input.saved_as', { value: show(reading.value) });

  return {
    input: {
      ref: input,
      'data-retyped': '', // a click selects it whole
      value: shown?.text ?? show(value),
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

/** What is longer than its place stays whole, marked with the reason, and its form is not sent: nothing is cut off. */
export function useMostLetters<Control extends HTMLInputElement | HTMLTextAreaElement>(
  ref: Ref<Control> | undefined,
  text: string,
  max?: number,
) {
  const { t } = useLanguage();
  const isTooLong = max !== undefined && text.length > max;
  const refused = isTooLong ? t('common.text_input.too_long', { max, length: text.length }) : undefined;
  return {
    input: { ref: useUnread(ref, refused), ...(isTooLong && { 'aria-invalid': true as const }) },
    note: refused && (
      <Note>
        <Refused>{refused}</Refused>
      </Note>
    ),
  };
}

/** A note that comes or goes as a button is pressed would move it from under the pointer, and the press be lost. */
export function onceReleased(act: () => void) {
  if (!document.documentElement.matches(':active')) act();
  else addEventListener('mouseup', () => setTimeout(act), { once: true, capture: true });
}

/** Stands below the control in its `Field`, or right behind it where there is none. */
export function Note({ children }: { children: ReactNode }) {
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
