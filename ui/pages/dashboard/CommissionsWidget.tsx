import { CircleCheck, type LucideIcon, UsersRound, Wallet } from 'lucide-react';
import { useState } from 'react';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { commissionWindowRange, lastTwelveMonthsRange } from '../../shell/display/date-ranges.ts';
import {
  AnimatedNumber,
  Card,
  cx,
  FilterPills,
  IconTile,
  Skeleton,
  type Tone,
} from '../../shell/kit/index.ts';
import { SettledEarly } from '../commissions/index.ts';
import { MoreLink } from './MoreLink.tsx';

const WINDOWS = ['month', 'semester', 'year'] as const;
type Span = (typeof WINDOWS)[number];

const loadTotals = (range: { start: string; end: string }) =>
  api.commissions.dashboardSummary({ rangeStart: range.start, rangeEnd: range.end });

/** With the entries of exactly these days. */
const loadWindow = (range: { start: string; end: string }) =>
  Promise.all([
    loadTotals(range),
    api.commissions.listEntries({ periodStart: range.start, periodEnd: range.end }),
  ]);

/** Shows the widget only if the centre has settled commissions within a year. */
export function CommissionsWidgetGate() {
  const { seesPay } = useAuthz();
  const lastYear = useOperation(
    () => (seesPay ? loadTotals(lastTwelveMonthsRange()) : undefined),
    [seesPay],
    {
      silent: true,
    },
  );
  return lastYear.data?.totalEntries ? <CommissionsWidget /> : null;
}

function CommissionsWidget() {
  const { t } = useLanguage();
  const [span, setSpan] = useState<Span>('month');
  const semesters = useOperation(api.semesters.list, [], { silent: true });
  const { start, end } = commissionWindowRange(span, semesters.data ?? []);
  const {
    data: [totals, entries = []] = [],
    loading,
    error,
  } = useOperation(() => loadWindow({ start, end }), [start, end], { silent: true, keepPrevious: true });
  const {
    paidTotal = 0,
    unpaidTotal = 0,
    paidCount = 0,
    unpaidCount = 0,
    teachersWithUnpaid = 0,
  } = totals ?? {};

  return (
    <Card
      className="dashboard-commissions"
      title={t('dashboard.commissions.title')}
      description={t('dashboard.commissions.subtitle')}
      actions={
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <CommissionWindowToggle value={span} onChange={setSpan} />
          <MoreLink to="/reports">{t('dashboard.commissions.see_details')}</MoreLink>
        </div>
      }
    >
      <div className="grid @xl:grid-cols-3 gap-3">
        <CommissionStat
          loading={loading}
          icon={CircleCheck}
          accent="mint"
          label={t('dashboard.commissions.paid')}
          value={paidTotal}
          valueSuffix={t('dashboard.commissions.egp')}
          sublabel={t('dashboard.commissions.paid_sub', { count: paidCount })}
        />
        <CommissionStat
          loading={loading}
          icon={Wallet}
          accent="peach"
          label={t('dashboard.commissions.unpaid')}
          value={unpaidTotal}
          valueSuffix={t('dashboard.commissions.egp')}
          sublabel={t('dashboard.commissions.unpaid_sub', { count: teachersWithUnpaid })}
          emphasize={unpaidTotal > 0}
        />
        <CommissionStat
          loading={loading}
          icon={UsersRound}
          accent="lavender"
          label={t('dashboard.commissions.teachers_with_unpaid')}
          value={teachersWithUnpaid}
          sublabel={t('dashboard.commissions.teachers_with_unpaid_sub', { count: unpaidCount })}
        />
      </div>
      {!loading && totals?.totalEntries === 0 && (
        <p className="muted mt-3 text-sm">{t('dashboard.commissions.no_data_in_window')}</p>
      )}
      {!loading && span === 'month' && teachersWithUnpaid === 0 && (
        <div className="mt-3 empty:hidden">
          <SettledEarly period={{ periodStart: start, periodEnd: end }} entries={entries} />
        </div>
      )}
      {error && (
        <p className="mt-3 text-danger-ink text-sm" role="alert">
          ⚠ {error}
        </p>
      )}
    </Card>
  );
}

function CommissionWindowToggle({ value, onChange }: { value: Span; onChange: (span: Span) => void }) {
  const t = useVerticalT();
  return (
    <FilterPills
      options={WINDOWS}
      value={value}
      onChange={onChange}
      labelOf={span => t(`dashboard.commissions.window.${span}`)}
    />
  );
}

interface CommissionStatProps {
  loading: boolean;
  accent: Tone;
  icon: LucideIcon;
  label: string;
  value: number;
  valueSuffix?: string;
  sublabel: string;
  emphasize?: boolean;
}

const CommissionStat = ({
  loading,
  accent,
  icon,
  label,
  value,
  valueSuffix,
  sublabel,
  emphasize,
}: CommissionStatProps) => (
  <div className={cx('dashboard-tile', `tone-${accent}`, emphasize && 'strong')}>
    <IconTile icon={icon} tone={accent} />
    <div>
      <p className="muted text-sm">{label}</p>
      {loading ? (
        <Skeleton width={96} height={28} />
      ) : (
        <p className="flex items-baseline gap-1">
          <b className="num font-semibold text-xl">
            <AnimatedNumber value={value} />
          </b>{' '}
          <small className="muted text-sm">{valueSuffix}</small>
        </p>
      )}
      <p className="muted text-sm">{sublabel}</p>
    </div>
  </div>
);
