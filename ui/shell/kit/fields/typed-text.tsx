import { CircleAlert } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, type Ref, useContext, useState } from 'react';
import { createPortal } from 'react-dom';
import { useLanguage } from '../../contexts/language.tsx';
import { useUnreadable } from './controls.ts';
import { NotesContext } from './field.tsx';
import type { Reading } from './typed.ts';

interface TypedTextOptions<V> {
  ref?: Ref<HTMLInputElement>;
  value: V;
  onChange: (value: V) => void;
  show: (value: V) => string;
  /** `over` is the value before the user typed. */
  read: (text: string, over: V) => Reading<V>;
}

/**
 * For a field whose text is read as a value, such as a day. The typed text is shown until the user leaves the field,
 * then the value. An unreadable text stays, with the reason, and its form can't be saved.
 */
export function useTypedText<V>({ ref, value, onChange, show, read }: TypedTextOptions<V>) {
  const { t } = useLanguage();
  const [typed, setTyped] = useState<{ text: string; over: V; leftAt?: { value: V } }>();
  // An unreadable text disappears when the value is changed elsewhere, for example in the calendar.
  const shown = typed?.leftAt && typed.leftAt.value !== value ? undefined : typed;
  const reading = shown && read(shown.text, shown.over);
  const refusal = reading && 'refusal' in reading ? reading.refusal : undefined;
  const refused = refusal && t(refusal.key, refusal.params);
  const isMarked = Boolean(refusal && shown?.leftAt);
  const input = useUnreadable(ref, refused);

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
      'data-retyped': '', // the first click selects the whole text
      value: shown?.text ?? show(value),
      ...(isMarked && { 'aria-invalid': true as const }),
    },
    note: note && <Note>{note}</Note>,
    isRead: !refusal,
    type,
    leave,
    /** Enter saves the form, so the field must show the value that is saved. */
    leaveOnEnter: (event: KeyboardEvent) => event.key === 'Enter' && leave(),
    /** Call it before setting the value in another way than by typing. */
    forget: () => setTyped(undefined),
  };
}

/** Too long a text isn't cut off: the field says why it is refused, and its form can't be saved. */
export function useMaxLength<Control extends HTMLInputElement | HTMLTextAreaElement>(
  ref: Ref<Control> | undefined,
  text: string,
  max?: number,
) {
  const { t } = useLanguage();
  const isTooLong = max !== undefined && text.length > max;
  const refused = isTooLong ? t('common.text_input.too_long', { max, length: text.length }) : undefined;
  return {
    input: { ref: useUnreadable(ref, refused), ...(isTooLong && { 'aria-invalid': true as const }) },
    note: refused && (
      <Note>
        <Refused>{refused}</Refused>
      </Note>
    ),
  };
}

/** Waits until the mouse button is released: a note that comes or goes would move the pressed control away. */
export function onceReleased(act: () => void) {
  if (!document.documentElement.matches(':active')) act();
  else addEventListener('mouseup', () => setTimeout(act), { once: true, capture: true });
}

/** Below the control in its `Field`, or directly after the control if there is none. */
export function Note({ children }: { children: ReactNode }) {
  const place = useContext(NotesContext);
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
