import { withoutUnseen } from '../../../common/input.ts';
import type { QuestionInput } from '../../../common/questions.ts';
import { withBrackets } from './bare-letters.ts';
import { WORD, withFormulasInOrder } from './formula-order.ts';
import headings from './headings.json' with { type: 'json' };
import { withReadingTexts } from './reading-texts.ts';
import {
  EXPLANATION,
  hasAnswer,
  isAnswer,
  isArabic,
  isNextLetter,
  isNumbered,
  isOption,
  isPlain,
  isReading,
  isStarred,
  isStarredList,
  type Line,
  NUMBER,
  ONE_STAR,
  type Option,
  optionsIn,
  optionsOf,
  readParagraphs,
  textsOf,
  unstarred,
} from './sheet-lines.ts';

/*
 * How a teacher's sheet is read:
 *
 * 1. Option letters and answers can be Arabic or Latin. A star or a tick before or after an option marks it as right.
 *    Between two options on one line, it belongs to the first, unless it touches the second's letter.
 * 2. A line that begins with a letter and a sign is an option, in any order. Within a line, options have successive
 *    letters, followed by the same sign. A line without a letter between two options continues the upper one.
 * 3. What stands between two empty lines is one question, with its answer and its marks, but not the text below its
 *    options. Another question begins with a numbered line below them, or where the letters begin anew, unless that is
 *    the translation. Across an empty line, options without a question belong to the text above, and an answer belongs
 *    to the question above if that has none, except in a sheet that begins with an answer and ends with an option. The
 *    text below "Read …:" belongs to the first question below it.
 * 4. What "Explanation:" says about the options is no question, and "Options:" isn't part of one.
 * 5. Lines without letters are options if the whole sheet has no letters, or if one of them has a star. They never have
 *    a tab or a leading number.
 * 6. Letters without a sign count if most lists of the sheet have such ones.
 *
 * Anything else is skipped, and the preview shows it: a missing question is noticed, a wrong answer isn't.
 */

const TRANSLATING = new RegExp(headings.translation.join('|'), 'i');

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
  const paragraphs = readParagraphs(withBrackets(withoutUnseen(sheet)));
  const keys = optionsOf(paragraphs.flat()).map(({ key }) => key);
  const isLettered = new Set(keys).size > 1; // "د. زويل" is a name, not an option
  const optionsAndAnswers = paragraphs.flat().filter(line => isOption(line) || isAnswer(line));
  /** If a question lacks its answer, it must not get the next one's. */
  const areAnswersAbove = !optionsAndAnswers[0]?.option && optionsAndAnswers.at(-1)?.option !== undefined;
  const found: Block[] = [];
  for (const lines of isLettered ? withReadingTexts(paragraphs) : paragraphs) {
    if (isLettered && !isStarredList(lines)) addLettered(found, lines, areAnswersAbove);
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

function addLettered(blocks: Block[], paragraph: Line[], areAnswersAbove: boolean) {
  const above = questionAbove(blocks);
  const isUnanswered = !areAnswersAbove && above && !writtenAnswer(above);
  // Copied from a web page, an answer can stand below an empty line, and the next question right below it.
  const next = paragraph.findIndex(({ remark }) => !remark);
  const isOfAbove =
    isUnanswered && next > 0 && !paragraph[next]?.option && hasAnswer(paragraph.slice(0, next));
  const start = isOfAbove ? next : 0;
  addText(blocks, paragraph.slice(0, start));
  for (const [i, part] of cutIntoQuestions(paragraph.slice(start), areAnswersAbove).entries()) {
    const end = part.findLastIndex(isOption) + 1;
    if (end === 0) return addText(blocks, part);
    const question = readQuestion(part.filter((line, at) => at < end || line.remark));
    const last = blocks.at(-1);
    if (last && (i > 0 ? isTranslation(question, last) : goesOn(question, last))) {
      last.lines.push(...question.lines);
      last.asked.push(...question.asked);
      last.options.push(...question.options);
    } else blocks.push(question);
    // Text below the options often gives the answer away.
    addText(blocks, part.slice(end).filter(isPlain));
  }
}

/** A numbered text without options is another question, which isn't read. */
const questionAbove = (blocks: Block[]) =>
  blocks.findLast(({ lines, options }) => options.length > 0 || lines.some(isNumbered));

/**
 * Adds lines without options. Their answer belongs to the question above, unless that has another one or three lines of
 * text may be a question and its options. Marks do if there is no text.
 */
function addText(blocks: Block[], lines: Line[]) {
  const asked = textsOf(lines.filter(isPlain));
  const question = lines.some(isNumbered) || asked.length > 2 ? undefined : questionAbove(blocks);
  // Without text, a written answer counts more than a star, which can be part of an option: "c) *x".
  const known = question && (asked.length > 0 ? answerOf(question) : writtenAnswer(question));
  const isOfQuestion = ({ remark }: Line) =>
    question && remark && (remark.answer ? !known || remark.answer === known : asked.length === 0);
  question?.lines.push(...lines.filter(isOfQuestion));
  const others = lines.filter(line => !isOfQuestion(line));
  if (others.length > 0) blocks.push({ lines: others, asked, options: [] });
}

/**
 * Below the options, unless they go on, the next question begins with the first numbered line. If none has a number, it
 * begins with the lines directly above its a).
 */
function cutIntoQuestions(lines: Line[], areAnswersAbove: boolean) {
  const starts = [0];
  let end = 0; // of the options so far
  for (const [i, line] of lines.entries()) {
    const isBelowOptions = end > (starts.at(-1) ?? 0);
    const goOn = (lines.slice(i).find(isOption)?.option?.key ?? 'a') !== 'a';
    if (isBelowOptions && !goOn && (isNumbered(line) || (line.option && i > end))) {
      const directly = end + lines.slice(end, i).findLastIndex(({ remark }) => remark) + 1;
      starts.push(areAnswersAbove ? end : line.option ? directly : i);
    }
    if (line.option) end = i + 1;
  }
  return starts.map((start, i) => lines.slice(start, starts[i + 1]));
}

function readQuestion(lines: Line[]): Block {
  const asked: string[] = [];
  const options: Option[] = [];
  for (const [i, line] of lines.entries()) {
    const last = options.at(-1);
    if (line.option) options.push(line.option);
    else if (isPlain(line) && last) {
      // Unless the next letter follows, the line is an option that has lost its own, and the question isn't read.
      const isContinued = isNextLetter(lines.slice(i).find(isOption)?.option, last);
      options.splice(-1, 1, { ...last, text: isContinued ? `${last.text} ${line.text}` : '' });
    } else if (isPlain(line)) asked.push(line.text);
  }
  return { lines, asked, options };
}

/** Whether an option is there with another text in the same language. */
const hasOtherText = ({ key, isArabic, text }: Option, options: Option[]) =>
  options
    .filter(other => other.key === key && other.isArabic === isArabic)
    .some(other => unstarred(other.text) !== unstarred(text));

/** Whether options without a question belong to the text above, or to the options there. */
function goesOn({ asked, options }: Block, above: Block) {
  if (asked.length > 0 || above.options.length === 0) return asked.length === 0;
  const isSameSign = options[0]?.sign === above.options.at(-1)?.sign;
  return isSameSign && !options.some(option => hasOtherText(option, above.options));
}

/** The same letters below a question in the other language, without a number. */
function isTranslation({ lines, asked, options }: Block, above: Block) {
  const [keys, keysAbove] = [options, above.options].map(some => some.map(({ key }) => key).join());
  return (
    keys === keysAbove &&
    !lines.some(isNumbered) &&
    isArabic(asked.join()) !== isArabic(above.asked.join()) &&
    !options.some(option => hasOtherText(option, above.options))
  );
}

/** Without letters and empty lines, only their answers part the questions. */
function cutBelowAnswers(lines: Line[]) {
  const parts: Line[][] = [[]];
  for (const line of lines) {
    if (!line.remark && hasAnswer(parts.at(-1)?.slice(3) ?? [])) parts.push([]);
    parts.at(-1)?.push(line);
  }
  return parts;
}

/** The first line asks, and each further one is an option. */
function addUnlettered(blocks: Block[], part: Line[]) {
  const lines = part.map(({ text, remark }) => ({ text, remark }));
  const [asked, ...below] = textsOf(lines.filter(isPlain));
  const areOptions = below.length > 1 && !below.some(text => text.includes('\t') || NUMBER.test(text));
  if (!asked || EXPLANATION.test(asked) || !areOptions) return addText(blocks, lines);
  const options = Array.from('abcdefghij', (key, i) => {
    const text = below[i] ?? '';
    return { at: 0, key, sign: '', text, isArabic: isArabic(text) };
  }).filter(({ text }) => unstarred(text));
  const starred = options.findLast(({ text }) => ONE_STAR.test(text))?.key;
  blocks.push({ lines, asked: [asked], options, starred });
}

const writtenAnswer = ({ starred, lines }: Block) => starred ?? lines.findLast(isAnswer)?.remark?.answer;
const answerOf = (block: Block) => writtenAnswer(block) ?? rightOf(block.options);

function toQuestion(block: Block) {
  const { lines, asked, options: written } = block;
  if (!written.every(({ text }) => unstarred(text)) || hasLostOption(written)) return;
  const options = Array.from(
    Map.groupBy(written, ({ key }) => key),
    ([key, same]) => {
      const texts = same.map(({ text }) => withFormulasInOrder(unstarred(text)));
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
    ...inLanguages(asked),
    options,
    correctAnswer: answer ?? first.key,
    marks: lines.findLast(({ remark }) => remark?.marks)?.remark?.marks ?? 1,
    tags: [],
  } satisfies QuestionInput;
  return { question, isMarked: answer !== undefined };
}

const SHORT_WORD = /\b(?:if|is|of|or|and|the|for|let|put|add)\b/i;

/** "Zn + 2HCl → ZnCl2 + H2" is in no language, but "Put < or >" is. */
function isFormula(text: string) {
  const written = text.replace(/\\\w+/g, ''); // without "\frac"
  return /\p{Sm}/u.test(written) && !isArabic(written) && !WORD.test(written) && !SHORT_WORD.test(written);
}

/** Among Arabic lines, it would be read from right to left. */
const inOrder = (text: string) => (isFormula(text) && /[a-z]/i.test(text) ? `\u200E${text}\u200E` : text);

/**
 * A sentence to be translated stays with what is asked about it, and what stands above a question, such as the text that
 * it is about, with the question: of two languages, a student reads one. A formula belongs to both.
 */
function inLanguages(lines: string[]) {
  const asked = lines.filter(text => !isFormula(text));
  const isOneText = asked.some(text => TRANSLATING.test(text));
  const numbered = asked.findIndex(text => NUMBER.test(text) && !isReading(text));
  const question = numbered === -1 && asked.some(isReading) ? asked.length - 1 : numbered;
  const isInArabic = (i: number) => isArabic(asked[isOneText ? 0 : Math.max(i, question)] ?? '');
  const arabic = asked.filter((_, i) => isInArabic(i));
  const others = asked.filter((_, i) => !isInArabic(i));
  /** A formula belongs to the text above it. */
  const ownerOf = (i: number) => lines.slice(0, i + 1).findLast(text => !isFormula(text)) ?? '';
  /** Of two texts, each keeps its own formulas, and takes a missing one from the first place where it stands. */
  function withFormulas(own: string[]) {
    if (own.length === asked.length) return lines;
    const isOwn = (i: number) => own.includes(ownerOf(i));
    const kept = lines.filter((_, i) => isOwn(i));
    const isFirst = (text: string, i: number) => ownerOf(i) === ownerOf(lines.indexOf(text));
    return lines.filter((text, i) => (kept.includes(text) ? isOwn(i) : isFormula(text) && isFirst(text, i)));
  }
  const textOf = (texts: string[]) => withFormulasInOrder(texts.join('\n')) || null;
  return {
    questionText: arabic.length > 0 && others.length === 0 ? null : textOf(withFormulas(others)),
    questionTextAr: arabic.length > 0 ? textOf(withFormulas(arabic).map(inOrder)) : null,
  };
}

/** Whether two options have the same letter, or one stands within another: in two columns that are read downwards. */
const hasLostOption = (options: Option[]) =>
  options.some(option => {
    const isLost = ({ at, key, sign }: Option) =>
      /(\t|\s{2})$/.test(option.text.slice(0, at)) ||
      (sign.endsWith(')') && !options.some(other => other.key === key));
    return hasOtherText(option, options) || optionsIn(option.text).some(isLost);
  });

/** Undefined if no option has a star, or more than one. */
function rightOf(options: Option[]) {
  const [right, another] = new Set(options.filter(({ text }) => isStarred(text)).map(({ key }) => key));
  return another === undefined ? right : undefined;
}
