import { BookOpen, GraduationCap, Presentation, Trophy, UsersRound } from 'lucide-react';
import { sumOf } from '../../../common/sum.ts';
import type { TeacherReportRow } from '../../../host/handlers/reports.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Avatar, FigureCard, FigureGrid } from '../../shell/kit/index.ts';
import { CountedList, useCountedList } from './CountedList.tsx';
import { EmptyCard } from './EmptyCard.tsx';
import { accentAt, accentIndexFor, initialsOf } from './looks.ts';
import { MiniStat, MiniStats, ReportCard } from './ReportCard.tsx';

/** Expects the rows with the most students first. */
export function TeachersTab({ rows }: { rows: TeacherReportRow[] }) {
  const t = useVerticalT();
  const list = useCountedList(rows, row => [row.name, row.specialization]);
  const [top] = rows;
  if (!top) return <EmptyCard icon={Presentation} title={t('reports.empty_teachers')} />;

  const total = sumOf(rows, 'students');
  return (
    <>
      <FigureGrid>
        <FigureCard
          icon={Presentation}
          tone="lavender"
          label={t('reports.teachers_kpi.total_teachers')}
          value={rows.length}
        />
        <FigureCard
          icon={GraduationCap}
          tone="sky"
          label={t('reports.teachers_kpi.avg_students')}
          value={Math.round(total / rows.length)}
          hint={t('reports.teachers_kpi.avg_students_hint', { total })}
        />
        <FigureCard
          icon={UsersRound}
          tone="mint"
          label={t('reports.teachers_kpi.total_groups')}
          value={sumOf(rows, 'groups')}
        />
        <FigureCard
          icon={Trophy}
          tone="peach"
          label={t('reports.teachers_kpi.top_teacher')}
          value={top.name}
          hint={t('reports.teachers_kpi.top_teacher_hint', { count: top.students })}
        />
      </FigureGrid>
      <CountedList kind="teachers" list={list} cardOf={row => <TeacherReportCard key={row.id} row={row} />} />
    </>
  );
}

/** Inserts a zero-width non-joiner: two Arabic letters would join and read as a word. */
const keptApart = (initials: string) => initials.replace(/^\p{Script=Arabic}/u, '$&\u200C');

function TeacherReportCard({ row }: { row: TeacherReportRow }) {
  const t = useVerticalT();
  return (
    <ReportCard
      name={row.name}
      subtitle={row.specialization?.trim() || t('reports.teachers_kpi.no_specialization')}
      tile={
        <Avatar name={row.name} size="lg" square tone={accentAt(accentIndexFor(row.id))}>
          {keptApart(initialsOf(row.name))}
        </Avatar>
      }
    >
      <MiniStats>
        <MiniStat icon={BookOpen} label={t('reports.teachers_kpi.subjects')} value={row.subjects} />
        <MiniStat icon={UsersRound} label={t('reports.teachers_kpi.groups')} value={row.groups} />
        <MiniStat icon={GraduationCap} label={t('reports.teachers_kpi.students')} value={row.students} />
      </MiniStats>
      {row.groups > 0 && (
        <p className="flex justify-between text-sm">
          <span className="muted">{t('reports.teachers_kpi.avg_per_group')}</span>
          <b className="num font-semibold">{(row.students / row.groups).toFixed(1)}</b>
        </p>
      )}
    </ReportCard>
  );
}
