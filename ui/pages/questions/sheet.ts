import { latinDigits } from '../../../common/digits.ts';
import { withoutUnseen } from '../../../common/input.ts';
import { fold } from '../../../common/search.ts';
import { BARE_KEYS, blocksOf, isArabic, LETTERED, linesOf, TEXT_SIGN } from './bulk-mcq.ts';
import { headOf, LETTER, type Line, latin, type Option, readLetters } from './sheet-letters.ts';
import { answerIn, isOfMarks, isRemark, keyMeant, marksIn, namesLetter } from './sheet-remarks.ts';

/*
 * What is taken for granted about a teacher's sheet, in the order in which it is read:
 *
 * 1. Unseen marks of direction mean nothing. Arabic letters and digits stand for Latin ones, a tick behind a line for a
 *    star.
 * 2. Answers listed at its end are as many as its questions, and in their order.
 * 3. An empty line parts two questions, and so do numbers that count on. A table has a question in each row.
 * 4. Options have letters in order, from a on, or none at all. They share a line where their letters look alike.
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

/** Beside a cross it may be an answer itself. */
const TICK = /(?<=\S)[^\S\n]+[✓✔✅]\uFE0F?[^\S\n]*$/gmu;
const withStars = (sheet: string) => (/[✗✘❌]/.test(sheet) ? sheet : sheet.replace(TICK, ' *'));

const LISTED = String.raw`(\p{Nd}+)[\s).:–-]*${LETTER}`;
/** "الإجابات: 1- أ 2- ب" below the last question. */
const ANSWER_LIST = new RegExp(
  String.raw`\n\s*(?:answers?(?:\s+key)?|(?:نموذج\s+)?(?:ال)?[إا]جاب(?:ات|[ةه]))[\s:]*(?:${LISTED}(?:\)[^\n\p{Nd}]*\n*|[\s,،]*)){2,}$`,
  'iu',
);

/** A teacher's sheet as `parseBulkMcq` reads it: with Latin letters, each on a line of its own, and an answer line. */
export function plainSheet(sheet: string) {
  const text = withStars(withoutUnseen(sheet).trimEnd());
  const [list = ''] = ANSWER_LIST.exec(text) ?? [];
  const blocks = blocksOf(text.slice(0, text.length - list.length));
  const questions = blocks.flatMap(block => questionsIn(linesOf(block)));
  return withListed(questions, list).map(written).join('\n\n');
}

function withListed(questions: Question[], list: string) {
  const listed = [...list.matchAll(new RegExp(LISTED, 'giu'))];
  const asked = questions.filter(({ options }) => options.length > 1);
  const isWhole =
    listed.length === asked.length &&
    listed.every(([, number = ''], i) => Number(latinDigits(number)) === i + 1);
  if (!isWhole) return questions;
  return questions.map(question => {
    const letter = listed[asked.indexOf(question)]?.[2];
    return { ...question, answer: question.answer ?? (letter && latin(letter)) };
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

const NUMBER = /^\(?(\p{Nd}+)\s*[).–-](?=\s|\P{Nd})/u;

/** Numbers that leave no room for options between them are those of the options. */
function startsByNumber(lines: string[]) {
  const found = lines.flatMap((line, at) => {
    const number = NUMBER.exec(line)?.[1];
    return number ? { at, number: Number(latinDigits(number)) } : [];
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
  const seen = new Set<string>();
  let textAt = 0;
  for (const [i, { text, options }] of lines.entries()) {
    const slots = options.map(option => option.key + isArabic(option.text));
    const isAnew = slots.some(slot => seen.has(slot)) || (seen.size > 0 && textAt < i);
    if (options[0]?.key === 'a' && isAnew) {
      starts.push(textAt);
      seen.clear();
    }
    for (const slot of slots) seen.add(slot);
    if (options.length > 0 || isRemark(text)) textAt = i + 1;
  }
  return starts;
}

function readQuestion(lines: Line[]): Question {
  const firstAt = lines.findIndex(({ options }) => options.length > 0);
  const lastAt = lines.findLastIndex(({ options }) => options.length > 0);
  if (new Set(lines.flatMap(({ options }) => options.map(({ key }) => key))).size < 2) return readBare(lines);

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
  options.sort((one, other) => one.key.localeCompare(other.key));
  return withAnswer({ lines, texts, options });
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
    .map((text, i) => ({ key: BARE_KEYS.charAt(i), text, shape: '', isStarred: false }));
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
    } else if (last && part.texts.length === 0 && last.options[0]?.shape !== part.options[0]?.shape) {
      // "A: Where did you go?" above "a) To school" is what is asked.
      questions.splice(-1, 1, { ...part, texts: last.lines.map(({ text }) => text) });
    } else questions.push(part);
  }
  return questions;
}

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

/** A star that is all its text stays. */
const withoutStar = (text: string) => text.replace(/^\*\s*(?=\S)|(?<=\S)\s*\*$/, '');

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
