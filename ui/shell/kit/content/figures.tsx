import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { cx } from '../cx.ts';
import { IconTile, type Tone } from './icon-tile.tsx';

interface FigureCardProps {
  label: ReactNode;
  value: ReactNode;
  icon?: LucideIcon;
  tone?: Tone;
  /** Beside the figure, for example its trend. */
  badge?: ReactNode;
  hint?: ReactNode;
}

export const FigureCard = ({ label, value, icon, tone = 'sky', badge, hint }: FigureCardProps) => (
  <article className="card stat">
    <header>
      {label}
      {icon && <IconTile icon={icon} tone={tone} />}
    </header>
    <div className="figure">
      <b className={cx('lines', isName(value) && 'name')} dir="auto">
        {value}
      </b>
      {badge}
    </div>
    {hint && <p>{hint}</p>}
  </article>
);

/** A name, such as the best teacher's, needs more room than a figure. */
const isName = (value: ReactNode) => typeof value === 'string' && /^\D*\p{L}\D*$/u.test(value);

/** `FigureCard`s side by side, as many as the window has room for. */
export const FigureGrid = ({ children }: { children: ReactNode }) => (
  <div className="grid-figures">{children}</div>
);

interface FillBarProps {
  value: number;
  max?: number;
  /** For screen readers. */
  label: string;
  tone?: Tone;
  size?: 'md';
  className?: string;
}

/** Runs from left to right in both languages. */
export function FillBar({ value, max = 100, label, tone = 'primary', size, className }: FillBarProps) {
  const percent = max > 0 ? Math.max(0, Math.min(100, Math.round((value / max) * 100))) : 0;
  return (
    <div
      className={cx('meter', size, `tone-${tone}`, className)}
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
    >
      <i style={{ width: `${percent}%` }} />
    </div>
  );
}
