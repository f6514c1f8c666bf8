import { latinDigits } from '../../../common/digits.ts';
import { withoutUnseen } from '../../../common/input.ts';
import { fold } from '../../../common/search.ts';
import { BARE_KEYS, blocksOf, isArabic, LETTERED, linesOf, TEXT_SIGN } from './bulk-mcq.ts';
import {
  headOf,
  LETTER,
  type Line,
  numberOf,
  type Option,
  readLetters,
  STAR,
  withOptionsBelow,
} from './sheet-letters.ts';
import { answerIn, isOfMarks, isRemark, keyMeant, marksIn, namesLetter } from './sheet-remarks.ts';

/*
 * What is taken for granted about a teacher's sheet, in the order in which it is read:
 *
 * 1. Unseen marks of direction mean nothing. Arabic letters and digits stand for Latin ones, a tick for a star.
 * 2. Answers listed at its end have the numbers of its questions. Where these have none, they are as many, in their order.
 * 3. An empty line parts two questions, and so do numbers that count on. A table has a question in each row.
 * 4. Options have letters where two in a row occur, and each keeps its own, also after a gap or as the second of its
 *    kind. They share a line where their letters look alike.
 * 5. Letters that begin anew belong to another question, unless it is the same one in the other language.
 * 6. A question comes first, then its options. A line without a letter belongs to the option above it, and below the
 *    last one to the question.
 * 7. One option is right: the one that an answer names, by its letter or its words, or else the only one with a star.
 *
 * What is written otherwise may be read wrongly: the dialog shows the questions before they are stored.
 */

interface Question {
  lines: Line[];
  texts: string[];
  options: Option[];
  answer?: string;
  marks?: string;
}

const LISTED = String.raw`(\p{Nd}+)[\s).:–-]*${LETTER}`;
/** "الإجابات: 1- أ 2- ب" below the last question. */
const ANSWER_LIST = new RegExp(
  String.raw`\n\s*(?:answers?(?:\s+key)?|(?:نموذج\s+)?(?:ال)?[إا]جاب(?:ات|[ةه]))[\s:]*(?:${LISTED}(?:\)[^\n\p{Nd}]*\n*|[\s,،]*)){2,}$`,
  'iu',
);

/** Copied from a PDF, an option may stand on the line below its letter. */
const LONE_LETTER = new RegExp(String.raw`^(\s*(?:${STAR}\s*)?${LETTER}\s*[)./–-])[^\S\n]*\n(?=.)`, 'gimu');

/** A teacher's sheet as `parseBulkMcq` reads it: with Latin letters, each on a line of its own, and an answer line. */
export function plainSheet(sheet: string) {
  const text = withoutUnseen(sheet).trimEnd().replace(LONE_LETTER, '$1 ');
  const [list = ''] = ANSWER_LIST.exec(text) ?? [];
  const blocks = blocksOf(text.slice(0, text.length - list.length));
  const questions = blocks.flatMap(block => questionsIn(linesOf(block).flatMap(withOptionsBelow)));
  return withListed(questions, list).map(written).join('\n\n');
}

/** The list's numbers are those of the questions. Where these have none, it names them all in their order. */
function withListed(questions: Question[], list: string) {
  const listed = [...list.matchAll(new RegExp(LISTED, 'giu'))];
  const letters = new Map(listed.map(([, number = '', letter]) => [Number(latinDigits(number)), letter]));
  const asked = questions.filter(({ options }) => options.length > 1);
  const own = questions.map(({ texts }) => numberOf(texts.find(numberOf)));
  const areNumbered = own.some(number => letters.has(number));
  const numbers = areNumbered ? own : questions.map(question => asked.indexOf(question) + 1);
  if (listed.length !== (areNumbered ? letters.size : asked.length)) return questions;
  return questions.map((question, i) => {
    const number = numbers[i] ?? 0;
    const isOne = number > 0 && numbers.indexOf(number) === numbers.lastIndexOf(number);
    const letter = isOne && !question.answer && letters.get(number);
    return letter ? { ...question, answer: keyMeant(letter, question.options) } : question;
  });
}

function questionsIn(lines: string[]) {
  const rows = lines.map(cellsOf);
  if (rows.every(([first, ...cells]) => cells.length > 1 && !headOf(first)))
    return rows.map(cells => readBare(cells.map(text => ({ text, options: [] }))));
  return partsOf(lines, startsByNumber(lines)).flatMap(part => {
    const read = readLetters(part);
    return joined(partsOf(read, startsByLetter(read)).map(readQuestion));
  });
}

const partsOf = <Part>(lines: Part[], starts: number[]) =>
  starts.map((start, i) => lines.slice(start, starts[i + 1])).filter(part => part.length > 0);

const ONE_LETTER = new RegExp(`^${LETTER}$`, 'iu');

/** A row's question without its number, its options, and perhaps the right letter behind. */
function cellsOf(line: string) {
  const cells = line.replace(/^\p{Nd}+[).–-]?\t+/u, '').split(/\s*\t\s*/);
  const last = cells.pop() ?? '';
  const isAnswer = ONE_LETTER.test(last) && !cells.some(cell => ONE_LETTER.test(cell));
  return [...cells, isAnswer ? `*: ${last}` : last];
}

/** Numbers that leave no room for options between them are those of the options. */
function startsByNumber(lines: string[]) {
  const found = lines.flatMap((line, at) => {
    const number = numberOf(line);
    return number ? { at, number } : [];
  });
  const countOn = found.every(({ at, number }, i) => {
    const last = found[i - 1];
    return !last || (number === last.number + 1 && (at > last.at + 2 || headOf(lines[at - 1])));
  });
  return found.length > 1 && countOn ? [0, ...found.map(({ at }) => at)] : [0];
}

/** With the text above them. The letters of both languages may also take turns. */
function startsByLetter(lines: Line[]) {
  const starts = [0];
  let above: Option[] = [];
  let textAt = 0;
  for (const [i, { text, options }] of lines.entries()) {
    const [first] = options;
    const isOtherList = above.some(other => isSameLetter(other, first) && other.shape !== first?.shape);
    if (first?.label === 'a' && above.length > 0 && (textAt < i || isOtherList)) {
      starts.push(textAt);
      above = [];
    }
    above.push(...options);
    if (options.length > 0 || isRemark(text)) textAt = i + 1;
  }
  // "(ب) علل" below the last option begins a section.
  const sectionAt = lines.findIndex(({ text }, i) => i >= textAt && headOf(text));
  return above.length > 0 && sectionAt > 0 ? [...starts, sectionAt] : starts;
}

/** In one language: the same letter in the other belongs to a translation. */
const isSameLetter = (one: Option, other?: Option) =>
  one.label === other?.label && isArabic(one.text) === isArabic(other.text);

/** Two options that were given one letter are stored under two. */
function withKeys(options: Option[]) {
  const taken = new Set(options.map(({ label }) => label));
  return options.map((option, i) => {
    const isRepeated = options.slice(0, i).some(other => isSameLetter(other, option));
    const free = [...BARE_KEYS].find(key => key > option.label && !taken.has(key));
    if (!isRepeated || !free) return option;
    taken.add(free);
    return { ...option, key: free };
  });
}

function readQuestion(lines: Line[]): Question {
  const firstAt = lines.findIndex(({ options }) => options.length > 0);
  const lastAt = lines.findLastIndex(({ options }) => options.length > 0);
  if (firstAt < 0) return readBare(lines);

  const texts: string[] = [];
  const options: Option[] = [];
  for (const [i, line] of lines.entries()) {
    const last = options.at(-1);
    options.push(...line.options);
    // Above the options "الحل: س = 3" belongs to the question.
    const isText = i < firstAt ? !isOfMarks(line.text) && !namesLetter(line.text) : !isRemark(line.text);
    if (line.options.length > 0 || !isText) continue;
    if (last && i < lastAt) options.splice(-1, 1, wrapped(last, line.text));
    else texts.push(line.text);
  }
  options.sort((one, other) => one.label.localeCompare(other.label));
  return withAnswer({ lines, texts, options: withKeys(options) });
}

/** An option over two lines. Its star may stand at the end of either. */
function wrapped(option: Option, text: string): Option {
  const start = withoutStar(option.text);
  return { ...option, text: `${start} ${text}`, isStarred: option.isStarred || start !== option.text };
}

function readBare(lines: Line[]): Question {
  const [question, ...others] = lines.map(({ text }) => text);
  const options = others
    .filter(text => !isRemark(text))
    .map((text, i) => {
      const key = BARE_KEYS.charAt(i);
      return { label: key, key, text, shape: '', isStarred: false };
    });
  return withAnswer({ lines, texts: question ? [question] : [], options });
}

/** Parts that turn out to be one question. */
function joined(parts: Question[]) {
  const questions: Question[] = [];
  for (const part of parts) {
    const last = questions.at(-1);
    if (last && isTranslation(last, part)) {
      const [texts, options] = [last.texts.concat(part.texts), last.options.concat(part.options)];
      questions.splice(-1, 1, { ...last, texts, options, answer: last.answer ?? part.answer });
    } else if (last && isPartOf(last, part)) {
      // Its options are the later ones, and all above them is what is asked.
      questions.splice(-1, 1, { ...part, texts: [...last.lines.map(({ text }) => text), ...part.texts] });
    } else questions.push(part);
  }
  return questions;
}

/**
 * "A: Where did you go?" above "a) To school", or "5) إذا كان" with statements أ and ب above "فأيهما صحيح؟": of a question
 * with a number, what has none and the only answer is the end.
 */
const isPartOf = (start: Question, end: Question) =>
  end.texts.length === 0
    ? start.options[0]?.shape !== end.options[0]?.shape
    : start.texts.some(numberOf) && !end.texts.some(numberOf) && !start.answer && Boolean(end.answer);

function isTranslation(one: Question, other: Question) {
  const isForeign = (text: string, translated: string) => isArabic(text) !== isArabic(translated);
  const meansSame = (text: string, translated = '') =>
    isForeign(text, translated) || fold(latinDigits(text)) === fold(latinDigits(translated));
  return (
    isForeign(one.texts.join(), other.texts.join()) &&
    (one.answer ?? other.answer) === (other.answer ?? one.answer) &&
    one.options.length === other.options.length &&
    one.options.every(
      ({ key, text }, i) => key === other.options[i]?.key && meansSame(text, other.options[i]?.text),
    )
  );
}

/** A star that is all its text stays, and so does the tick of "✓ *". */
const STARS_OF_TEXT = [String.raw`\*`, STAR].map(
  star => new RegExp(String.raw`^${star}\s*(?=\S)|(?<=\S)\s*${star}$`, 'u'),
);
const withoutStar = (text: string) =>
  text.replace(STARS_OF_TEXT.find(pattern => pattern.test(text)) ?? '', '');

function withAnswer(question: Question): Question {
  const { texts, options } = question;
  const remarks = question.lines.flatMap(line => (line.options.length > 0 ? [] : line.text));
  const marks = remarks.flatMap(line => marksIn(line) ?? []).at(-1);
  const answer = remarks.flatMap(line => (texts.includes(line) ? [] : (answerIn(line) ?? []))).at(-1);
  if (answer) return { ...question, marks, answer: keyMeant(answer, options) };

  const plain = options.map(option => ({ ...option, text: withoutStar(option.text) }));
  const starred = options.filter(({ text, isStarred }, i) => isStarred || text !== plain[i]?.text);
  const [key, another] = new Set(starred.map(option => option.key));
  return { ...question, marks, options: plain, answer: another ? undefined : key };
}

function written({ texts, options, marks, answer }: Question) {
  const areLettered = options.every(({ key }) => LETTERED.includes(key));
  const optionLine = ({ key, text }: Option) =>
    areLettered ? `${key}) ${text}` : `${key === answer ? '*' : ''}${text}`;
  return [
    ...texts.map(text => TEXT_SIGN + text),
    ...options.map(optionLine),
    ...(marks ? [`marks: ${marks}`] : []),
    ...(answer && areLettered ? [`*: ${answer}`] : []),
  ].join('\n');
}
