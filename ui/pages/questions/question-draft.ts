import { textOrNull } from '../../../common/input.ts';
import { type QuestionContent, type QuestionPatch, VALID_QUESTION_TYPES } from '../../../common/questions.ts';
import { isTextKey } from '../../../common/texts.ts';
import type { QuestionOption } from '../../../db/schema/index.ts';
import type { Translate } from '../../shell/contexts/language.tsx';
import { differ } from '../../shell/data/changes.ts';
import type { Question } from './sources.ts';
import { typedOf, withSpellings } from './spellings.ts';

const BLANK_OPTIONS: QuestionOption[] = [...'abcd'].map(key => ({ key, text: '', textAr: null }));

export const BLANK_QUESTION = {
  questionType: 'mcq',
  questionText: '',
  questionTextAr: '',
  options: BLANK_OPTIONS,
  correctAnswer: 'a',
  marks: 1,
} as const;

export const kindOptions = (t: Translate) =>
  VALID_QUESTION_TYPES.map(value => ({ value, label: kindName(value, t) }));

/** Other programs store further kinds, which are shown as they are. */
export function kindName(kind: QuestionContent['questionType'], t: Translate) {
  const key = `exams.qtype.${kind}` as const;
  return isTextKey(key) ? t(key) : kind;
}

export type QuestionDraft = ReturnType<typeof toDraft>;

/** The fields of a card. Each kind has its own answer field, so that changing the kind and back loses nothing. */
export function toDraft(question: Question) {
  const { questionType, correctAnswer } = question;
  const answerOf = (kind: typeof questionType) => (questionType === kind ? correctAnswer : undefined);
  return {
    questionType,
    questionText: question.questionText ?? '',
    questionTextAr: question.questionTextAr ?? '',
    marks: question.marks as number | null,
    explanation: question.explanation,
    tags: question.tags?.join(', ') ?? '',
    options: toRows(question.options ?? []),
    selectedKey: answerOf('mcq') ?? 'a',
    trueFalse: answerOf('true_false')?.toLowerCase() === 'f' ? 'f' : 't',
    fillAnswer: answerOf('fill_blank') ?? '',
    extras: typedOf(correctAnswer, question.acceptableAnswers ?? []).join(', '),
    modelAnswer: answerOf('essay') ?? '',
  };
}

/** The stored values of the fields that affect the marks. */
export function toMarking(question: Question) {
  const { questionType, marks, selectedKey, trueFalse, fillAnswer, extras } = toDraft(question);
  return { questionType, marks, selectedKey, trueFalse, fillAnswer, extras };
}

/**
 * The form has one field for an option's text. If that is the Arabic text, `mirrored` stores what is typed in both
 * languages.
 */
function toRows(options: QuestionOption[]) {
  const missing = BLANK_OPTIONS.filter(blank => !options.some(({ key }) => key === blank.key));
  const rows = [...options, ...missing].sort((one, other) => one.key.localeCompare(other.key));
  return rows.map(({ key, text, textAr }) => {
    const shown = textOrNull(text) ?? textAr ?? '';
    return { key, text: shown, textAr, mirrored: shown === textAr };
  });
}

/** Latin or Arabic. */
const COMMA = /[,\u060C]/;
/** Between two digits, a comma is a decimal point. */
const COMMA_OF_LIST = /(?<!\p{Nd})[,\u060C]|[,\u060C](?!\p{Nd})/u;

const split = (text: string, comma: RegExp) => text.split(comma).flatMap(piece => piece.trim() || []);

export function toPatch(draft: QuestionDraft): QuestionContent & { tags: string[] } {
  const { questionType } = draft;
  const answers: { [kind: string]: string | undefined } = {
    mcq: draft.selectedKey,
    true_false: draft.trueFalse,
    fill_blank: draft.fillAnswer,
    essay: draft.modelAnswer,
  };
  return {
    questionType,
    questionText: textOrNull(draft.questionText),
    questionTextAr: textOrNull(draft.questionTextAr),
    marks: draft.marks || 1,
    explanation: textOrNull(draft.explanation),
    tags: split(draft.tags, COMMA),
    options: questionType === 'mcq' ? draft.options.map(toOption).filter(({ text }) => text) : null,
    correctAnswer: answers[questionType]?.trim() ?? '',
    acceptableAnswers: questionType === 'fill_blank' ? readExtras(draft.extras) : null,
  };
}

const readExtras = (extras: string) => split(extras, COMMA_OF_LIST);

/** As they are stored, with their other spellings. */
function storedAnswers(draft: QuestionDraft) {
  const { correctAnswer, acceptableAnswers } = toPatch(draft);
  return {
    correctAnswer,
    acceptableAnswers: acceptableAnswers && withSpellings(correctAnswer, acceptableAnswers),
  };
}

/** What counts as right besides the answer. Older questions have no other spellings until their answers are changed. */
export function acceptedAnswers(draft: QuestionDraft, question: Question) {
  const typed = storedAnswers(draft);
  const { acceptableAnswers } = differ(typed, storedAnswers(toDraft(question))) ? typed : question;
  return [...new Set(acceptableAnswers)].filter(answer => answer !== typed.correctAnswer);
}

const toOption = ({ key, text, textAr, mirrored }: QuestionDraft['options'][number]): QuestionOption => ({
  key,
  text: text.trim(),
  textAr: textOrNull(mirrored ? text : textAr),
});

type OptionField = `option ${string}`;

/**
 * The fields that are compared to find changes. Each option is one, so that correcting one doesn't send the others. An
 * emptied option counts as missing, so its row keeps the Arabic text until something else is typed there.
 */
export function toFields(draft: QuestionDraft) {
  const { options: _, ...fields } = toPatch(draft);
  const options = (draft.questionType === 'mcq' ? draft.options : [])
    .map(toOption)
    .map(option => [`option ${option.key}`, option.text ? option : undefined]);
  return { ...fields, ...(Object.fromEntries(options) as Record<OptionField, QuestionOption | undefined>) };
}

/** Changing the kind sends all answers too, since each kind has its own. */
export function toQuestionPatch(
  changes: Partial<ReturnType<typeof toFields>>,
  draft: QuestionDraft,
): QuestionPatch {
  const isOption = ([name]: [string, unknown]) => name.startsWith('option ');
  const entries = Object.entries<unknown>(changes);
  const patch: QuestionPatch = Object.fromEntries(entries.filter(entry => !isOption(entry)));
  if (changes.questionType) return { ...patch, ...storedAnswers(draft), options: toPatch(draft).options };
  const isFillIn = draft.questionType === 'fill_blank';
  if (isFillIn && ('correctAnswer' in changes || 'acceptableAnswers' in changes))
    patch.acceptableAnswers = storedAnswers(draft).acceptableAnswers;
  const typedOptions = draft.options.map(toOption).filter(({ key }) => `option ${key}` in changes);
  return { ...patch, typedOptions };
}
