import type { ExamAttempt, ExamQuestion } from '../db/schema/index.ts';
import { round2 } from './money.ts';
import { isAnswerCorrect, type QuestionContent, sumOfMarks } from './questions.ts';

type Grades = Record<string, number | null>;

export const sumOfGrades = (grades: Grades | null) =>
  Object.values(grades ?? {}).reduce<number>((sum, marks) => sum + Number(marks), 0);

/** By its student, or by the clock. */
export const isHandedIn = ({ status }: Pick<ExamAttempt, 'status'>) =>
  status === 'submitted' || status === 'expired';

/** Nobody is marked for a question that was added after he handed in. */
export const isOnPaper = (
  { submittedAt }: Pick<ExamAttempt, 'submittedAt'>,
  { createdAt }: Pick<ExamQuestion, 'createdAt'>,
) => !submittedAt || createdAt <= submittedAt;

/**
 * What a student's paper gets with these marks for its essays. The rest stays as it was marked when the paper was
 * handed in, by the exam of that day: what has been changed there since must not part equal papers.
 */
export function scoreWith(
  grades: Grades | null,
  { score, manualGrades, answers }: Pick<ExamAttempt, 'score' | 'manualGrades' | 'answers'>,
  questions: (QuestionContent & { id: string })[],
) {
  const rest =
    score === null
      ? sumOfMarks(questions.filter(question => isAnswerCorrect(question, answers[question.id])))
      : score - sumOfGrades(manualGrades);
  return round2(Math.max(0, rest + sumOfGrades(grades)));
}
