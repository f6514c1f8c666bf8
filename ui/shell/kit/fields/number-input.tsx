import { type KeyboardEvent, useState } from 'react';
import { Input, type InputProps } from './input.tsx';
import { parseNumber } from './typed.ts';

interface NumberInputProps extends Omit<InputProps, 'value' | 'onChange' | 'type' | 'onKeyDown'> {
  /** Null is the empty field. */
  value: number | null;
  onChange: (value: number | null) => void;
  min?: number;
  max?: number;
  /** How many digits may follow the point: none unless told, 2 for money. */
  decimals?: number;
  /** What the arrow keys add and take away. */
  step?: number;
}

/**
 * Answers only with numbers inside its bounds, but shows what was typed until it is left: on the way to 120
 * the 1 is not turned into the minimum under the typist's fingers.
 */
export function NumberInput({
  value,
  onChange,
  min = -Infinity,
  max = Infinity,
  decimals = 0,
  step = 1,
  onBlur,
  ...rest
}: NumberInputProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const bounded = (number: number) => Math.min(max, Math.max(min, Number(number.toFixed(decimals)) || 0));

  function type(text: string) {
    const number = parseNumber(text);
    if (number === undefined) return;
    setTyped(text);
    onChange(number === null ? null : bounded(number));
  }

  function press(event: KeyboardEvent) {
    if (event.key === 'Enter') setTyped(null);
    const change = { ArrowUp: step, ArrowDown: -step }[event.key];
    if (!change || rest.readOnly) return;
    event.preventDefault();
    setTyped(null);
    onChange(bounded((value ?? 0) + change));
  }

  return (
    <Input
      dir="ltr"
      inputMode={decimals ? 'decimal' : 'numeric'}
      autoComplete="off"
      maxLength={20}
      {...rest}
      value={typed ?? String(value ?? '')}
      onChange={type}
      onKeyDown={press}
      onBlur={event => {
        setTyped(null);
        onBlur?.(event);
      }}
    />
  );
}
