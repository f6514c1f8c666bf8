import type { KeyboardEvent } from 'react';
import { Input, type InputProps } from './input.tsx';
import { type NumberRules, nearest, readNumber } from './typed.ts';
import { useTypedText } from './typed-text.tsx';

export interface NumberInputProps
  extends Omit<InputProps, 'value' | 'onChange' | 'type' | 'min' | 'max' | 'onKeyDown' | 'onBlur'>,
    NumberRules {
  /** Null is the empty field. */
  value: number | null;
  onChange: (value: number | null) => void;
  /** What the arrow keys add and take away. */
  step?: number;
  /** The field was left, and holds no text that means nothing. */
  onLeave?: () => void;
}

/** Refuses what is no number or doesn't fit, or says before it is saved what will be. */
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
  step = 1,
  onLeave,
  ...rest
}: NumberInputProps) {
  const rules = { min, max, decimals, held, empty, unit };
  const typed = useTypedText({
    ref,
    value,
    onChange,
    // A share of something may have no end; it stays whole until another number is typed.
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
