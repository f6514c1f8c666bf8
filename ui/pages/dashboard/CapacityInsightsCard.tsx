import { UsersRound } from 'lucide-react';
import type { DashboardSummary } from '../../../host/handlers/dashboard.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { withBranch } from '../../shell/display/tell-apart.ts';
import { Card, cx, FillBar, Ltr, StatusBadge } from '../../shell/kit/index.ts';
import { MoreLink } from './MoreLink.tsx';
import { NothingYet } from './NothingYet.tsx';

type Insight = DashboardSummary['capacityInsights'][number];

const toneOf = (pct: number) => (pct >= 100 ? 'danger' : pct >= 80 ? 'peach' : 'mint');
const PERCENT_COLORS = { danger: 'text-danger-ink', peach: 'text-peach-ink', mint: 'muted' };

export function CapacityInsightsCard({
  capacityInsights: rows,
  runningPcts = [],
}: Pick<DashboardSummary, 'capacityInsights' | 'runningPcts'>) {
  const t = useVerticalT();
  const title = t('dashboard.capacity_insights.title');
  if (rows.length === 0) {
    return (
      <Card flush title={title}>
        <NothingYet icon={UsersRound}>{t('dashboard.capacity_insights.empty')}</NothingYet>
      </Card>
    );
  }

  const full = runningPcts.filter(pct => toneOf(pct) === 'danger').length;
  const nearFull = runningPcts.filter(pct => toneOf(pct) === 'peach').length;
  return (
    <Card
      title={title}
      description={t('dashboard.capacity_insights.subtitle')}
      actions={<MoreLink to="/groups">{t('dashboard.view_all')}</MoreLink>}
    >
      <p className="mb-3 flex gap-1.5 empty:hidden">
        {full > 0 && (
          <StatusBadge variant="destructive">
            {t('dashboard.capacity_insights.full_pill', { count: full })}
          </StatusBadge>
        )}
        {nearFull > 0 && (
          <StatusBadge variant="peach">
            {t('dashboard.capacity_insights.near_full_pill', { count: nearFull })}
          </StatusBadge>
        )}
      </p>
      <ul className="flex flex-col gap-3">
        {rows.map(row => (
          <GroupFill key={row.groupId} row={row} name={withBranch({ ...row, name: row.groupName }).name} />
        ))}
      </ul>
    </Card>
  );
}

const GroupFill = ({ row, name }: { row: Insight; name: string }) => (
  <li className="flex items-center gap-3">
    <div className="min-w-0 flex-1">
      <p className="lines muted">
        <bdi className="font-medium text-ink">{name}</bdi>
        {row.subjectName && ' · '}
        <bdi>{row.subjectName}</bdi>
      </p>
      <FillBar className="mt-1.5" size="md" value={row.pct} tone={toneOf(row.pct)} label={name} />
    </div>
    <div className="min-w-11 text-end">
      <Ltr>
        {row.filled}/{row.capacity}
      </Ltr>
      <p className={cx('text-sm', PERCENT_COLORS[toneOf(row.pct)])}>
        <Ltr>{Math.round(row.pct)}%</Ltr>
      </p>
    </div>
  </li>
);
