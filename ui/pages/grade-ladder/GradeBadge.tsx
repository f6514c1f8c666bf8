import { Star } from 'lucide-react';
import type { ReactNode } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { cx } from '../../shell/kit/index.ts';
import { type GradeTier, gradeLabel, tierBadgeClass } from './ladder.ts';
import './grade-ladder.css';

interface GradeBadgeProps {
  tier: GradeTier;
  title?: string;
  /** Shown after the name, such as a percentage. */
  children?: ReactNode;
}

export function GradeBadge({ tier, title, children }: GradeBadgeProps) {
  const { language } = useLanguage();
  return (
    <span className={cx('badge', tierBadgeClass(tier))} title={title}>
      {tier.honor && <Star className="fill-current" />}
      {gradeLabel(tier, language) || '—'}
      {children}
    </span>
  );
}
