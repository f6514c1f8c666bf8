import { ChartColumn, Download, Eye, RotateCcw } from 'lucide-react';
import { useState } from 'react';
import { toast } from 'sonner';
import { sumOfMarks } from '../../../common/questions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { api } from '../../shell/data/api.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { downloadCsv } from '../../shell/display/csv.ts';
import { sheetOf } from '../../shell/display/csv-text.ts';
import { formatInstant, formatSheetDateTime } from '../../shell/display/instants.ts';
import {
  Button,
  Card,
  EmptyState,
  FigureCard,
  FigureGrid,
  Ltr,
  PageActions,
  Table,
} from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { cumulativeGrade, GradeBadge, gradeLabel, useGradeLadder } from '../grade-ladder/index.ts';
import { AttemptReviewDialog, type ReviewedAttempt } from './AttemptReviewDialog.tsx';
import { AttemptGrade, AttemptStatusBadge, Score, tierOf } from './badges.tsx';
import { mean, type OpenExam, round1 } from './exam.ts';

type Attempt = Awaited<ReturnType<typeof api.exams.listAttempts>>[number];

export function ResultsTab({ exam }: { exam: OpenExam }) {
  const { t } = useLanguage();
  const { isAcademic } = useVertical();
  const { ladder } = useGradeLadder();
  const [reviewed, setReviewed] = useState<ReviewedAttempt | null>(null);
  const attempts = useOperation(() => api.exams.listAttempts(exam.id), [exam.id]);
  const view = useAction(({ id }: Attempt) => api.exams.getAttempt(id), {
    after: found => setReviewed(found),
  });
  const reset = useAction(({ id }: Attempt) => api.exams.resetAttempt(id), {
    done: 'exams.toast.attempt_reset',
    after: attempts.reload,
  });

  if (!attempts.data) return <Pending operation={attempts} />;
  return (
    <div className="grid grid-cols-1 gap-4">
      <Figures attempts={attempts.data} totalMarks={sumOfMarks(exam.questions)} />
      {attempts.data.length === 0 ? (
        <Card>
          <EmptyState
            icon={ChartColumn}
            title={t('exams.results.empty_title')}
            description={t('exams.results.empty_body')}
          />
        </Card>
      ) : (
        <>
          <PageActions>
            <ExportButton attempts={attempts.data} slug={exam.slug} />
          </PageActions>
          <Table
            columns={{
              student: 'name',
              started: 'time',
              submitted: 'time',
              score: 'number',
              grade: isAcademic ? 'status' : undefined,
              status: { kind: 'status', width: 212 },
              actions: { kind: 'menu', width: 200 },
            }}
            headOf={column => column !== 'actions' && t(`exams.results.col.${column}`)}
            rows={attempts.data}
            cellsOf={attempt => ({
              student: attempt.studentName,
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
                    busy={view.busyWith(attempt)}
                    onClick={() => view(attempt)}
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
        </>
      )}
      {reviewed && (
        <AttemptReviewDialog
          key={reviewed.id}
          attempt={reviewed}
          onGraded={attempts.reload}
          onClose={() => setReviewed(null)}
        />
      )}
    </div>
  );
}

function Figures({ attempts, totalMarks }: { attempts: Attempt[]; totalMarks: number }) {
  const { t } = useLanguage();
  const { isAcademic } = useVertical();
  const cohort = cumulativeGrade(attempts, useGradeLadder().ladder);
  const submitted = attempts.filter(({ status }) => status === 'submitted');
  const average = mean(submitted.map(({ score }) => score ?? 0));
  return (
    <FigureGrid>
      <FigureCard label={t('exams.results.attempts_total')} value={attempts.length} />
      <FigureCard label={t('exams.results.attempts_submitted')} value={submitted.length} />
      <FigureCard
        label={t('exams.results.average_score')}
        value={average === null ? '—' : <Score score={average} totalMarks={totalMarks} />}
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

function ExportButton({ attempts, slug }: { attempts: Attempt[]; slug: string }) {
  const { t, language } = useLanguage();
  const { isAcademic } = useVertical();
  const { ladder } = useGradeLadder();

  function exportCsv() {
    const gradeOf = (attempt: Attempt) => {
      const tier = tierOf(attempt, ladder);
      return tier && gradeLabel(tier, language);
    };
    const sheet = sheetOf(attempts, [
      [t('exams.results.col.student'), ({ studentName }) => studentName],
      [t('exams.results.col.score'), ({ score }) => score],
      isAcademic && [t('exams.results.col.grade'), gradeOf],
      [t('exams.questions.total_marks'), ({ totalMarks }) => totalMarks],
      [t('exams.results.col.status'), ({ status }) => t(`exams.attempt_status.${status}`)],
      [t('exams.results.col.started'), ({ startedAt }) => formatSheetDateTime(startedAt)],
      [
        t('exams.results.col.submitted'),
        ({ submittedAt }) => submittedAt && formatSheetDateTime(submittedAt),
      ],
    ]);
    downloadCsv(`exam-${slug}-results.csv`, sheet);
    toast.success(t('exams.toast.exported'));
  }

  return (
    <Button icon={Download} onClick={exportCsv}>
      {t('exams.results.export_csv')}
    </Button>
  );
}
