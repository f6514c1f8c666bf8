import { latinDigits } from '../../../common/digits.ts';
import { withoutUnseen } from '../../../common/input.ts';
import { isArabic, MARKS_LINE, parseBulkMcq, TEXT_SIGN } from './bulk-mcq.ts';

/*
 * How a teacher's sheet is read:
 *
 * 1. Arabic letters and digits stand for Latin ones before options and in answers. A star or a tick at either end of an
 *    option marks it; between two on one line it belongs to the first, unless it touches the second's letter.
 * 2. Options begin with successive letters and the same sign. The next letter is looked for at the beginnings of lines,
 *    and only where none begins with it, within the line. A line without a letter continues the option above it if
 *    another one or the answer follows.
 * 3. A question ends at an empty line, below its options, and where the letters begin anew, unless for the same question
 *    in the other language. Options or an answer alone below an empty line belong to what is above it.
 * 4. Lines without letters are options only in a sheet that has none at all, and never with a tab or a number in front.
 *
 * What doesn't fit isn't guessed: the teacher sees it among the questions.
 */

/** Teachers count أ ب ج د, or أ ب ت ث. */
const KEYS: Record<string, string> = {
  ...{ أ: 'a', ا: 'a', ب: 'b', ج: 'c', د: 'd', ه: 'e', و: 'f' },
  ...{ ت: 'c', ث: 'd' },
};
/** Behind it may stand what draws out an Arabic letter, as in "جـ", or an unseen joiner. */
const LETTER = String.raw`([a-f${Object.keys(KEYS).join('')}])[\u0640\u200C\u200D]*`;
/** Copied from a PDF, the bracket of "أ)" may be turned round. In "(1) أ (2) ب" it is that of a number. */
const SIGN = String.raw`\s*([).:/ـ–-]|\((?!\p{Nd}))\s*`;
const STAR = '[*✓✔✅]+';
const LABEL = new RegExp(String.raw`(?<=^|\s)(^${STAR}\s*|${STAR})?(\(\s*)?${LETTER}${SIGN}(?=\S)`, 'giu');
/** Copied from a PDF, an option may stand below its letter. */
const LONE_LABEL = new RegExp(String.raw`^(\(?${LETTER}${SIGN})\n`, 'gimu');
/** At either end of an option. One that is all its text stays. */
const STARS = new RegExp(String.raw`^${STAR}\s*(?!${STAR}|\s|$)|(?<=\S)\s*${STAR}$`, 'gu');
const ANSWER = new RegExp(
  String.raw`^(?:\*|(?:correct\s+)?answer|(?:ال)?[إا]جاب[ةه](?:\s+الصحيح[ةه])?)\s*:\s*\(?\s*${LETTER}(?:${SIGN}.*)?$`,
  'iu',
);
const NUMBER = /^\(?(\p{Nd}+)\s*[).–-](?!\p{Nd})/u;

interface Option {
  /** Where its letter stands on the line, and where its text begins. */
  at: number;
  textAt: number;
  key: string;
  sign: string;
  text: string;
}

interface Line {
  text: string;
  /** What the line begins, where it begins with a letter and a sign. */
  option?: Option;
  /** An answer or marks, as `parseBulkMcq` reads them. */
  remark?: string;
  isBelowGap?: boolean;
}

export type SheetBlock = ReturnType<typeof readSheet>[number];

/** The questions of a sheet, and among them the lines that aren't read as one. */
export function readSheet(sheet: string) {
  const text = withoutUnseen(sheet).replace(LONE_LABEL, '$1 ');
  const lines = text.split('\n').map(line => readLine(line.trim()));
  const blocks = joined(blocksOf(unfolded(lines)));
  const write = blocks.some(block => optionsOf(block).length > 1) ? withLetters : withoutLetters;
  return blocks.map(block => {
    const { questions, unmarked } = parseBulkMcq(write(block));
    const source = block.map(line => line.text).join('\n');
    return { source, question: questions[0], isMarked: unmarked === 0 };
  });
}

function readLine(text: string): Line {
  const letter = ANSWER.exec(text)?.[1];
  const marks = latinDigits(text);
  return {
    text,
    option: optionsIn(text).find(({ at }) => at === 0),
    remark: letter ? `answer: ${keyOf(letter)}` : MARKS_LINE.test(marks) ? marks : undefined,
  };
}

/** All that begins with a letter and a sign, each with the text up to the end of the line. */
const optionsIn = (line: string): Option[] =>
  [...line.matchAll(LABEL)].map(
    ({ 0: label, 1: star = '', 2: bracket = '', 3: letter = '', 4: sign = '', index }) => ({
      at: index,
      textAt: index + label.length,
      key: keyOf(letter),
      sign: bracket.trim() + sign.replace('–', '-'), // Word lengthens some dashes
      text: star + line.slice(index + label.length),
    }),
  );

const keyOf = (letter: string) => KEYS[letter] ?? letter.toLowerCase();

/** The letters of "a - b - c" have no text between them, and so are no options. */
const follows = (next?: Option, last?: Option) =>
  next !== undefined &&
  last !== undefined &&
  next.key.charCodeAt(0) === last.key.charCodeAt(0) + 1 &&
  next.sign === last.sign &&
  next.at !== last.textAt;

/** Gives each option a line of its own: "عاصمة مصر؟ أ) طنطا ب) القاهرة" becomes three. */
function unfolded(lines: Line[]) {
  let last: Option | undefined;
  return lines.flatMap((line, i) => {
    // Right above the first option, "أ : ب = 2 : 3، ب : جـ = 4 : 5" is the question.
    const isQuestion = !line.option && lines[i + 1]?.option?.key === 'a';
    if (isQuestion || line.remark || !line.text) return [line];
    const options = optionsIn(line.text);
    const below = lines.slice(i + 1).find(({ option }) => option)?.option;
    const first =
      line.option ??
      options.find(({ key }, at) => key === 'a' && options.some(next => follows(next, options[at])));
    // Without a letter in front, the line may hold the rest of the last option, and then the next one.
    last = first ?? (last && { ...last, textAt: 0 });
    const starts = [0, first?.at ?? 0];
    for (const option of options) {
      if (!follows(option, last) || follows(below, last)) continue;
      starts.push(option.at);
      last = option;
    }
    const texts = starts.map((start, place) => line.text.slice(start, starts[place + 1]).trim());
    return texts.filter(Boolean).map(readLine);
  });
}

const isPlain = ({ text, option, remark }: Line) => text !== '' && !option && !remark;

function blocksOf(lines: Line[]) {
  const blocks: Line[][] = [];
  for (const [i, line] of lines.entries()) {
    if (!line.text) continue;
    const isBelowGap = !lines[i - 1]?.text;
    const last = blocks.at(-1) ?? [];
    const above = last.at(-1);
    if (!isBelowGap && above?.option && isRestOf(above.option, lines.slice(i))) {
      Object.assign(above, readLine(`${above.text} ${line.text}`));
      continue;
    }
    const block = above && goesOn(line, above, isBelowGap) ? last : [];
    if (block !== last) blocks.push(block);
    // "د. زويل" above the first option is a name.
    const isOption = line.option?.key === 'a' || optionsOf(block).length > 0;
    block.push({ ...line, option: isOption ? line.option : undefined, isBelowGap });
  }
  return blocks;
}

/** Lines without a letter continue an option if another one or the answer follows. */
function isRestOf(option: Option, lines: Line[]) {
  const next = lines.findIndex(line => !isPlain(line));
  return next > 0 && Boolean(lines[next]?.remark || follows(lines[next]?.option, option));
}

function goesOn({ option, remark }: Line, above: Line, isBelowGap: boolean) {
  if (remark || isNext(option, above.option)) return true;
  // A letter that is out of order stays with its question, which then doesn't fit.
  const isOutOfOrder = option !== undefined && option.key !== 'a';
  return !isBelowGap && (isPlain(above) || isOutOfOrder);
}

/** Each option may be there in both languages. */
const isNext = (next?: Option, last?: Option) =>
  follows(next, last) || Boolean(next && last && next.key === last.key && isTranslated(next.text, last.text));

/** A number may be the same in both. */
const isTranslated = (one: string, other: string) =>
  isArabic(one) !== isArabic(other) || unstarred(one) === unstarred(other);

const unstarred = (text: string) => text.replace(STARS, '');

/** Puts together what is one question. Whether a block is only the beginning of one is seen from what is below it. */
function joined(blocks: Line[][]) {
  const whole: Line[][] = [];
  for (const block of blocks.toReversed()) {
    const [below = []] = whole;
    const isApart = below[0]?.isBelowGap ?? true;
    const isSame = isApart ? below[0]?.option && block.every(isPlain) : isTranslation(block, below);
    if (isSame) whole[0] = [...block, ...below];
    else if (!isApart && block[0]?.option) {
      // Nothing is asked above "A: Where did you go?", so it belongs to what "a) To school" answers.
      whole[0] = [...block.map(line => ({ ...line, option: undefined })), ...below];
    } else whole.unshift(block);
  }
  return whole;
}

function isTranslation(one: Line[], other: Line[]) {
  const [text, translated] = [textsOf(one).join(), textsOf(other).join()];
  const [options, others] = [optionsOf(one), optionsOf(other)];
  return (
    isArabic(text) !== isArabic(translated) &&
    (!NUMBER.test(translated) || NUMBER.exec(translated)?.[1] === NUMBER.exec(text)?.[1]) &&
    options.length === others.length &&
    options.every((option, i) => isTranslated(option.text, others[i]?.text ?? ''))
  );
}

const textsOf = (block: Line[]) => block.filter(isPlain).map(({ text }) => text);
const optionsOf = (block: Line[]) => block.flatMap(({ option }) => option ?? []);
const remarksOf = (block: Line[]) => block.flatMap(({ remark }) => remark ?? []);

/** As `parseBulkMcq` reads it. Where there are letters, only an answer line marks the right one, and no star. */
function withLetters(block: Line[]) {
  const options = optionsOf(block);
  const areInOrder = options.every((option, i) => option.key === 'a' || isNext(option, options[i - 1]));
  if (!areInOrder || options.length < 2) return '';
  const right = rightOf(options);
  return [
    ...textsOf(block).map(text => TEXT_SIGN + text),
    ...options.map(({ key, text }) => `${key}) ${unstarred(text)}`),
    ...(right ? [`answer: ${right}`] : []),
    ...remarksOf(block),
  ].join('\n');
}

function withoutLetters(block: Line[]) {
  const [asked = '', ...texts] = block.flatMap(({ text, remark }) => (remark ? [] : text));
  if (texts.some(text => text.includes('\t') || NUMBER.test(text))) return '';
  const right = rightOf(texts.map(text => ({ key: text, text })));
  const options = texts.map(text => (text === right ? '*' : '') + unstarred(text));
  return [...[asked, ...options].map(text => TEXT_SIGN + text), ...remarksOf(block)].join('\n');
}

/** The key of the option with a star; none if two have one. */
function rightOf(options: Pick<Option, 'key' | 'text'>[]) {
  const starred = options.filter(({ text }) => unstarred(text) !== text);
  const [right, another] = new Set(starred.map(({ key }) => key));
  return another === undefined ? right : undefined;
}
