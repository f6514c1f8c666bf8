/*
 * Shows one student's paper question by question and lets staff enter the marks for its essays.
 * The questions are numbered, narrowed to those on the paper and split by kind: essays get a
 * number input bound to the form, the others are shown as right or wrong. The form keeps one grade
 * per essay under the question's id, and the score in the header is worked out from those grades
 * while they are being edited. Saving sends the grades together with the attempt's state as it was
 * loaded.
 */
import { CircleCheck, CircleX } from 'lucide-react';
import type { ReactNode } from 'react';
import { type EssayMarks, isEssay, markPaper, questionsOnPaper } from '../../../common/papers.ts';
import { isAnswerCorrect } from '../../../common/questions.ts';
import type { ExamQuestion } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import type { Message } from '../../shell/data/errors.ts';
import { useForm } from '../../shell/data/form.ts';
import {
  Button,
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  Ltr,
  NumberInput,
} from '../../shell/kit/index.ts';
import { MathText, QuestionImage } from '../questions/index.ts';
import { NeedsReviewBadge } from './badges.tsx';

type ReviewedAttempt = NonNullable<Awaited<ReturnType<typeof api.exams.getAttempt>>>;

interface AttemptReviewDialogProps {
  attempt: ReviewedAttempt;
  /**
   * Decides whether an attempt still in progress can be marked: until the exam is over, its inputs
   * are disabled and there is no save button.
   */
  isExamOver: boolean;
  onGraded: () => void;
  onClose: () => void;
}

export function AttemptReviewDialog({ attempt, isExamOver, onGraded, onClose }: AttemptReviewDialogProps) {
  const { t } = useLanguage();
  // Numbered by place, as in the builder: stored positions have gaps.
  const numbered = attempt.questions.map((question, i) => ({ ...question, position: i + 1 }));
  // Numbering comes first, over all the attempt's questions, so a number tells the place in that
  // list and not among the questions picked here.
  const questions = questionsOnPaper(attempt, numbered);
  const essays = questions.filter(isEssay);
  // The portal marks a paper when it is handed in. If it never was, staff can mark it once the exam is over.
  const isRunning = attempt.status === 'in_progress' && !isExamOver;
  // A paper without essays can be saved too, but only while it has no score. The form is then
  // empty, and saving it sends no grades.
  const canMark = !isRunning && (essays.length > 0 || attempt.score === null);

  // Essays not graded yet start as null, which differs from a grade of 0: null is refused on
  // saving, 0 is a valid mark.
  const form = useForm({
    initial: Object.fromEntries(
      essays.map(({ id }) => [id, attempt.manualGrades?.[id] ?? null]),
    ) as EssayMarks,
    // Every essay must have a valid grade before anything is saved, so papers can't be stored half
    // graded. This is also what makes the cast to plain numbers in `save` hold.
    rules: grades => Object.fromEntries(essays.map(essay => [essay.id, gradeFault(essay, grades[essay.id])])),
    save: grades =>
      api.exams.gradeEssays(attempt.id, grades as Record<string, number>, {
        status: attempt.status,
        manualGrades: attempt.manualGrades,
        totalMarks: attempt.totalMarks, // refused if a colleague has changed it meanwhile
      }),
    done: 'exams.results.essay_grades_saved',
    close: onClose,
    after: onGraded,
  });
  // Once a grade is edited, the header shows the score the paper would have with the typed grades.
  // Until then it shows the stored one, which is null for an unmarked paper and appears as a dash.
  const { score, totalMarks } = form.isChanged ? markPaper(attempt, questions, form.values) : attempt;

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent style={{ maxWidth: '48rem' }} onSubmit={form.submit}>
        <DialogHeader>
          <DialogTitle>{attempt.student?.fullName ?? t('exams.results.unknown_student')}</DialogTitle>
          <DialogDescription>
            {t('exams.results.col.score')}: <Ltr>{`${score ?? '—'} / ${totalMarks}`}</Ltr>{' '}
            {essays.length > 0 && attempt.needsManualGrading && <NeedsReviewBadge />}
          </DialogDescription>
        </DialogHeader>
        <DialogBody busy={form.busy}>
          {questions.map(question => {
            // A question left unanswered has no entry in `answers`. It becomes an empty string
            // here, and each kind of answer puts its own placeholder in its place.
            const shown = { question, answer: String(attempt.answers[question.id] ?? '') };
            return isEssay(question) ? (
              <EssayAnswer key={question.id} {...shown}>
                <NumberInput
                  {...form.bind(question.id)}
                  disabled={isRunning}
                  decimals={2}
                  step={0} // ↓ would take a mark off from those who go on with it, as in a spreadsheet
                  className="w-32"
                  affix={<Ltr>/ {question.marks}</Ltr>}
                />
              </EssayAnswer>
            ) : (
              <MarkedAnswer key={question.id} {...shown} />
            );
          })}
        </DialogBody>
        <DialogFooter>
          <DialogClose>
            <Button>{t('common.close')}</Button>
          </DialogClose>
          {canMark && (
            <Button type="submit" variant="primary" busy={form.busy}>
              {t(form.busy ? 'common.saving' : 'exams.results.save_grades')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Returns nothing for a valid grade. With 5 marks, 0, 2.5 and 5 pass, 5.5 and -1 are out of range,
 * and an empty input is reported as required. The message carries the question's number, as shown
 * on the screen.
 */
function gradeFault({ position, marks: max }: ExamQuestion, grade?: number | null): Message | undefined {
  // The loose comparison catches both null, from an emptied input, and undefined, from a missing
  // key, but lets 0 through.
  if (grade == null) return { key: 'exams.results.essay_grade_required', params: { position } };
  if (grade < 0 || grade > max)
    return { key: 'exams.results.essay_grade_out_of_range', params: { position, max } };
}

interface AnswerProps {
  question: ExamQuestion;
  answer: string;
}

const QuestionText = ({ question }: { question: ExamQuestion }) => (
  <>
    <QuestionImage path={question.imagePath} />
    <p className="font-medium">
      {question.position}. <MathText text={question.questionText || question.questionTextAr || ''} />
    </p>
  </>
);

function MarkedAnswer({ question, answer }: AnswerProps) {
  const { t } = useLanguage();
  // Judged on the raw answer. The dash for an unanswered question is put in only for display,
  // further down.
  const right = isAnswerCorrect(question, answer);
  const Mark = right ? CircleCheck : CircleX;
  return (
    <section className="flex gap-3 rounded-lg border border-line p-3">
      <Mark
        role="img"
        aria-label={t(right ? 'exams.tf.true' : 'exams.tf.false')}
        className={`mt-1 ${right ? 'text-success-ink' : 'text-danger-ink'}`}
      />
      <div className="grid min-w-0 gap-1">
        <QuestionText question={question} />
        <p className="text-ink-2 text-sm">
          {t('exams.results.chosen')}: <AnswerText question={question} answer={answer || '—'} /> ·{' '}
          {t('exams.results.correct')}: <AnswerText question={question} answer={question.correctAnswer} />
        </p>
      </div>
    </section>
  );
}

/** "b (Paris)": each student can see the options in another order. */
function AnswerText({ question, answer }: AnswerProps) {
  // Answers that are no option's key, such as the dash, and questions without options are shown as
  // the bare text, with no brackets after it.
  const option = question.options?.find(({ key }) => key === answer);
  return (
    <>
      <MathText text={answer} />{' '}
      {option && (
        <span>
          (<MathText text={option.text || option.textAr || ''} />)
        </span>
      )}
    </>
  );
}

/**
 * The grade input comes in as `children`, so the form stays in the dialog. An answer of nothing
 * but spaces counts as none, and the model answer appears only if the question has one.
 */
function EssayAnswer({ question, answer, children }: AnswerProps & { children: ReactNode }) {
  const { t } = useLanguage();
  return (
    <section className="grid grid-cols-1 gap-3 rounded-lg border border-warning p-3">
      <QuestionText question={question} />
      <Passage
        label={t('exams.results.student_answer')}
        text={answer.trim() || t('exams.results.no_answer')}
      />
      {question.correctAnswer && (
        <Passage label={t('exams.questions.model_answer')} text={question.correctAnswer} />
      )}
      <Field label={t('exams.results.marks_awarded')}>{children}</Field>
    </section>
  );
}

/**
 * Line breaks in the text are kept, and long words are broken to fit the box.
 */
const Passage = ({ label, text }: { label: string; text: string }) => (
  <div>
    <p className="mb-1 text-ink-3 text-xs">{label}</p>
    <MathText text={text} className="block whitespace-pre-wrap break-words rounded-md bg-hover px-3 py-2" />
  </div>
);
