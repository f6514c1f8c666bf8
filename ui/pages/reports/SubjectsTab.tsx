import { BookOpen, GraduationCap, Presentation, Trophy, UsersRound } from 'lucide-react';
import { percentOf } from '../../../common/percent.ts';
import { sumOf } from '../../../common/sum.ts';
import type { SubjectReportRow } from '../../../host/handlers/reports.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { FigureCard, FigureGrid, FillBar, IconTile } from '../../shell/kit/index.ts';
import { CountedList, useCountedList } from './CountedList.tsx';
import { EmptyCard } from './EmptyCard.tsx';
import { accentAt, accentIndexFor } from './looks.ts';
import { MiniStat, MiniStats, ReportCard } from './ReportCard.tsx';
import { TopSubjectsChart } from './TopSubjectsChart.tsx';

/** Expects the rows with the most students first. */
export function SubjectsTab({ rows }: { rows: SubjectReportRow[] }) {
  const t = useVerticalT();
  const list = useCountedList(rows, row => row.name);
  const [top] = rows;
  if (!top) return <EmptyCard icon={BookOpen} title={t('reports.empty_subjects')} />;

  const total = sumOf(rows, 'students');
  return (
    <>
      <FigureGrid>
        <FigureCard
          icon={BookOpen}
          tone="mint"
          label={t('reports.subjects_kpi.total_subjects')}
          value={rows.length}
        />
        <FigureCard
          icon={GraduationCap}
          tone="sky"
          label={t('reports.subjects_kpi.avg_students')}
          value={Math.round(total / rows.length)}
          hint={t('reports.subjects_kpi.avg_students_hint', { total })}
        />
        <FigureCard
          icon={UsersRound}
          tone="peach"
          label={t('reports.subjects_kpi.total_groups')}
          value={sumOf(rows, 'groups')}
        />
        <FigureCard
          icon={Trophy}
          tone="lavender"
          label={t('reports.subjects_kpi.top_subject')}
          value={top.name}
          hint={t('reports.subjects_kpi.top_subject_hint', { count: top.students })}
        />
      </FigureGrid>
      {total > 0 && <TopSubjectsChart rows={rows} total={total} />}
      <CountedList
        kind="subjects"
        list={list}
        cardOf={row => <SubjectReportCard key={row.id} row={row} share={percentOf(row.students, total)} />}
      />
    </>
  );
}

function SubjectReportCard({ row, share }: { row: SubjectReportRow; share: number }) {
  const t = useVerticalT();
  const shareText = t('reports.subjects_kpi.share_of_total', { pct: share });
  return (
    <ReportCard
      name={row.name}
      subtitle={shareText}
      tile={<IconTile icon={BookOpen} size="lg" tone={accentAt(accentIndexFor(row.id))} />}
    >
      <MiniStats>
        <MiniStat icon={GraduationCap} label={t('reports.subjects_kpi.students')} value={row.students} />
        <MiniStat icon={UsersRound} label={t('reports.subjects_kpi.groups')} value={row.groups} />
        <MiniStat icon={Presentation} label={t('reports.subjects_kpi.teachers')} value={row.teachers} />
      </MiniStats>
      <FillBar value={share} label={shareText} />
    </ReportCard>
  );
}
