import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { cx } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { CapacityInsightsCard } from './CapacityInsightsCard.tsx';
import { CommissionsWidgetGate } from './CommissionsWidget.tsx';
import { DashboardGreeting } from './DashboardGreeting.tsx';
import { DashboardSkeleton } from './DashboardSkeleton.tsx';
import { DashboardStatCards } from './DashboardStatCards.tsx';
import { GettingStartedCard } from './GettingStartedCard.tsx';
import { PendingRequestsCard } from './PendingRequestsCard.tsx';
import { RecentActivityCard } from './RecentActivityCard.tsx';
import { RecentBookingsCard } from './RecentBookingsCard.tsx';
import { ReturningVsNewChart } from './ReturningVsNewChart.tsx';
import { SemesterComparisonCard } from './SemesterComparisonCard.tsx';
import { StudentGrowthChart } from './StudentGrowthChart.tsx';
import { TeacherPerformanceTable } from './TeacherPerformanceTable.tsx';
import './dashboard.css';

const fetchDashboardSummary = () => api.dashboard.summary({ asShown: true });

export function DashboardPage() {
  const { isAdmin } = useAuthz();
  const loaded = useOperation(fetchDashboardSummary, [], {
    failed: 'dashboard.load_failed',
    silent: true,
    keepPrevious: true,
    perLanguage: true,
  });
  const summary = loaded.data;

  if (!summary || (loaded.error && !loaded.loading))
    return <Pending operation={loaded} placeholder={<DashboardSkeleton />} />;

  return (
    <div className="dashboard">
      <DashboardGreeting />
      <GettingStartedCard />
      <DashboardStatCards summary={summary} />
      <CommissionsWidgetGate />
      <div className="dashboard-row halves">
        <StudentGrowthChart growthData={summary.growthData} />
        <TeacherPerformanceTable teacherPerf={summary.teacherPerf} />
      </div>
      <div className="dashboard-row thirds">
        <RecentBookingsCard recentBookings={summary.recentBookings} />
        <SemesterComparisonCard semesterStats={summary.semesterStats} />
        <ReturningVsNewChart returningCount={summary.returningCount} newCount={summary.newCount} />
      </div>
      <div className={cx('dashboard-row', isAdmin ? 'with-activity' : 'halves')}>
        {isAdmin && <RecentActivityCard />}
        <CapacityInsightsCard {...summary} />
        <PendingRequestsCard requests={summary.pendingRequests} total={summary.pendingRequestsTotal} />
      </div>
    </div>
  );
}
