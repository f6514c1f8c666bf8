import { latinDigits } from '../../../common/digits.ts';
import { isArabic } from './bulk-mcq.ts';

/** Teachers count أ ب ج د, or أ ب ت ث. */
const KEYS: Record<string, string> = {
  ...{ أ: 'a', ا: 'a', ب: 'b', ج: 'c', د: 'd', ه: 'e', و: 'f' },
  ...{ ت: 'c', ث: 'd' },
};
/** A letter of either alphabet, perhaps drawn out, or joined to nothing. */
export const LETTER = String.raw`(?:\(\s*)?([${Object.keys(KEYS).join('')}]|[a-f])[\u0640\u200C\u200D]*`;
/** Marks the right option. */
export const STAR = '[*✓✔✅]';

export const latin = (letter: string) => KEYS[letter] ?? letter.toLowerCase();

export interface Option {
  /** The letter before it, in Latin. Two options may have the same. */
  label: string;
  /** Under which it is stored: its label, or else a free letter. */
  key: string;
  text: string;
  /** "(أ)" and "(ب)" share one, "ب." has another. */
  shape: string;
  isStarred: boolean;
}

/** Of a sheet, with the options that stand on it. */
export interface Line {
  text: string;
  options: Option[];
}

/** A colon follows Latin letters only: "ج:" begins an answer. In a table the letter has a cell of its own. */
const SIGN = String.raw`(?:\s*[)./–—\u0640-]\s*|(?<=[a-f]):\s*|\t+)`;
/** Between two options a star belongs to the nearer one, and to the first where both are as near. */
const STAR_BEFORE = String.raw`(${STAR}|(?<=^|\t|\s{2})${STAR}\s)?`;
const MARKER = new RegExp(String.raw`(?<=^|\s)${STAR_BEFORE}(${LETTER}${SIGN})(?=\S)`, 'giu');
const ONE_STAR = new RegExp(`^${STAR}$`, 'u');
/** "a - b" is an option itself. */
const FORMULA = /^[a-f]\s*[–—-]\s*\d*[a-f](?![\p{L}\p{N}])/iu;

/** What looks like an option's letter. */
function markersIn(line: string) {
  return [...line.matchAll(MARKER)].flatMap(({ 0: whole, 1: star, 2: mark = '', 3: letter = '', index }) => {
    const end = index + whole.length;
    const isLastStar = index > 0 && ONE_STAR.test(line.slice(end));
    if (isLastStar || FORMULA.test(line.slice(index))) return [];
    const kind = isArabic(letter) ? 'ar' : letter < 'a' ? 'A' : 'a';
    const shape = mark.replace(/\p{L}[\u0640\u200C\u200D]*/u, kind).replace(/\s/g, '');
    return { at: index, end, label: latin(letter), shape, isStarred: Boolean(star) };
  });
}

export const headOf = (line = '') => markersIn(line).find(({ at }) => at === 0);

const NUMBER = /^\(?(\p{Nd}+)\s*[).–-](?=\s|\P{Nd})/u;

export const numberOf = (line = '') => Number(latinDigits(NUMBER.exec(line)?.[1] ?? ''));

/** "عاصمة مصر؟ أ) طنطا ب) القاهرة" is a question and its options. */
export function withOptionsBelow(line: string, i: number, lines: string[]) {
  const markers = markersIn(line);
  const first = markers.find(({ label }) => label === 'a');
  const others = markers.filter(({ at, shape }) => first && at > first.at && shape === first.shape);
  // "أ. محمد مع د. زويل" are people.
  const isList = others.some(({ label, shape }) => label === 'b' || shape.endsWith(')'));
  // Above options of its own, perhaps with "أيهما صحيح؟" between, "(أ) … (ب) …" is a part of what is asked.
  const next = lines.slice(i + 1).find(other => headOf(other) || numberOf(other));
  const below = headOf(next);
  const isPart = below?.label === 'a' && (next === lines[i + 1] || below.shape !== first?.shape);
  const hasOwn = first && first.at > 0 && isList && !isPart;
  return hasOwn ? [line.slice(0, first.at).trim(), line.slice(first.at)] : [line];
}

type Marker = Pick<Option, 'label'>;
const follows = (one?: Marker, last?: Marker) =>
  (one?.label.charCodeAt(0) ?? 0) - 1 === last?.label.charCodeAt(0);

/**
 * Finds the options of lines that are lettered: two letters in a row are, and so is whatever looks like one of them.
 * "د. أحمد زويل" alone is a name.
 */
export function readLetters(lines: string[]): Line[] {
  const heads = lines.flatMap(line => headOf(line) ?? []);
  const haveOwnLines = heads.some((head, i) => follows(head, heads[i - 1]));
  const read = lines.map(text => ({ text, options: optionsOn(text, haveOwnLines) }));

  const all = read.flatMap(({ options }) => options);
  // Of two columns that run downwards, each line begins with the next letter, and looks like the one above: "(ب) علل"
  // below "أ) …" is a section.
  const firsts = read.flatMap(({ options }) => options.slice(0, 1));
  const continues = (one?: Option, last?: Option) => follows(one, last) && one?.shape === last?.shape;
  const inOrder = [
    ...all.filter((option, i) => follows(option, all[i - 1]) || follows(all[i + 1], option)),
    ...firsts.filter((option, i) => continues(option, firsts[i - 1]) || continues(firsts[i + 1], option)),
  ];
  return read.map((line, i) => {
    const [first] = line.options;
    const [below] = read[i + 1]?.options ?? [];
    const looksAlike = inOrder.some(({ shape }) => shape === first?.shape);
    // Right above the first option stands the question.
    const isAbove = below?.label === 'a' && below.shape === first?.shape;
    const isQuestion = isAbove && (i === 0 || first?.label !== 'a');
    const isOption = line.options.some(option => inOrder.includes(option)) || (looksAlike && !isQuestion);
    return isOption ? line : { ...line, options: [] };
  });
}

/** "أ. فيتامين ب. المركب" is one option where "ب." has a line of its own. */
function optionsOn(line: string, haveOwnLines: boolean): Option[] {
  const [head, ...others] = markersIn(line);
  if (head?.at !== 0) return [];
  const markers = [head];
  for (const marker of others) {
    const last = markers.at(-1) ?? head;
    const looksAlike = marker.shape === head.shape && marker.label >= last.label;
    const isApart = marker.shape.endsWith(')') || /(\t|\s{2})$/.test(line.slice(0, marker.at));
    if (looksAlike && marker.at > last.end && (isApart || !haveOwnLines)) markers.push(marker);
  }
  return markers.map((marker, place) => ({
    ...marker,
    key: marker.label,
    text: line.slice(marker.end, markers[place + 1]?.at).trim(),
  }));
}
