/*
 * Shows one student's exam attempts: a line with their number and average, a card with the
 * cumulative grade for academic verticals, and a table whose rows open the exam. The attempts are
 * loaded by student id, then reshaped once so that the table and the badge helpers can read the
 * same objects. From these, the submitted and fully marked ones are picked, and both the average
 * and the cumulative grade are worked out from that smaller list, while the table and the total
 * keep every attempt.
 */
import { ChevronRight, GraduationCap, ListChecks } from 'lucide-react';
import { Link, useNavigate } from 'react-router-dom';
import { round2 } from '../../../common/money.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { inLanguage } from '../../shell/display/bilingual.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { Card, cx, EmptyState, Ltr, Table } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { cumulativeGrade, GradeBadge, tierBadgeClass, useGradeLadder } from '../grade-ladder/index.ts';
import { AttemptGrade, AttemptStatusBadge, isFullyMarked, Score } from './badges.tsx';
import { mean, round1 } from './exam.ts';

/**
 * These columns are the same for each vertical. Grade, status and actions are added while
 * rendering, because the grade column depends on isAcademic.
 */
const COLUMNS = {
  exam: 'name',
  scope: { kind: 'text', className: 'py-2' },
  date: 'time',
  score: 'number',
} as const;

export function StudentExamsTab({ studentId }: { studentId: string }) {
  const t = useVerticalT();
  const { language } = useLanguage();
  const navigate = useNavigate();
  const { isAcademic } = useVertical();
  const { ladder } = useGradeLadder();
  // The student id is the dependency, so that another student's profile loads its own attempts.
  const loaded = useOperation(() => api.exams.listForStudent(studentId), [studentId]);

  // The early returns stand below all the hooks, since React needs the same hooks in the same
  // order on each render.
  if (!loaded.data) return <Pending operation={loaded} />;
  if (loaded.data.length === 0) {
    return (
      <Card>
        <EmptyState
          icon={ListChecks}
          title={t('student_profile.exams.empty_title')}
          description={t('student_profile.exams.empty_body')}
        />
      </Card>
    );
  }

  // The badge helpers read `status`, while the loaded rows call it attemptStatus. The spread comes
  // first so that these two fields win over any of the same name in it.
  const attempts = loaded.data.map(attempt => ({
    ...attempt,
    id: attempt.attemptId,
    status: attempt.attemptStatus,
  }));
  // A paper with an essay still to mark would pull the average down with a score that is too low.
  const marked = attempts.filter(attempt => attempt.status === 'submitted' && isFullyMarked(attempt));
  // Percentages are averaged, not marks, so a short exam weighs as much as a long one: 15 of 20
  // and 9 of 10 give 75 and 90, so 82.5. A total of 0 counts as 0% instead of dividing by zero.
  // Without marked papers the mean is null and the text below leaves it out.
  const pct = mean(
    marked.map(({ score, totalMarks }) => (totalMarks > 0 ? ((score ?? 0) * 100) / totalMarks : 0)),
  );
  return (
    <div className="grid grid-cols-1 gap-4">
      {isAcademic && <CumulativeCard grade={cumulativeGrade(marked, ladder)} />}
      <p className="text-ink-2">
        {t('student_profile.exams.attempts_total', { n: attempts.length })}
        {pct !== null && ` · ${t('student_profile.exams.avg_pct', { pct })}`}
      </p>
      <Table
        columns={{
          ...COLUMNS,
          grade: isAcademic ? 'status' : undefined,
          status: 'status',
          actions: { kind: 'menu', width: 44 },
        }}
        headOf={column => column !== 'actions' && t(`student_profile.exams.col.${column}`)}
        rows={attempts}
        onRowClick={({ examId }) => navigate(`/exams/${examId}`)}
        cellsOf={attempt => ({
          exam: (
            <Link to={`/exams/${attempt.examId}`}>
              <bdi>{inLanguage(language, attempt.examTitle, attempt.examTitleAr) || attempt.examSlug}</bdi>
            </Link>
          ),
          scope: (
            <>
              <p className="lines" dir="auto">
                {attempt.subjectName}
              </p>
              <p className="lines text-ink-3 text-sm" dir="auto">
                {attempt.groupName ?? t('exams.col.all_groups')}
              </p>
            </>
          ),
          date: formatInstant(attempt.submittedAt ?? attempt.startedAt, 'yyyy-MM-dd HH:mm'),
          score: <Score {...attempt} />,
          grade: <AttemptGrade attempt={attempt} ladder={ladder} />,
          status: <AttemptStatusBadge {...attempt} />,
          actions: <ChevronRight className="text-ink-3" />,
        })}
      />
    </div>
  );
}

function CumulativeCard({ grade }: { grade: ReturnType<typeof cumulativeGrade> }) {
  const { t } = useLanguage();
  // Without a grade, or with one that has no tier, there is no badge to draw, so the whole card is
  // left out.
  if (!grade?.tier) return null;
  return (
    <Card>
      <div className="flex flex-wrap items-center gap-3">
        <span className={cx('icon-tile', tierBadgeClass(grade.tier))}>
          <GraduationCap />
        </span>
        <b className="font-medium">{t('student_profile.exams.cumulative.label')}</b>
        <GradeBadge tier={grade.tier} />
        <p className="text-ink-3 text-sm">
          <Ltr>{round1(grade.pct)}%</Ltr> · <Ltr>{`${round2(grade.totalScore)}/${grade.totalPossible}`}</Ltr>{' '}
          · {t('student_profile.exams.cumulative.exams_n', { n: grade.examCount })}
        </p>
      </div>
    </Card>
  );
}
