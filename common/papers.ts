import type { ExamAttempt, ExamQuestion } from '../db/schema/index.ts';
import { round2 } from './money.ts';
import { isAnswerCorrect, type QuestionContent, type QuestionKey, sumOfMarks } from './questions.ts';

/** Keyed by question id. */
export type EssayMarks = Record<string, number | null>;

/** The part of a question on which marks depend. */
export type MarkedQuestion = QuestionKey & Pick<ExamQuestion, 'id' | 'marks' | 'createdAt'>;

export const isEssay = ({ questionType }: Pick<ExamQuestion, 'questionType'>) => questionType === 'essay';

/** An expired paper was handed in when its time was up. */
export const isHandedIn = ({ status }: Pick<ExamAttempt, 'status'>) =>
  status === 'submitted' || status === 'expired';

/** Without the questions that were added after the student had begun. */
export const questionsOnPaper = <Question extends Pick<ExamQuestion, 'createdAt'>>(
  { startedAt }: Pick<ExamAttempt, 'startedAt'>,
  questions: Question[],
) => questions.filter(({ createdAt }) => createdAt <= startedAt);

/** Never uses earlier results, so that two students with the same answers always have the same marks. */
export function markPaper(
  { answers }: Pick<ExamAttempt, 'answers'>,
  questions: MarkedQuestion[],
  essayMarks: EssayMarks | null,
) {
  const essays = questions.filter(isEssay);
  const right = questions.filter(question => isAnswerCorrect(question, answers[question.id]));
  const awarded = essays.reduce((sum, { id }) => sum + (essayMarks?.[id] ?? 0), 0);
  return {
    score: round2(sumOfMarks(right) + awarded),
    totalMarks: sumOfMarks(questions),
    needsManualGrading: essays.some(({ id }) => essayMarks?.[id] == null),
  };
}

/** Whether a changed question changes marks. An essay's model answer doesn't: only its teacher reads it. */
export function isMarkedOtherwise(before: QuestionContent, after: QuestionContent) {
  const keyOf = (question: QuestionContent) => {
    const { questionType, marks, correctAnswer, acceptableAnswers } = question;
    return JSON.stringify([questionType, marks, !isEssay(question) && [correctAnswer, acceptableAnswers]]);
  };
  return keyOf(before) !== keyOf(after);
}
