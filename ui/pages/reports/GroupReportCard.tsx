import { Archive, CalendarCheck, Check, UserCheck, X } from 'lucide-react';
import type { GroupReportRow } from '../../../host/handlers/reports.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { FillBar, Ltr, StatusBadge } from '../../shell/kit/index.ts';
import { formatPercent } from './figures.ts';
import { accentAt, accentIndexFor } from './looks.ts';
import { MiniStat, MiniStats, ReportCard } from './ReportCard.tsx';
import { RingGauge } from './RingGauge.tsx';

export function GroupReportCard({ row }: { row: GroupReportRow }) {
  const t = useVerticalT();
  const { enrolled, capacity, deliveryMode } = row;
  return (
    <ReportCard
      name={row.name}
      subtitle={
        <>
          <bdi>{row.subject ?? '—'}</bdi> · <bdi>{row.teacher ?? '—'}</bdi>
        </>
      }
      badge={
        (deliveryMode === 'online' || deliveryMode === 'hybrid') && (
          <StatusBadge variant="info">{t(`reports.groups_controls.delivery_${deliveryMode}`)}</StatusBadge>
        )
      }
      end={<GroupStatusChip status={row.running ? 'active' : row.status} />}
    >
      <div className="flex items-center gap-4">
        <div className={`tone-${accentAt(accentIndexFor(row.id))} text-(--accent-ink)`}>
          <RingGauge value={enrolled} max={capacity} label={formatPercent(row.utilization)} />
        </div>
        <div>
          <p className="muted text-xs">{t('reports.groups_kpi.occupancy')}</p>
          <p className="font-semibold text-lg">
            <Ltr>
              {enrolled} / {capacity}
            </Ltr>
          </p>
          <p className="muted text-sm">
            {t('reports.groups_kpi.seats_left', { count: Math.max(0, capacity - enrolled) })}
          </p>
        </div>
      </div>
      <div>
        <p className="mb-1.5 flex justify-between text-sm">
          <span className="muted">{t('reports.groups_kpi.attendance')}</span>
          <Ltr>{formatPercent(row.attendanceRate)}</Ltr>
        </p>
        <FillBar
          tone="success"
          value={row.attendanceRate}
          max={1}
          label={t('reports.groups_kpi.attendance')}
        />
      </div>
      <MiniStats>
        <MiniStat icon={CalendarCheck} label={t('reports.groups_kpi.sessions')} value={row.sessions} />
        <MiniStat icon={UserCheck} label={t('reports.groups_kpi.checkins')} value={row.checkins} />
      </MiniStats>
    </ReportCard>
  );
}

const STATUS_ICONS = { active: Check, archived: Archive, inactive: X };

function GroupStatusChip({ status }: { status: string }) {
  const t = useVerticalT();
  const shown = status === 'active' || status === 'archived' ? status : 'inactive';
  return (
    <StatusBadge variant={shown === 'active' ? 'success' : 'neutral'} icon={STATUS_ICONS[shown]}>
      {t(`reports.groups_kpi.status_${shown}`)}
    </StatusBadge>
  );
}
