import type { ReactNode } from 'react';

/** One choice of a few, open to view. The page keeps which pill is active. */
export const FilterPills = ({ children }: { children: ReactNode }) => <div className="pills">{children}</div>;

interface FilterPillProps {
  active: boolean;
  onClick: () => void;
  /** How many items the filter would leave. */
  count?: number;
  children: ReactNode;
}

export const FilterPill = ({ active, onClick, count, children }: FilterPillProps) => (
  <button type="button" className="pill" aria-pressed={active} onClick={onClick}>
    {children} {count !== undefined && <span className="n">{count}</span>}
  </button>
);
