import type { ExamQuestion, QuestionOption } from '../db/schema/index.ts';
import { withoutUnseen } from './input.ts';
import { sumOf } from './sum.ts';

export const VALID_QUESTION_TYPES = ['mcq', 'true_false', 'fill_blank', 'essay'] as const;

/** What a teacher enters for a question, in an exam or in a question bank. */
export type QuestionContent = Pick<
  ExamQuestion,
  | 'questionType'
  | 'questionText'
  | 'questionTextAr'
  | 'options'
  | 'correctAnswer'
  | 'acceptableAnswers'
  | 'marks'
  | 'explanation'
>;

/** What decides whether an answer is right. */
export type QuestionKey = Pick<QuestionContent, 'questionType' | 'correctAnswer' | 'acceptableAnswers'>;

/** Only the kind is required: unfinished questions are stored too. */
export type QuestionInput = Pick<QuestionContent, 'questionType'> &
  Partial<QuestionContent> & { tags?: string[] };

/** Only the fields that were changed, so that correcting a typo doesn't undo a colleague's change of the answer. */
export type QuestionPatch = Partial<QuestionInput> & {
  /** The options that were edited; an emptied one is removed from the stored list. */
  typedOptions?: QuestionOption[];
};

export const nonEmpty = (text: unknown): text is string => typeof text === 'string' && text.trim() !== '';

export const sumOfMarks = (questions: readonly { marks: number }[]) => sumOf(questions, 'marks');

export type Gap = 'text' | 'mcq_options' | 'mcq_answer' | 'true_false_answer' | 'fill_answer';

/** What is missing before the question can be published; only the first gap. */
export function findGap(question: QuestionContent): Gap | undefined {
  const { questionType, options, correctAnswer } = question;
  if (!nonEmpty(question.questionText) && !nonEmpty(question.questionTextAr)) return 'text';
  if (questionType === 'mcq') {
    const filled = Array.isArray(options) ? options.filter(option => nonEmpty(option?.text)) : [];
    if (filled.length < 2) return 'mcq_options';
    if (!filled.some(({ key }) => String(key) === correctAnswer)) return 'mcq_answer';
  }
  if (questionType === 'true_false' && !/^[tf]$/i.test(correctAnswer)) return 'true_false_answer';
  if (questionType === 'fill_blank' && !nonEmpty(correctAnswer)) return 'fill_answer';
}

const normalizeAnswer = (answer: unknown) =>
  withoutUnseen(String(answer ?? ''))
    .trim()
    .toLowerCase()
    .replace(/\s+/g, ' ');

/** The exam portal uses the same rule. False for an essay, which its teacher marks. */
export function isAnswerCorrect(question: QuestionKey, answer: unknown) {
  const { questionType, correctAnswer, acceptableAnswers } = question;
  const given = normalizeAnswer(answer);
  if (questionType === 'essay' || !given) return false;
  const extras = questionType === 'fill_blank' && Array.isArray(acceptableAnswers) ? acceptableAnswers : [];
  return [correctAnswer, ...extras].some(accepted => normalizeAnswer(accepted) === given);
}
