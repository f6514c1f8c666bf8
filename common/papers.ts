import type { ExamAttempt, ExamQuestion } from '../db/schema/index.ts';
import { round2 } from './money.ts';
import { isAnswerCorrect, type QuestionContent, type QuestionKey, sumOfMarks } from './questions.ts';

/** What teachers gave for essays, by the questions' ids. */
export type EssayMarks = Record<string, number | null>;

/** What a paper's marks follow from. */
export type MarkedQuestion = QuestionKey & Pick<ExamQuestion, 'id' | 'marks' | 'createdAt'>;

export const isEssay = ({ questionType }: Pick<ExamQuestion, 'questionType'>) => questionType === 'essay';

/** By its student, or by the clock. */
export const isHandedIn = ({ status }: Pick<ExamAttempt, 'status'>) =>
  status === 'submitted' || status === 'expired';

/** Those that it was sat with: nobody is marked for a question that was added after he had begun. */
export const questionsOnPaper = <Question extends Pick<ExamQuestion, 'createdAt'>>(
  { startedAt }: Pick<ExamAttempt, 'startedAt'>,
  questions: Question[],
) => questions.filter(({ createdAt }) => createdAt <= startedAt);

/**
 * A paper's outcome follows from its questions as they are now, its answers and its essays' marks, and from nothing
 * that was stored of earlier markings: so equal papers are equal, whenever each was marked.
 */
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

/** Whether a change of a question marks its papers otherwise. An essay's model answer is for its teacher only. */
export function isMarkedOtherwise(before: QuestionContent, after: QuestionContent) {
  const keyOf = (question: QuestionContent) => {
    const { questionType, marks, correctAnswer, acceptableAnswers } = question;
    return JSON.stringify([questionType, marks, !isEssay(question) && [correctAnswer, acceptableAnswers]]);
  };
  return keyOf(before) !== keyOf(after);
}
