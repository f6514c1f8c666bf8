import { latinDigits } from '../../../common/digits.ts';
import { fold } from '../../../common/search.ts';
import { LETTER, latin, type Option } from './sheet-letters.ts';

const ANSWER_WORDS = [
  String.raw`(?:the\s+)?(?:(?:correct|right)\s+)?ans(?:wer)?(?:\s+is)?`,
  String.raw`(?:ال)?(?:حل|جواب|[إا]جاب[ةه](?:\s+(?:ال)?صح[^\s:=]*)?)(?:\s+ه[يىو])?`,
  String.raw`\*(?=\s*:)`,
  String.raw`ج(?=\s*:\s*${LETTER}$)`,
].join('|');
/** "الإجابة الصحيحة هي ب", "Correct answer: B) Force", "Ans: Force". */
const ANSWER = new RegExp(
  String.raw`^\(?(?:${ANSWER_WORDS})(?:\s*(?<colon>[:=])\s*|[\s.–-]+)(?<answer>.+?)\)?$`,
  'iu',
);
const ANSWER_LETTER = new RegExp(String.raw`^${LETTER}(?:\s*[).–-]\s*(.*))?$`, 'iu');

const MARK = String.raw`\s*(?:marks?|(?:ال)?درج(?:[ةه]|ات))\s*`;
const MARKS = new RegExp(String.raw`^${MARK}:\s*(\p{Nd}+)(?:${MARK})?$`, 'iu');
/** "(2 marks)", "(3 درجات)"; more of them are an angle or a temperature. */
const BRACKETED_MARKS = new RegExp(String.raw`[([]\s*(\p{Nd})${MARK}[)\]]$`, 'iu');

/** A letter, or the words of an option; an answer in words is introduced by a colon. */
export function answerIn(line: string) {
  const { colon, answer = '' } = ANSWER.exec(line)?.groups ?? {};
  return ANSWER_LETTER.test(answer) || colon ? answer : undefined;
}

export const namesLetter = (line: string) => ANSWER_LETTER.test(answerIn(line) ?? '');

/**
 * None where two options have that letter, or where it means one option and the words another: "a) Cairo" for b, or "A"
 * where b is vitamin A.
 */
export function keyMeant(answer: string, options: Option[]) {
  const [, letter, words] = ANSWER_LETTER.exec(answer) ?? [];
  const optionWith = (said: string) => options.find(({ text }) => fold(text) === fold(said));
  const whole = optionWith(answer);
  if (!letter || (whole && words)) return whole?.key; // "د. زويل" is a name
  const label = latin(letter);
  const named = words ? optionWith(words) : whole;
  if (named) return named.label === label ? named.key : undefined;
  const keys = options.filter(option => option.label === label).map(({ key }) => key);
  return new Set(keys).size > 1 ? undefined : (keys[0] ?? label);
}

export function marksIn(line: string) {
  const marks = (MARKS.exec(line) ?? BRACKETED_MARKS.exec(line))?.[1];
  return marks && latinDigits(marks);
}

/** All that the line says is how many marks there are. */
export const isOfMarks = (line: string) => MARKS.test(line) || BRACKETED_MARKS.exec(line)?.index === 0;

/** Says something about the question, and is no part of it. */
export const isRemark = (line: string) => isOfMarks(line) || answerIn(line) !== undefined;
