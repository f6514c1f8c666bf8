import { BookmarkCheck, BookOpen, Gauge, GraduationCap, TrendingDown, TrendingUp } from 'lucide-react';
import type { ComponentProps } from 'react';
import { percentOf } from '../../../common/percent.ts';
import type { DashboardSummary } from '../../../host/handlers/dashboard.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { AnimatedNumber, FigureCard, StatusBadge } from '../../shell/kit/index.ts';

export function DashboardStatCards({ summary }: { summary: DashboardSummary }) {
  const t = useVerticalT();
  const { totalStudents, totalStudentsPrev, confirmedCount, totalCapacity, topSubject } = summary;
  return (
    <div className="dashboard-row figures">
      <StatCard
        icon={GraduationCap}
        tone="lavender"
        label={t('dashboard.stats.total_students')}
        value={totalStudents}
        comparison={percentOf(totalStudents - totalStudentsPrev, totalStudentsPrev)}
        hint={t('dashboard.stats.previous_semester', { count: totalStudentsPrev })}
      />
      <StatCard
        icon={BookmarkCheck}
        tone="sky"
        label={t('dashboard.stats.active_subscriptions')}
        value={confirmedCount}
        hint={t('dashboard.stats.of_seats', { count: totalCapacity })}
      />
      <StatCard
        icon={Gauge}
        tone="mint"
        label={t('dashboard.stats.occupancy_rate')}
        value={percentOf(confirmedCount, totalCapacity)}
        suffix="%"
        hint={t('dashboard.stats.filled', { filled: confirmedCount, total: totalCapacity })}
      />
      <StatCard
        icon={BookOpen}
        tone="peach"
        label={t('dashboard.stats.top_subject')}
        value={topSubject?.students ?? 0}
        hint={topSubject?.name ?? t('dashboard.stats.no_data_yet')}
      />
    </div>
  );
}

interface StatCardProps extends Omit<ComponentProps<typeof FigureCard>, 'badge'> {
  value: number;
  suffix?: string;
  /** The change in percent. */
  comparison?: number;
}

const StatCard = ({ value, suffix, comparison = 0, ...card }: StatCardProps) => (
  <FigureCard
    {...card}
    value={
      <>
        <AnimatedNumber value={value} />
        {suffix && <small className="muted ms-0.5 text-xl">{suffix}</small>}
      </>
    }
    badge={
      comparison !== 0 && (
        <StatusBadge
          variant={comparison > 0 ? 'success' : 'destructive'}
          icon={comparison > 0 ? TrendingUp : TrendingDown}
        >
          {Math.abs(comparison)}%
        </StatusBadge>
      )
    }
  />
);
