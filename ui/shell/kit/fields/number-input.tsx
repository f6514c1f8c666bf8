import type { KeyboardEvent } from 'react';
import { Input, type InputProps } from './input.tsx';
import { type NumberRules, nearest, readNumber } from './typed.ts';
import { useTypedText } from './typed-text.tsx';

export interface NumberInputProps
  extends Omit<InputProps, 'value' | 'onChange' | 'type' | 'min' | 'max' | 'onKeyDown' | 'onBlur'>,
    NumberRules {
  /** Null for an empty field. */
  value: number | null;
  onChange: (value: number | null) => void;
  /** For the arrow keys. They leave amounts as they are: people go on with ↓, as in a spreadsheet. */
  step?: number;
  /** Called when the user leaves the field, unless its text is unreadable. */
  onLeave?: () => void;
}

/** Says why a text isn't a valid number, or which number will be saved instead. */
export function NumberInput({
  ref,
  value,
  onChange,
  min,
  max,
  decimals,
  held,
  empty,
  unit,
  step = unit === 'egp' ? 0 : 1,
  onLeave,
  ...rest
}: NumberInputProps) {
  const rules = { min, max, decimals, held, empty, unit };
  const typed = useTypedText({
    ref,
    value,
    onChange,
    // Only the text is rounded: a value such as 33.333… stays until another number is typed.
    show: number => String((decimals && number !== null ? nearest(number, { decimals }) : number) ?? ''),
    read: text => readNumber(text, rules),
  });

  function press(event: KeyboardEvent) {
    typed.leaveOnEnter(event);
    const change = { ArrowUp: step, ArrowDown: -step }[event.key];
    if (!change || rest.readOnly) return;
    event.preventDefault();
    typed.forget();
    onChange(nearest((value ?? 0) + change, rules));
  }

  return (
    <>
      <Input
        dir="ltr"
        inputMode={decimals ? 'decimal' : 'numeric'}
        autoComplete="off"
        {...rest}
        {...typed.input}
        onChange={typed.type}
        onKeyDown={press}
        onBlur={() => {
          typed.leave();
          if (typed.isRead) onLeave?.();
        }}
      />
      {typed.note}
    </>
  );
}
