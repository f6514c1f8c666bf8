import { ChartColumn, Eye, RotateCcw } from 'lucide-react';
import { useRef, useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { sheetOf } from '../../shell/display/csv-text.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { namesApart } from '../../shell/display/tell-apart.ts';
import {
  Button,
  Card,
  FigureCard,
  FigureGrid,
  Filters,
  Ltr,
  Pagination,
  SearchField,
  Table,
} from '../../shell/kit/index.ts';
import { EmptyList } from '../../shell/layout/EmptyList.tsx';
import { ExportButton } from '../../shell/layout/ExportButton.tsx';
import { Pending } from '../../shell/layout/Pending.tsx';
import { cumulativeGrade, GradeBadge, gradeLabel, useGradeLadder } from '../grade-ladder/index.ts';
import { AttemptReviewDialog } from './AttemptReviewDialog.tsx';
import { AttemptGrade, AttemptStatusBadge, isFullyMarked, Score, tierOf } from './badges.tsx';
import { isOver, mean, type OpenExam, round1 } from './exam.ts';

/** All rows are drawn anew when a paper is opened: six hundred took an old computer ten seconds. */
const PAGE_SIZE = 100;

/** Two children can have one name, and a retake deletes a paper. */
async function loadAttempts(examId: string) {
  const attempts = await api.exams.listAttempts(examId);
  return namesApart(attempts.map(attempt => ({ ...attempt, name: attempt.studentName ?? '' })));
}

type Attempt = Awaited<ReturnType<typeof loadAttempts>>[number];

export function ResultsTab({ exam, onReset }: { exam: OpenExam; onReset: () => Promise<void> }) {
  const { t } = useLanguage();
  const { isAcademic } = useVertical();
  const { ladder } = useGradeLadder();
  const drafts = useDrafts();
  const attempts = useOperation(async () => {
    await drafts.send(exam.id); // a question that was just changed marks the papers anew
    return loadAttempts(exam.id);
  }, [exam.id, drafts]);
  const [reviewedId, review] = useState<string>();
  const reviewed = useOperation(
    () => (reviewedId ? api.exams.getAttempt(reviewedId) : undefined),
    [reviewedId],
    {
      onFailed: () => review(undefined),
    },
  );
  const isLong = Number(attempts.data?.length) > PAGE_SIZE;
  const [removals, setRemovals] = useState(0);
  const list = useList(attempts.data, {
    searchIn: ({ name }) => name,
    pageSize: PAGE_SIZE,
    inPlace: isLong ? removals : undefined,
  });
  if (list.found.some(list.isGone)) setRemovals(removals + 1); // a deleted paper keeps no place
  const reset = useReset(exam, () => Promise.all([attempts.reload(), onReset()]));

  if (!attempts.data) return <Pending operation={attempts} />;
  return (
    <div className="grid grid-cols-1 gap-4">
      <Figures attempts={attempts.data} />
      {attempts.data.length > 0 && (
        <Filters>
          {/* After a reset the list can be short, with a name still in the search. */}
          {(isLong || list.search.value) && (
            <SearchField {...list.search} placeholder={t('exams.results.search_placeholder')} />
          )}
          <span className="push" />
          <ResultsExport exam={exam} onLoaded={loaded => attempts.setData(() => loaded)} />
        </Filters>
      )}
      {list.found.length === 0 ? (
        <Card>
          <EmptyList
            list={list}
            icon={ChartColumn}
            title={t('exams.results.empty_title')}
            description={t('exams.results.empty_body')}
          />
        </Card>
      ) : (
        <Table
          columns={{
            student: { kind: 'person', className: 'name' },
            started: { kind: 'time', width: 148 },
            submitted: { kind: 'time', width: 148 },
            score: 'number',
            grade: isAcademic ? 'status' : undefined,
            status: { kind: 'status', width: 208 },
            actions: { kind: 'menu', width: 176 },
          }}
          headOf={column => column !== 'actions' && t(`exams.results.col.${column}`)}
          rows={list.paged}
          cellsOf={attempt => ({
            student: attempt.name,
            started: formatInstant(attempt.startedAt, 'yyyy-MM-dd HH:mm'),
            submitted: attempt.submittedAt && formatInstant(attempt.submittedAt, 'yyyy-MM-dd HH:mm'),
            score: <Score {...attempt} />,
            grade: <AttemptGrade attempt={attempt} ladder={ladder} />,
            status: <AttemptStatusBadge {...attempt} />,
            actions: (
              <>
                <Button
                  size="sm"
                  variant="ghost"
                  icon={Eye}
                  busy={attempt.id === reviewedId && reviewed.loading}
                  onClick={() => review(attempt.id)}
                >
                  {t('exams.results.view')}
                </Button>
                <Button
                  size="sm"
                  variant="danger-quiet"
                  className="ms-2"
                  icon={RotateCcw}
                  busy={reset.busyWith(attempt)}
                  onClick={() => reset(attempt)}
                >
                  {t('exams.results.reset')}
                </Button>
              </>
            ),
          })}
        />
      )}
      <Pagination {...list.pager} />
      {reviewed.data && (
        <AttemptReviewDialog
          // Starts anew when a colleague has marked the paper, so that nobody replaces those marks unseen.
          key={JSON.stringify([reviewedId, reviewed.data.manualGrades])}
          attempt={reviewed.data}
          isExamOver={isOver(exam)}
          onGraded={attempts.reload}
          onClose={() => review(undefined)}
        />
      )}
    </div>
  );
}

/** Deletes a student's paper. If the exam isn't over, the student can take it again. */
function useReset(exam: OpenExam, after: () => unknown) {
  const { t } = useLanguage();
  const isLost = useRef(false);
  return useDelete({
    remove: ({ id, status, score }: Attempt) => api.exams.resetAttempt(id, { status, score }),
    async question({ name }) {
      const stored = await api.exams.get(exam.id); // a colleague may have extended or closed it
      isLost.current = isOver(stored ?? exam);
      return {
        title: t('exams.results.reset_title', { name: name || t('exams.results.unknown_student') }),
        body: t(`exams.results.reset_${isLost.current ? 'lost' : 'body'}`),
        confirmText: t(isLost.current ? 'common.delete' : 'exams.results.reset'),
      };
    },
    done: () => `exams.toast.attempt_${isLost.current ? 'deleted' : 'reset'}`,
    after,
  });
}

function Figures({ attempts }: { attempts: Attempt[] }) {
  const { t } = useLanguage();
  const { isAcademic } = useVertical();
  const submitted = attempts.filter(({ status }) => status === 'submitted');
  const marked = submitted.filter(isFullyMarked);
  const cohort = cumulativeGrade(marked, useGradeLadder().ladder);
  const average = mean(marked.map(({ score }) => score ?? 0));
  // Totals differ if a question was added after the first papers.
  const total = mean(marked.map(({ totalMarks }) => totalMarks)) ?? 0;
  return (
    <FigureGrid>
      <FigureCard label={t('exams.results.attempts_total')} value={attempts.length} />
      <FigureCard label={t('exams.results.attempts_submitted')} value={submitted.length} />
      <FigureCard
        label={t('exams.results.average_score')}
        value={average === null ? '—' : <Score score={average} totalMarks={total} />}
      />
      {isAcademic && (
        <FigureCard
          label={t('exams.results.cohort_grade')}
          value={cohort?.tier ? <Ltr>{round1(cohort.pct)}%</Ltr> : '—'}
          badge={cohort?.tier && <GradeBadge tier={cohort.tier} />}
        />
      )}
    </FigureGrid>
  );
}

interface ResultsExportProps {
  exam: OpenExam;
  onLoaded: (attempts: Attempt[]) => void;
}

/** Loads the papers that came in since the tab was opened. */
function ResultsExport({ exam, onLoaded }: ResultsExportProps) {
  const { t, language } = useLanguage();
  const { isAcademic } = useVertical();
  const { ladder } = useGradeLadder();

  async function sheet() {
    const attempts = await loadAttempts(exam.id);
    onLoaded(attempts);
    const gradeOf = (attempt: Attempt) => {
      const tier = tierOf(attempt, ladder);
      return tier && gradeLabel(tier, language);
    };
    const statusOf = ({ status, needsManualGrading }: Attempt) =>
      [t(`exams.attempt_status.${status}`), needsManualGrading && t('exams.results.needs_review')]
        .filter(Boolean)
        .join(' · ');
    return sheetOf(attempts, [
      [t('exams.results.col.student'), ({ name }) => name],
      [t('exams.results.col.score'), ({ score }) => score],
      isAcademic && [t('exams.results.col.grade'), gradeOf],
      [t('exams.questions.total_marks'), ({ totalMarks }) => totalMarks],
      [t('exams.results.col.status'), statusOf],
      [t('exams.results.col.started'), ({ startedAt }) => startedAt],
      [t('exams.results.col.submitted'), ({ submittedAt }) => submittedAt],
    ]);
  }

  return (
    <ExportButton fileName={`exam-${exam.slug}-results.csv`} rows={sheet} done="exams.toast.exported">
      {t('exams.results.export_csv')}
    </ExportButton>
  );
}
