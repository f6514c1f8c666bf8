import { withoutUnseen } from '../../../common/input.ts';
import {
  nonEmpty,
  type QuestionContent,
  type QuestionInput,
  type QuestionPatch,
} from '../../../common/questions.ts';
import type { QuestionOption } from '../../../db/schema/index.ts';
import { asText, optionalText } from '../input.ts';
import { validateQuestion } from './checks.ts';

/** Without invisible characters, which a student's answer wouldn't have. */
const toAnswer = (typed: unknown) => withoutUnseen(asText(typed)).trim();

export function toContent(question: QuestionInput): QuestionContent {
  validateQuestion(question);
  const { acceptableAnswers } = question;
  return {
    questionType: question.questionType,
    questionText: optionalText(question.questionText),
    questionTextAr: optionalText(question.questionTextAr),
    options: question.options ?? null,
    correctAnswer: toAnswer(question.correctAnswer),
    acceptableAnswers: Array.isArray(acceptableAnswers) ? acceptableAnswers.map(toAnswer) : null,
    marks: Number(question.marks) || 1,
    explanation: optionalText(question.explanation),
  };
}

/** The columns to change. Checks the question as it will be with the patch. */
export function toChanges(stored: QuestionContent, patch: QuestionPatch): Partial<QuestionContent> {
  const { typedOptions, ...fields } = patch;
  const sent = Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
  if (typedOptions?.length) sent.options = withTyped(stored.options ?? [], typedOptions);
  const merged = toContent({ ...stored, ...sent });
  return Object.fromEntries(Object.entries(merged).filter(([name]) => name in sent));
}

function withTyped(options: QuestionOption[], typed: QuestionOption[]) {
  const others = options.filter(({ key }) => !typed.some(option => option.key === key));
  const written = typed.filter(({ text }) => nonEmpty(text));
  return [...others, ...written].sort((one, other) => one.key.localeCompare(other.key));
}

/** The columns of a copy. The image file is shared, not copied. */
export const copyOf = (question: QuestionContent & { imagePath: string | null }) => ({
  questionType: question.questionType,
  questionText: question.questionText,
  questionTextAr: question.questionTextAr,
  options: question.options,
  correctAnswer: question.correctAnswer,
  acceptableAnswers: question.acceptableAnswers,
  marks: question.marks,
  explanation: question.explanation,
  imagePath: question.imagePath,
});
