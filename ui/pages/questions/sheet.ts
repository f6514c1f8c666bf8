import { latinDigits } from '../../../common/digits.ts';
import { withoutUnseen } from '../../../common/input.ts';
import type { QuestionInput } from '../../../common/questions.ts';

/*
 * How a teacher's sheet is read:
 *
 * 1. Option letters and answers can be Arabic or Latin. A star or a tick before or after an option marks it as right.
 *    Between two options on one line, it belongs to the first, unless it touches the second's letter.
 * 2. Options have successive letters, followed by the same sign. Each begins a line, or stands within one if its letter
 *    doesn't begin the next line. A line without a letter between two options continues the upper one.
 * 3. A question ends at an empty line, after its options, and where the letters start again, unless its translation
 *    follows. Options or an answer that stand alone below an empty line belong to the question above.
 * 4. Lines without letters are options only if the whole sheet has no letters, and never with a tab or a leading number.
 *
 * Anything else is skipped, and the preview shows it.
 */

const ARABIC_SCRIPT_RE = /[\u0600-\u06FF\u0750-\u077F\uFB50-\uFDFF\uFE70-\uFEFF]/;
const isArabic = (text: string) => ARABIC_SCRIPT_RE.test(text);

/** Options are lettered أ ب ج د, or أ ب ت ث. */
const KEYS: Record<string, string> = {
  ...{ أ: 'a', ا: 'a', ب: 'b', ج: 'c', د: 'd', ه: 'e', و: 'f' },
  ...{ ت: 'c', ث: 'd' },
};
/** ج and ه are usually written "جـ" and "هـ". */
const LETTER = `([a-f${Object.keys(KEYS).join('')}])ـ*`;
/** In text copied from a PDF, the bracket of "أ)" can be reversed. */
const SIGN = String.raw`\s*([)./ـ–-]|\((?=\s))\s*`;
const STAR = '[*✓✔✅]+';
const LABEL = new RegExp(String.raw`(?<=^|\s)(^${STAR}\s*|${STAR})?(\(\s*)?${LETTER}${SIGN}`, 'giu');
const STARS = new RegExp(String.raw`^${STAR}\s*|\s*${STAR}$`, 'gu');
const ANSWER = new RegExp(
  String.raw`^(?:\*|(?:correct\s+)?answer|(?:ال)?[إا]جاب[ةه](?:\s+الصحيح[ةه])?)\s*:\s*\(?\s*${LETTER}(?:${SIGN}.*)?$`,
  'iu',
);
const MARKS = /^marks?\s*:\s*(\d+)$/i;
const NUMBER = /^\(?\p{Nd}+\s*[).–-](?!\p{Nd})/u;

interface Option {
  /** The position of its letter in the line. */
  at: number;
  key: string;
  sign: string;
  text: string;
}

interface Line {
  text: string;
  /** Set if the line begins with a letter and a sign. */
  option?: Option;
  remark?: { answer?: string; marks?: number };
  isBelowGap?: boolean;
}

export type SheetBlock = ReturnType<typeof parseBulkMcq>['blocks'][number];

/**
 * Reads multiple-choice questions. A block that isn't read as one has no `question`. If the sheet doesn't say which
 * option is right, the first one is, and `isMarked` is false.
 */
export function parseBulkMcq(sheet: string) {
  const pasted = withoutUnseen(sheet)
    .split('\n')
    .map(line => readLine(line.trim()));
  const lines = unfolded(pasted);
  const isLettered = new Set(optionsOf(lines).map(({ key }) => key)).size > 1;
  const parts = isLettered
    ? withTranslations(blocksOf(lines))
    : blocksOf(pasted.map(line => ({ ...line, option: undefined }))); // "د. زويل" is a name, not an option
  const read = isLettered ? withLetters : withoutLetters;
  const blocks = parts.map(part => ({ source: sourceOf(part), ...read(part) }));
  const questions = blocks.flatMap(({ question }) => question ?? []);
  return {
    blocks,
    questions,
    skipped: blocks.length - questions.length,
    unmarked: blocks.filter(({ isMarked }) => isMarked === false).length,
  };
}

function readLine(text: string): Line {
  const option = optionsIn(text).find(({ at }) => at === 0);
  const letter = ANSWER.exec(text)?.[1];
  if (letter) return { text, option, remark: { answer: keyOf(letter) } };
  const marks = MARKS.exec(latinDigits(text))?.[1];
  return { text, option, remark: marks ? { marks: Number(marks) } : undefined };
}

/** Everything in the line that looks like an option. Each `text` extends to the end of the line. */
const optionsIn = (line: string): Option[] =>
  [...line.matchAll(LABEL)].map(
    ({ 0: label, 1: star = '', 2: bracket = '', 3: letter = '', 4: sign = '', index }) => ({
      at: index,
      key: keyOf(letter),
      sign: bracket.trim() + sign.replace('–', '-'), // Word turns some hyphens into dashes
      text: star + line.slice(index + label.length),
    }),
  );

const keyOf = (letter: string) => KEYS[letter] ?? letter.toLowerCase();

const follows = (next?: Option, last?: Option) =>
  next?.key.charCodeAt(0) === Number(last?.key.charCodeAt(0)) + 1 && next?.sign === last?.sign;

/** Gives each option a line of its own: "عاصمة مصر؟ أ) طنطا ب) القاهرة" becomes three. */
function unfolded(lines: Line[]) {
  let last: Option | undefined;
  return lines.flatMap((line, i) => {
    if (line.remark || !line.text) return [line];
    const options = optionsIn(line.text);
    const below = lines[i + 1]?.option?.key;
    const starts = [0];
    for (const option of options) {
      const isFirst = !line.option && option.key === 'a' && options.some(next => follows(next, option));
      const isWithin = option.key !== below && (isFirst || follows(option, last));
      if (option.at > 0 && !isWithin) continue;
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
    const above = blocks.at(-1)?.at(-1);
    if (above?.option && isBetweenOptions(above.option, lines.slice(i)))
      Object.assign(above, readLine(`${above.text} ${line.text}`));
    else if (above && goesOn(line, above, isBelowGap)) blocks.at(-1)?.push(line);
    else blocks.push([{ ...line, isBelowGap }]);
  }
  return blocks;
}

function isBetweenOptions(above: Option, lines: Line[]) {
  const below = lines.findIndex(line => !isPlain(line));
  return below > 0 && follows(lines[below]?.option, above);
}

function goesOn(line: Line, above: Line, isBelowGap: boolean) {
  if (line.remark || isNext(line, above)) return true;
  if (line.option?.key === 'a') return isPlain(above);
  // An option that is out of order stays with its question, which is then skipped.
  return !isBelowGap && (isPlain(above) || line.option !== undefined);
}

/** The next option, or the same one in the other language: "أ) الأرض" below "a) Earth". */
const isNext = ({ text, option }: Line, above?: Line) =>
  follows(option, above?.option) ||
  Boolean(above && option && option.key === above.option?.key && isArabic(text) !== isArabic(above.text));

/** Joins a question with its translation, which follows without an empty line and without a number. */
function withTranslations(blocks: Line[][]) {
  const questions: Line[][] = [];
  for (const block of blocks) {
    const above = questions.at(-1);
    const isTranslation =
      above &&
      !block[0]?.isBelowGap &&
      !NUMBER.test(sourceOf(block)) &&
      isArabic(sourceOf(block)) !== isArabic(sourceOf(above));
    if (isTranslation) above.push(...block);
    else questions.push(block);
  }
  return questions;
}

const sourceOf = (block: Line[]) => block.map(({ text }) => text).join('\n');
const optionsOf = (block: Line[]) => block.flatMap(({ option }) => option ?? []);
const unstarred = (text: string) => text.replace(STARS, '');

function withLetters(block: Line[]) {
  const lines = block.filter(({ option }) => option);
  const options = optionsOf(block);
  const areInOrder = lines.every((line, i) => line.option?.key === 'a' || isNext(line, lines[i - 1]));
  const areComplete = options.every(({ text }) => unstarred(text));
  // If the options run down two columns, the one after the last stands beside an earlier one. That isn't read.
  const isOneBeside = options
    .flatMap(({ text }) => text.split(/\t|\s{2,}/))
    .some(column => follows(readLine(column).option, options.at(-1)));
  if (areInOrder && areComplete && !isOneBeside) return toQuestion(block, block.filter(isPlain), options);
}

/** The first line asks, and each further one is an option. */
function withoutLetters(block: Line[]) {
  const [asked, ...lines] = block.filter(({ remark }) => !remark);
  if (!asked || lines.some(({ text }) => text.includes('\t') || NUMBER.test(text))) return;
  const options = Array.from('abcdefghij', (key, i) => ({ key, text: lines[i]?.text ?? '' }));
  return toQuestion(
    block,
    [asked],
    options.filter(({ text }) => unstarred(text)),
  );
}

function toQuestion(block: Line[], asked: Line[], written: Pick<Option, 'key' | 'text'>[]) {
  const options = Array.from(
    Map.groupBy(written, ({ key }) => key),
    ([key, same]) => {
      const texts = same.map(({ text }) => unstarred(text));
      const textAr = texts.findLast(isArabic) ?? null;
      // Options count by their `text`, so one that is only in Arabic has it there too.
      return { key, text: texts.findLast(text => !isArabic(text)) ?? textAr ?? '', textAr };
    },
  );
  const remarks = block.flatMap(({ remark }) => remark ?? []);
  const answer = remarks.findLast(remark => remark.answer)?.answer ?? rightOf(written);
  const [first] = options;
  if (!first || options.length < 2 || (answer && !options.some(({ key }) => key === answer))) return;
  const texts = asked.map(({ text }) => text);
  const question = {
    questionType: 'mcq',
    questionText: texts.filter(text => !isArabic(text)).join('\n') || null,
    questionTextAr: texts.filter(isArabic).join('\n') || null,
    options,
    correctAnswer: answer ?? first.key,
    marks: remarks.findLast(remark => remark.marks)?.marks ?? 1,
    tags: [],
  } satisfies QuestionInput;
  return { question, isMarked: answer !== undefined };
}

/** Undefined if no option has a star, or more than one. */
function rightOf(options: Pick<Option, 'key' | 'text'>[]) {
  const starred = options.filter(({ text }) => unstarred(text) !== text);
  const [right, another] = new Set(starred.map(({ key }) => key));
  return another === undefined ? right : undefined;
}
