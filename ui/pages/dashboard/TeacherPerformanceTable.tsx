import { ArrowDown, ArrowUp, Presentation } from 'lucide-react';
import type { DashboardSummary } from '../../../host/handlers/dashboard.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Card, StatusBadge, Table } from '../../shell/kit/index.ts';
import { NothingYet } from './NothingYet.tsx';

export function TeacherPerformanceTable({ teacherPerf }: Pick<DashboardSummary, 'teacherPerf'>) {
  const t = useVerticalT();
  return (
    <Card
      flush
      title={t('dashboard.teacher_performance.title')}
      description={t('dashboard.teacher_performance.subtitle')}
    >
      {teacherPerf.length === 0 ? (
        <NothingYet icon={Presentation}>{t('dashboard.teacher_performance.empty')}</NothingYet>
      ) : (
        <Table bare dir="ltr">
          <thead>
            <tr>
              <th>{t('dashboard.teacher_performance.col_teacher')}</th>
              <th className="@max-lg:hidden">{t('dashboard.teacher_performance.col_subject')}</th>
              <th className="end">{t('dashboard.teacher_performance.col_students')}</th>
              <th className="end">{t('dashboard.teacher_performance.col_groups')}</th>
              <th className="end">{t('dashboard.teacher_performance.col_occupancy')}</th>
            </tr>
          </thead>
          <tbody>
            {teacherPerf.map((row, rank) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a ranking, in which two teachers may share a name
              <tr key={rank}>
                <td className="name max-w-40 py-1">
                  <p className="line-clamp-2 whitespace-normal" dir="auto">
                    {row.teacher}
                  </p>
                </td>
                <td className="muted @max-lg:hidden max-w-36">
                  <p className="lines" dir="auto">
                    {row.subject}
                  </p>
                </td>
                <td className="num end">{row.students}</td>
                <td className="num end">{row.groups}</td>
                <td className="end">
                  <OccupancyBadge percent={row.occupancy} />
                </td>
              </tr>
            ))}
          </tbody>
        </Table>
      )}
    </Card>
  );
}

const OccupancyBadge = ({ percent }: { percent: number }) => (
  <StatusBadge
    variant={percent >= 70 ? 'success' : percent >= 40 ? 'warning' : 'destructive'}
    icon={percent >= 70 ? ArrowUp : ArrowDown}
  >
    {percent}%
  </StatusBadge>
);
