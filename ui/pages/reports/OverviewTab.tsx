import { BookmarkCheck, BookOpen, ChartLine, GraduationCap, Presentation, UsersRound } from 'lucide-react';
import type { ReportOverview } from '../../../host/handlers/reports.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { Card, EmptyState, FigureCard, FigureGrid, StatusBadge, TrendChart } from '../../shell/kit/index.ts';

const BOOKING_ROWS = [
  ['total', 'info'],
  ['pending', 'warning'],
  ['approved', 'success'],
  ['rejected', 'destructive'],
  ['cancelled', 'neutral'],
] as const;

export function OverviewTab({ overview }: { overview: ReportOverview }) {
  const t = useVerticalT();
  const { totals, trend } = overview;
  return (
    <>
      <FigureGrid>
        <FigureCard
          icon={GraduationCap}
          tone="sky"
          label={t('reports.kpi.students')}
          value={totals.students}
        />
        <FigureCard
          icon={Presentation}
          tone="lavender"
          label={t('reports.kpi.teachers')}
          value={totals.teachers}
        />
        <FigureCard icon={BookOpen} tone="mint" label={t('reports.kpi.subjects')} value={totals.subjects} />
        <FigureCard icon={UsersRound} tone="peach" label={t('reports.kpi.groups')} value={totals.groups} />
        <FigureCard
          icon={BookmarkCheck}
          tone="rose"
          label={t('reports.kpi.active_subscriptions')}
          value={totals.activeSubscriptions}
        />
      </FigureGrid>
      <div className="grid @4xl:grid-cols-3 grid-cols-1 gap-4">
        <Card
          className="@4xl:col-span-2"
          title={t('reports.charts.trend_title')}
          description={t('reports.charts.trend_subtitle')}
        >
          {trend.length > 0 ? (
            <TrendChart data={trend} field="subscriptions" name={t('reports.charts.metric_subscriptions')} />
          ) : (
            <EmptyState icon={ChartLine} title={t('common.no_results')} />
          )}
        </Card>
        <BookingsCard {...overview} />
      </div>
    </>
  );
}

function BookingsCard({ bookings, attendance }: ReportOverview) {
  const { t } = useLanguage();
  return (
    <Card title={t('reports.charts.bookings_title')} description={t('reports.charts.bookings_subtitle')}>
      <ul className="grid gap-3">
        {BOOKING_ROWS.map(([status, variant]) => (
          <li key={status} className="flex items-center justify-between">
            {t(`reports.kpi.bookings_${status}`)}{' '}
            <StatusBadge variant={variant} className="num">
              {bookings[status]}
            </StatusBadge>
          </li>
        ))}
      </ul>
      <div className="mt-4 border-line border-t pt-4">
        <p>
          <span className="muted">{t('reports.kpi.attendance_avg')}:</span>{' '}
          <b className="whitespace-nowrap font-semibold">
            {attendance.avgPerSession.toFixed(1)} {t('reports.kpi.attendance_avg_unit')}
          </b>
        </p>
        <p className="faint text-sm">
          {attendance.checkins} {t('reports.kpi.attendance_checkins')} • {attendance.sessions}{' '}
          {t('reports.kpi.attendance_sessions')}
        </p>
      </div>
    </Card>
  );
}
