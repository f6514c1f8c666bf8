/*
 * Draws a row of toggle buttons, of which the one equal to `value` is pressed. The caller holds
 * the choice and gets the clicked option through `onChange`, even if it is the current one.
 */
import type { ReactNode } from 'react';

interface FilterPillsProps<T> {
  options: readonly T[];
  /**
   * `NoInfer` lets `options` alone settle T, so a value that isn't among them is a type error
   * instead of widening T.
   */
  value: NoInfer<T>;
  onChange: (option: NoInfer<T>) => void;
  labelOf: (option: T) => ReactNode;
  /** How many items the option would show. */
  countOf?: (option: T) => number | undefined;
}

export const FilterPills = <T extends string | undefined>({
  options,
  value,
  onChange,
  labelOf,
  countOf,
}: FilterPillsProps<T>) => (
  <div className="pills">
    {options.map(option => (
      <FilterPill
        key={option ?? ''}
        active={option === value}
        count={countOf?.(option)}
        onClick={() => onChange(option)}
      >
        {labelOf(option)}
      </FilterPill>
    ))}
  </div>
);

interface FilterPillProps {
  active: boolean;
  onClick: () => void;
  /**
   * A count of 0 is shown; only `undefined` leaves the number out.
   */
  count?: number;
  children: ReactNode;
}

const FilterPill = ({ active, onClick, count, children }: FilterPillProps) => (
  <button type="button" className="pill" aria-pressed={active} onClick={onClick}>
    {children} {count !== undefined && <span className="n">{count}</span>}
  </button>
);
