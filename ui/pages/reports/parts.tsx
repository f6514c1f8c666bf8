import { type LucideIcon, Search } from 'lucide-react';
import type { ReactNode } from 'react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Card, EmptyState } from '../../shell/kit/index.ts';

export const EmptyCard = ({ icon, title }: { icon: LucideIcon; title: string }) => (
  <Card flush>
    <EmptyState icon={icon} title={title} />
  </Card>
);

export function NoResults() {
  const t = useVerticalT();
  return <EmptyCard icon={Search} title={t('reports.controls.no_results')} />;
}

interface ReportCardProps {
  name: string;
  subtitle: ReactNode;
  /** Before the name, beside it, and at the far end. */
  tile?: ReactNode;
  badge?: ReactNode;
  end?: ReactNode;
  children: ReactNode;
}

/** One subject, teacher or group with its figures. */
export const ReportCard = ({ name, subtitle, tile, badge, end, children }: ReportCardProps) => (
  <article className="card flex flex-col gap-4 p-4">
    <header className="flex items-start gap-3">
      {tile}
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <h2 className="truncate text-base" title={name}>
            <bdi>{name}</bdi>
          </h2>
          {badge}
        </div>
        <p className="muted truncate text-sm">{subtitle}</p>
      </div>
      {end}
    </header>
    {children}
  </article>
);

export const MiniStats = ({ children }: { children: ReactNode }) => (
  <dl className="grid auto-cols-fr grid-flow-col gap-2">{children}</dl>
);

export const MiniStat = ({
  icon: Icon,
  label,
  value,
}: {
  icon: LucideIcon;
  label: string;
  value: number;
}) => (
  <div className="min-w-0 rounded-md bg-surface-2 px-2.5 py-2">
    <dt className="muted flex items-center gap-1.5 text-xs">
      <Icon className="icon-sm" />
      <span className="truncate">{label}</span>
    </dt>
    <dd className="num font-semibold text-lg">{value}</dd>
  </div>
);

interface RingGaugeProps {
  value: number;
  max: number;
  size?: number;
  strokeWidth?: number;
  label?: string;
}

export function RingGauge({ value, max, size = 64, strokeWidth = 6, label }: RingGaugeProps) {
  const filled = Math.min(1, Math.max(0, value / (max > 0 ? max : 1)));
  const ring = { cx: size / 2, cy: size / 2, r: (size - strokeWidth) / 2, fill: 'none', strokeWidth };
  return (
    <div className="grid flex-none place-items-center *:[grid-area:1/1]" dir="ltr">
      <svg width={size} height={size} className="-rotate-90" aria-hidden>
        <circle {...ring} stroke="var(--line)" />
        {filled > 0 && (
          <circle
            {...ring}
            stroke="var(--primary)"
            strokeLinecap="round"
            pathLength={1}
            strokeDasharray={`${filled} 1`}
          />
        )}
      </svg>
      <span className="num font-semibold text-sm">{label}</span>
    </div>
  );
}
