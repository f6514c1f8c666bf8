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

/** Students type it as they see it. */
const toAnswer = (typed: unknown) => withoutUnseen(asText(typed)).trim();

/** A question from the screens as it is stored, or its refusal. */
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

/** The fields that a patch names, as they are stored. The question is checked as it would be afterwards. */
export function toChanges(stored: QuestionContent, patch: QuestionPatch): Partial<QuestionContent> {
  const meant = answersMeant(stored, patch);
  const sent = Object.fromEntries(Object.entries(meant).filter(([, value]) => value !== undefined));
  const merged = toContent({ ...stored, ...sent });
  return Object.fromEntries(Object.entries(merged).filter(([name]) => name in sent));
}

/** An option's letter is no answer to a question that a colleague has made an essay meanwhile. */
function answersMeant(stored: QuestionContent, patch: QuestionPatch): Partial<QuestionInput> {
  const { typedOptions, answersKind, ...fields } = patch;
  if (answersKind && answersKind !== stored.questionType) {
    const { options, correctAnswer, acceptableAnswers, ...rest } = fields;
    return rest;
  }
  return typedOptions?.length
    ? { ...fields, options: withTyped(stored.options ?? [], typedOptions) }
    : fields;
}

function withTyped(options: QuestionOption[], typed: QuestionOption[]) {
  const others = options.filter(({ key }) => !typed.some(option => option.key === key));
  const written = typed.filter(({ text }) => nonEmpty(text));
  return [...others, ...written].sort((one, other) => one.key.localeCompare(other.key));
}

/** What a copy in another exam takes along. The image is shared, not copied. */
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
