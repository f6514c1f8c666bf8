import { BadgeCheck, Ban, CircleCheck, CircleX, Loader } from 'lucide-react';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { FigureCard, FigureGrid, FillBar } from '../../shell/kit/index.ts';

const FIGURES = [
  { name: 'total', tone: 'info', icon: BadgeCheck },
  { name: 'pending', tone: 'warning', icon: Loader },
  { name: 'approved', tone: 'success', icon: CircleCheck },
  { name: 'rejected', tone: 'danger', icon: Ban },
  { name: 'cancelled', tone: 'rose', icon: CircleX },
] as const;

/** A bar is never so short that its colour can't be seen. */
const LEAST_PERCENT = 6;

export function RequestFigures({ requests }: { requests: ListedRequest[] }) {
  const { t } = useLanguage();
  return (
    <FigureGrid>
      {FIGURES.map(({ name, tone, icon }) => {
        const count = requests.filter(({ status }) => name === 'total' || status === name).length;
        const label = t(`booking_requests.kpi.${name}`);
        const percent = Math.max(LEAST_PERCENT, (100 * count) / (requests.length || 1));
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
