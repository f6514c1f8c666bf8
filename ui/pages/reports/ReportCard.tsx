import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface ReportCardProps {
  name: string;
  subtitle: ReactNode;
  /** `tile` is shown before the name, `badge` beside it, `end` at the end of the row. */
  tile?: ReactNode;
  badge?: ReactNode;
  end?: ReactNode;
  children: ReactNode;
}

export const ReportCard = ({ name, subtitle, tile, badge, end, children }: ReportCardProps) => (
  <article className="card flex flex-col gap-4 p-4">
    <header className="flex items-start gap-3">
      {tile}
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <h2 className="lines text-base" title={name}>
            <bdi>{name}</bdi>
          </h2>
          {badge}
        </div>
        <p className="muted lines text-sm">{subtitle}</p>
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
      <span className="lines">{label}</span>
    </dt>
    <dd className="num font-semibold text-lg">{value}</dd>
  </div>
);
