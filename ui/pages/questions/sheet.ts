import { latinDigits } from '../../../common/digits.ts';
import { withoutUnseen } from '../../../common/input.ts';
import type { QuestionInput } from '../../../common/questions.ts';

/*
 * How a teacher's sheet is read:
 *
 * 1. Option letters and answers can be Arabic or Latin. A star or a tick before or after an option marks it as right.
 *    Between two options on one line, it belongs to the first, unless it touches the second's letter.
 * 2. A line that begins with a letter and a sign is an option, in any order. Within a line, options have successive
 *    letters, followed by the same sign. A line without a letter between two options continues the upper one.
 * 3. What stands between two empty lines is one question, with its answer and its marks, but not the text below its
 *    options. Where letters begin anew, another question follows, unless it is the translation. Options or an answer
 *    that stand alone below an empty line belong to the question above.
 * 4. Lines without letters are options if the whole sheet has no letters, or if one of them has a star. They never have
 *    a tab or a leading number.
 *
 * Anything else is skipped, and the preview shows it: a missing question is noticed, a wrong answer isn't.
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
/** In text copied from a PDF, the bracket of "أ)" can be reversed: "أ( كتب", but not "أ ( ب ) كتب". */
const SIGN = String.raw`\s*([)./ـ–-]|\((?=\s)(?!\s*\S{1,2}\s*\)))\s*`;
const STAR = '[*✓✔✅]+';
/** In text from chat assistants, a dash or a dot stands before the letter. */
const BULLET = String.raw`(?:^[-•]\s+)?`;
const LABEL = new RegExp(String.raw`(?<=^|\s)${BULLET}(^${STAR}\s*|${STAR})?(\(\s*)?${LETTER}${SIGN}`, 'giu');
/** With the groups of `LABEL`. */
const COLON_LABEL = new RegExp(String.raw`^(${STAR}\s*)?()${LETTER}(:)\s*`, 'giu');
const STARS = new RegExp(String.raw`^${STAR}\s*|\s*${STAR}$`, 'gu');
/** Chat assistants write "**Answer:** b" and "✅ الإجابة الصحيحة: ب", and books "(الإجابة: ب)". */
const ANSWER = new RegExp(
  [
    String.raw`^(?:\*|[*✓✔✅([•\s-]*(?:(?:correct\s+)?answer|(?:ال)?[إا]جاب[ةه](?:\s+الصحيح[ةه])?))`,
    String.raw`[*\s]*:[*(\s]*${LETTER}[*\s]*(?:${SIGN}.*|\])?$`,
  ].join(''),
  'iu',
);
/** But not "**Unit 3**" or "*Unit 3*", which is bold text from chat assistants and WhatsApp. */
const ONE_STAR = /^\*(?!\*).*[^*]$|^[^*](.*[^*])?\*$|^[✓✔✅]|[✓✔✅]$/u;
const MARKS = /^marks?\s*:\s*(\d+)$/i;
const NUMBER = /^\(?\p{Nd}+\s*[).–-](?!\p{Nd})/u;

interface Option {
  /** The position of its letter in the line. */
  at: number;
  key: string;
  sign: string;
  text: string;
  /** Whether its letter or its text is. */
  isArabic: boolean;
}

interface Line {
  text: string;
  /** Set if the line begins with a letter and a sign. */
  option?: Option;
  remark?: { answer?: string; marks?: number };
}

/** A question. Without options, it is text that may belong to the options below. */
interface Block {
  lines: Line[];
  asked: string[];
  options: Option[];
  /** Of options without letters, the key of the one with a star. It comes before an answer line. */
  starred?: string;
}

export type SheetBlock = ReturnType<typeof parseBulkMcq>['blocks'][number];

/**
 * Reads multiple-choice questions. A block that isn't read as one has no `question`. If the sheet doesn't say which
 * option is right, the first one is, and `isMarked` is false.
 */
export function parseBulkMcq(sheet: string) {
  const paragraphs = withoutUnseen(sheet)
    .split(/\n\s*\n/)
    .map(readParagraph);
  const keys = optionsOf(paragraphs.flat()).map(({ key }) => key);
  const isLettered = new Set(keys).size > 1; // "د. زويل" is a name, not an option
  const found: Block[] = [];
  for (const lines of paragraphs) {
    if (isLettered && !isStarredList(lines)) addLettered(found, lines);
    else for (const part of cutBelowAnswers(lines)) addUnlettered(found, part);
  }
  const blocks = found.map(block => ({ source: textsOf(block.lines).join('\n'), ...toQuestion(block) }));
  const questions = blocks.flatMap(({ question }) => question ?? []);
  return {
    blocks,
    questions,
    skipped: blocks.length - questions.length,
    unmarked: blocks.filter(({ isMarked }) => isMarked === false).length,
  };
}

function readParagraph(text: string) {
  const texts = text.split('\n').flatMap(line => line.trim() || []);
  const lines = unfolded(texts.map(line => readLine(line)));
  // "A: How are you?" begins a dialogue, except where an answer names a letter that nothing else has.
  if (hasAnswer(lines) && !lines.some(isOption)) return texts.map(line => readLine(line, COLON_LABEL));
  const [first, second] = lines.map(({ option }) => option);
  // "E. coli is a" above "a) virus" is what is asked.
  const isAsked = first && second?.key === 'a' && (first.key !== 'a' || first.sign !== second.sign);
  return isAsked ? lines.with(0, { text: texts[0] ?? '' }) : lines;
}

function readLine(text: string, label = LABEL): Line {
  const letter = ANSWER.exec(text)?.[1];
  if (letter) return { text, remark: { answer: keyOf(letter) } };
  const marks = MARKS.exec(latinDigits(text))?.[1];
  if (marks) return { text, remark: { marks: Math.max(1, Number(marks)) } };
  return { text, option: optionsIn(text, label).find(({ at }) => at === 0) };
}

/** Everything in the line that looks like an option. Each `text` extends to the end of the line. */
const optionsIn = (line: string, label = LABEL): Option[] =>
  Array.from(
    line.matchAll(label),
    ({ 0: whole, 1: star = '', 2: bracket = '', 3: letter = '', 4: sign = '', index }) => ({
      at: index,
      key: keyOf(letter),
      sign: bracket.trim() + sign.replace('–', '-'), // Word turns some hyphens into dashes
      text: star + line.slice(index + whole.length),
      isArabic: isArabic(line.slice(index)),
    }),
  ).filter(({ at, text }) => at === 0 || unstarred(text)); // "(1441 هـ)" is a year

const keyOf = (letter: string) => KEYS[letter] ?? letter.toLowerCase();

const isNextLetter = (next?: Option, last?: Option) =>
  next?.key.charCodeAt(0) === Number(last?.key.charCodeAt(0)) + 1;
const follows = (next?: Option, last?: Option) => isNextLetter(next, last) && next?.sign === last?.sign;

/** Gives each option a line of its own: "عاصمة مصر؟ أ) طنطا ب) القاهرة" becomes three. */
function unfolded(lines: Line[]) {
  let last: Option | undefined;
  return lines.flatMap((line, i) => {
    if (line.remark) return [line];
    const options = optionsIn(line.text);
    const below = lines[i + 1]?.option;
    const starts = [0];
    for (const option of options) {
      const isFirst =
        !line.option && option.key === 'a' && [...options, below].some(next => follows(next, option));
      const isWithin = option.key !== below?.key && (isFirst || follows(option, last));
      if (option.at > 0 && !isWithin) continue;
      starts.push(option.at);
      last = option;
    }
    const texts = starts.map((start, place) => line.text.slice(start, starts[place + 1]).trim());
    return texts.filter(Boolean).map(text => readLine(text));
  });
}

const textsOf = (lines: Line[]) => lines.map(({ text }) => text);
const isOption = ({ option }: Line) => option !== undefined;
const isPlain = ({ option, remark }: Line) => !option && !remark;
const optionsOf = (lines: Line[]) => lines.flatMap(({ option }) => option ?? []);
const isAnswer = ({ remark }: Line) => remark?.answer !== undefined;
const hasAnswer = (lines: Line[]) => lines.some(isAnswer);

const unstarred = (text: string) => text.replace(STARS, '');
const isStarred = (text: string) => unstarred(text) !== text;

function addLettered(blocks: Block[], lines: Line[]) {
  const [first, last] = [lines.findIndex(isOption), lines.findLastIndex(isOption)];
  const answerAt = lines.slice(0, first).findLastIndex(isAnswer);
  const areAnswersAbove = answerAt >= 0 && !hasAnswer(lines.slice(last));
  const asked = lines[answerAt + 1];
  if (answerAt >= 0 && !areAnswersAbove && asked && isPlain(asked)) {
    // The empty line has come between an answer and its question.
    addText(blocks, lines.slice(0, answerAt + 1));
    return addLettered(blocks, lines.slice(answerAt + 1));
  }
  const parts = cutWhereLettersBeginAnew(lines, areAnswersAbove);
  for (const [i, part] of parts.entries()) {
    const end = part.findLastIndex(isOption) + 1;
    if (end === 0) return addText(blocks, part);
    const question = readQuestion(part.filter((line, at) => at < end || line.remark));
    const above = blocks.at(-1);
    if (above && (i > 0 ? isTranslation(question, above) : goesOn(question, above))) {
      above.lines.push(...question.lines);
      above.asked.push(...question.asked);
      above.options.push(...question.options);
    } else blocks.push(question);
    // Text below the options often gives the answer away.
    addText(blocks, part.slice(end).filter(isPlain));
  }
}

/** Adds lines without options. Their answer belongs to the question above, unless that has another one. */
function addText(blocks: Block[], lines: Line[]) {
  const question = blocks.findLast(({ options }) => options.length > 0);
  const known = question && answerOf(question);
  const isOfQuestion = ({ remark }: Line) =>
    question && remark && (!known || !remark.answer || remark.answer === known);
  question?.lines.push(...lines.filter(isOfQuestion));
  const text = lines.filter(line => !isOfQuestion(line));
  if (text.length > 0) blocks.push({ lines: text, asked: textsOf(text.filter(isPlain)), options: [] });
}

/**
 * The next question begins with the first numbered line above its options, or else with the lines directly above them. A
 * single "A) Vocabulary" above a numbered line is a title.
 */
function cutWhereLettersBeginAnew(lines: Line[], areAnswersAbove: boolean) {
  const starts = [0];
  let end = 0; // of the options so far
  for (const [i, line] of lines.entries()) {
    if (!line.option) continue;
    const start = starts.at(-1) ?? 0;
    const between = lines.slice(end, i);
    if (line.option.key === 'a' && end > start && between.length > 0) {
      const keys = optionsOf(lines.slice(start, end)).map(({ key }) => key);
      // Options that begin a paragraph without an a) are the rest of the question above.
      const isRest = !keys.includes('a') && lines[start]?.option && between.some(isPlain);
      const isAnew = isRest || (keys.includes('a') && keys.length > 1);
      const numbered = between.findIndex(line => isPlain(line) && NUMBER.test(line.text));
      if (isAnew && areAnswersAbove) starts.push(end);
      else if (numbered >= 0) starts.push(end + numbered);
      else if (isAnew) starts.push(end + between.findLastIndex(({ remark }) => remark) + 1);
    }
    end = i + 1;
  }
  return starts.map((start, i) => lines.slice(start, starts[i + 1]));
}

function readQuestion(lines: Line[]): Block {
  const asked: string[] = [];
  const options: Option[] = [];
  for (const [i, line] of lines.entries()) {
    const last = options.at(-1);
    if (line.option) options.push(line.option);
    else if (isPlain(line) && last) options.splice(-1, 1, continued(last, line.text, lines.slice(i)));
    else if (isPlain(line)) asked.push(line.text);
  }
  return { lines, asked, options };
}

/** An option over two lines, if the next letter follows. If not, an option has lost its letter, and nothing is read. */
function continued(option: Option, text: string, below: Line[]) {
  const next = below.find(isOption)?.option;
  const isWhole = isNextLetter(next, option) || next?.key === option.key;
  const star = isStarred(option.text) ? ' *' : '';
  return { ...option, text: isWhole ? `${unstarred(option.text)} ${text}${star}` : '' };
}

const isSame = (one: Option, other: Option) => one.key === other.key && one.isArabic === other.isArabic;

/** Whether options without a question belong to the text above, or to the options there. */
function goesOn({ asked, options }: Block, above: Block) {
  if (asked.length > 0 || above.options.length === 0) return asked.length === 0;
  const areNew = !options.some(option => above.options.some(other => isSame(option, other)));
  return areNew && options[0]?.sign === above.options.at(-1)?.sign;
}

/** The same letters below a question in the other language, without a number. */
function isTranslation(question: Block, above: Block) {
  const keysOf = ({ options }: Block) => options.map(({ key }) => key).join();
  const [text, textAbove] = [question.asked.join(), above.asked.join()];
  const answers = new Set([question, above].flatMap(block => answerOf(block) ?? []));
  return (
    !NUMBER.test(text) &&
    isArabic(text) !== isArabic(textAbove) &&
    keysOf(question) === keysOf(above) &&
    answers.size < 2
  );
}

/** In a sheet with letters, lines without them are options only if one has a star. */
function isStarredList(lines: Line[]) {
  const [, ...below] = textsOf(lines.filter(isPlain));
  return !lines.some(isOption) && below.some(text => ONE_STAR.test(text)) && !areBullets(below);
}

const areBullets = (texts: string[]) => texts.every(text => text.startsWith('*'));

/** Without letters and empty lines, only their answers part the questions. */
function cutBelowAnswers(lines: Line[]) {
  const parts: Line[][] = [[]];
  for (const [i, line] of lines.entries()) {
    const isNext = !line.remark && hasAnswer(parts.at(-1)?.slice(3) ?? []) && hasAnswer(lines.slice(i));
    if (isNext) parts.push([]);
    parts.at(-1)?.push(line);
  }
  return parts;
}

/** The first line asks, and each further one is an option. */
function addUnlettered(blocks: Block[], part: Line[]) {
  const lines = part.map(({ text, remark }) => ({ text, remark }));
  const [asked, ...below] = textsOf(lines.filter(isPlain));
  const areOptions = below.length > 1 && !below.some(text => text.includes('\t') || NUMBER.test(text));
  if (!asked || !areOptions) return addText(blocks, lines);
  const options = Array.from('abcdefghij', (key, i) => {
    const text = below[i] ?? '';
    return { at: 0, key, sign: '', text, isArabic: isArabic(text) };
  }).filter(({ text }) => unstarred(text));
  const starred = areBullets(below) ? undefined : options.findLast(({ text }) => isStarred(text))?.key;
  blocks.push({ lines, asked: [asked], options, starred });
}

const answerOf = ({ starred, lines, options }: Block) =>
  starred ?? lines.findLast(({ remark }) => remark?.answer)?.remark?.answer ?? rightOf(options);

function toQuestion(block: Block) {
  const { lines, asked, options: written } = block;
  if (!written.every(({ text }) => unstarred(text)) || hasLostOption(written)) return;
  const options = Array.from(
    Map.groupBy(written, ({ key }) => key),
    ([key, same]) => {
      const texts = same.map(({ text }) => unstarred(text));
      const textAr = texts.findLast(isArabic) ?? null;
      // Options count by their `text`, so one that is only in Arabic has it there too.
      return { key, text: texts.findLast(text => !isArabic(text)) ?? textAr ?? '', textAr };
    },
  );
  const answer = answerOf(block);
  const [first] = options;
  if (!first || options.length < 2 || (answer && !options.some(({ key }) => key === answer))) return;
  const question = {
    questionType: 'mcq',
    questionText: asked.filter(text => !isArabic(text)).join('\n') || null,
    questionTextAr: asked.filter(isArabic).join('\n') || null,
    options,
    correctAnswer: answer ?? first.key,
    marks: lines.findLast(({ remark }) => remark?.marks)?.remark?.marks ?? 1,
    tags: [],
  } satisfies QuestionInput;
  return { question, isMarked: answer !== undefined };
}

/** Whether two options have the same letter, or one stands within another: in two columns that are read downwards. */
const hasLostOption = (options: Option[]) =>
  options.some((option, i) => {
    const others = options.toSpliced(i, 1);
    const isTwice = others.some(
      other => isSame(other, option) && unstarred(other.text) !== unstarred(option.text),
    );
    const isLost = ({ at, key, sign }: Option) =>
      /(\t|\s{2})$/.test(option.text.slice(0, at)) ||
      (sign.endsWith(')') && !options.some(other => other.key === key));
    return isTwice || optionsIn(option.text).some(isLost);
  });

/** Undefined if no option has a star, or more than one. */
function rightOf(options: Option[]) {
  const [right, another] = new Set(options.filter(({ text }) => isStarred(text)).map(({ key }) => key));
  return another === undefined ? right : undefined;
}
