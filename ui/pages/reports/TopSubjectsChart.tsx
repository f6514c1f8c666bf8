import { Trophy } from 'lucide-react';
import { percentOf } from '../../../common/percent.ts';
import type { SubjectReportRow } from '../../../host/handlers/reports.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Card, DonutChart, FillBar, Ltr } from '../../shell/kit/index.ts';
import { accentAt } from './looks.ts';

/** `total` counts the students of all subjects, not only of those shown. */
export function TopSubjectsChart({ rows, total }: { rows: SubjectReportRow[]; total: number }) {
  const t = useVerticalT();
  const top = rows.filter(row => row.students > 0).slice(0, 8);
  return (
    <Card
      icon={Trophy}
      tone="peach"
      title={t('reports.top_subjects.title')}
      description={t('reports.top_subjects.subtitle', { count: top.length })}
    >
      <div className="grid @2xl:grid-cols-[260px_1fr] items-center gap-4">
        <DonutChart
          slices={top.map((row, i) => ({
            name: row.name,
            value: row.students,
            fill: `var(--${accentAt(i)})`,
          }))}
          height={220}
          innerRadius={60}
          outerRadius={90}
          paddingAngle={2}
          formatValue={students => `${students} (${percentOf(students, total)}%)`}
        >
          <b className="num font-semibold text-2xl">{total}</b>
          <span className="muted text-xs">{t('reports.top_subjects.center_label')}</span>
        </DonutChart>
        <ul className="grid @4xl:grid-cols-2 grid-cols-1 gap-x-8 gap-y-4">
          {top.map(({ id, name, students }, i) => (
            <li key={id} className={`tone-${accentAt(i)}`}>
              <p className="mb-1.5 flex items-center gap-2">
                <i className="dot" />
                <bdi className="lines font-medium">{name}</bdi>
                <span className="muted ms-auto whitespace-nowrap text-sm">
                  <Ltr>
                    {students} · {percentOf(students, total)}%
                  </Ltr>
                </span>
              </p>
              <FillBar value={Math.max(2, percentOf(students, total))} tone={accentAt(i)} label={name} />
            </li>
          ))}
        </ul>
      </div>
    </Card>
  );
}
