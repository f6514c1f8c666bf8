import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { cx } from '../cx.ts';
import type { Tone } from './icon-tile.tsx';

interface StatusBadgeProps {
  variant?: Exclude<Tone, 'danger' | 'primary'> | 'destructive';
  icon?: LucideIcon;
  className?: string;
  children: ReactNode;
}

export const StatusBadge = ({ variant = 'neutral', icon: Icon, className, children }: StatusBadgeProps) => (
  <span className={cx('badge', `tone-${variant === 'destructive' ? 'danger' : variant}`, className)}>
    {Icon && <Icon />}
    {children}
  </span>
);
