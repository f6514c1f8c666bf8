import { latinDigits } from '../../../common/digits.ts';
import { withoutUnseen } from '../../../common/input.ts';

/*
 * Students' answers are compared literally, but phones write the same answer in several ways. So the other spellings are
 * stored with a question, behind the further answers that its teacher typed. His letters stay: "مدرسه" is a mistake.
 */

const arabicDigits = (text: string) =>
  latinDigits(text).replace(/\d/g, digit => String.fromCharCode(0x660 + Number(digit)));

const eachOf = (signs: RegExp, ways: string[]) => (answer: string) =>
  ways.map(way => answer.replace(signs, way));

/** "H₂O", copied from a question's text, where a pasted formula has such digits. No phone types them. */
const withoutLowered = (text: string) =>
  text.replace(/[₀-₉]/g, digit => String(digit.charCodeAt(0) - 0x2080));

const SPELLINGS: ((answer: string) => string[])[] = [
  answer => [answer, withoutLowered(answer)],
  answer => [latinDigits(answer), arabicDigits(answer)],
  eachOf(/(?<=\p{Nd})[.\u066B](?=\p{Nd})/gu, [...`.٫`]),
  eachOf(/(?<=\p{Nd}\s?)[%\u066A]/gu, [...`%٪`]),
  eachOf(/['’‘`´]/g, [...`'’`]),
  eachOf(/[\u0640\u064C-\u0652\u0670]/g, ['']), // stretched lines and vowel signs, except ً
  // That sign stays only beside an alif, before or behind it.
  eachOf(/(?<!\u0627)\u064B(?!\u0627)/g, ['']),
  eachOf(/\u064B(\u0627)|(\u0627)\u064B/g, ['$1$2', '\u064B$1$2', '$1$2\u064B']),
];

/** An answer with a comma has none: in the list, it would become two. */
function otherSpellings(typed: string) {
  const answer = withoutUnseen(typed);
  if (/[,،]/.test(answer)) return [];
  return SPELLINGS.reduce((all, spell) => all.flatMap(spell), [answer]).filter(other => other !== answer);
}

/** The further answers as they are stored. Even those that were typed are repeated, so that `typedOf` finds the end. */
export const withSpellings = (answer: string, typed: string[]) => [
  ...typed,
  ...new Set([answer, ...typed].flatMap(otherSpellings)),
];

/** The stored list without the end that follows from the rest. */
export function typedOf(answer: string, stored: string[]) {
  const isWhole = (typed: string[]) => withSpellings(answer, typed).join('\n') === stored.join('\n');
  return stored.map((_, n) => stored.slice(0, n)).find(isWhole) ?? stored;
}
