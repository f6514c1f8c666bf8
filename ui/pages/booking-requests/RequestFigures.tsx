/*
 * Shows a card for the total and one for each status, with a bar for its share of all requests.
 * The numbers are added up from `counts` at each render.
 */
import { BadgeCheck, Ban, CircleCheck, CircleX, Loader } from 'lucide-react';
import type { BookingStatus } from '../../../db/schema/bookings.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { FigureCard, FigureGrid, FillBar } from '../../shell/kit/index.ts';

/**
 * The order is that of the cards, and each name is also the end of a text key.
 */
const FIGURES = [
  { name: 'total', tone: 'info', icon: BadgeCheck },
  { name: 'pending', tone: 'warning', icon: Loader },
  { name: 'approved', tone: 'success', icon: CircleCheck },
  { name: 'rejected', tone: 'danger', icon: Ban },
  { name: 'cancelled', tone: 'rose', icon: CircleX },
] as const;

/** Keeps the colour of an empty bar visible. */
const LEAST_PERCENT = 6;

export function RequestFigures({ counts }: { counts: { status: BookingStatus; count: number }[] }) {
  const { t } = useLanguage();
  // A status that `counts` lacks gives 0, and several entries for one status are added.
  const countOf = (name: BookingStatus | 'total') =>
    counts.reduce((sum, { status, count }) => sum + (name === 'total' || status === name ? count : 0), 0);
  return (
    <FigureGrid>
      {FIGURES.map(({ name, tone, icon }) => {
        const count = countOf(name);
        const label = t(`booking_requests.kpi.${name}`);
        // With 3 of 12 the bar is at 25; 1 of 50 would be 2 and is raised to 6. Without requests
        // the divisor is 1, not 0.
        const percent = Math.max(LEAST_PERCENT, (100 * count) / (countOf('total') || 1));
        return (
          <FigureCard
            key={name}
            label={label}
            value={count}
            icon={icon}
            tone={tone}
            badge={<FillBar value={percent} label={label} tone={tone} />}
          />
        );
      })}
    </FigureGrid>
  );
}
