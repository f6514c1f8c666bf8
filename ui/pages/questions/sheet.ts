import { latinDigits } from '../../../common/digits.ts';
import { fold } from '../../../common/search.ts';
import { BARE_KEYS, blocksOf, isArabic, linesOf, OPTION_LINE } from './bulk-mcq.ts';

const KEYS: Record<string, string> = { أ: 'a', ا: 'a', ب: 'b', ج: 'c', د: 'd', ه: 'e', و: 'f' };
const LETTER = String.raw`\(?([${Object.keys(KEYS).join('')}]|[a-f])[\u0640\u200C\u200D]*`;
/** A colon follows Latin letters only: "ج:" begins an answer. In a table the letter has a cell of its own. */
const SIGN = String.raw`(?:\s*[).–—\u0640-]\s*|(?<=[a-f]):\s*|\t+)`;
const OPTION = new RegExp(String.raw`^(\*?\s*)${LETTER}${SIGN}(?=\S)`, 'iu');
/** A star between two options belongs to the nearer one, and to the first where both are as near. */
const NEXT_OPTION = new RegExp(String.raw`(\s+)(?=(?:\*|(?<=\t| {2})\* )?${LETTER}${SIGN}(?!\*$)\S)`, 'giu');
/** "ب) …" and "ب- …" are always an option's letter; "د. أحمد" and "a - b" may be the option itself. */
const CLEAR_LETTER = /^\*?\s*(?:.\u0640*[)-]|\(.\u0640*\))/u;
/** An option "a - b" is a sum, "a - Cairo" and "a - 5" have a letter. */
const SPACED_DASH = /^\*?\s*.\s+[–—-]\s/u;
const WORD_OR_NUMBER = /\p{L}{3}|\p{Script=Arabic}{2}|^\P{L}+$/u;

const ANSWER_WORDS = [
  String.raw`(?:the\s+)?(?:(?:correct|right)\s+)?ans(?:wer)?(?:\s+is)?`,
  String.raw`(?:ال)?(?:حل|جواب|[إا]جاب[ةه](?:\s+(?:ال)?صح\S*)?)(?:\s+ه[يىو])?`,
  String.raw`\*(?=\s*:)`,
  String.raw`ج(?=\s*:\s*${LETTER}$)`,
].join('|');
/** "الإجابة الصحيحة هي ب", "Correct answer: B) Force", "Ans: Force". */
const ANSWER = new RegExp(
  String.raw`^\(?(?:${ANSWER_WORDS})(?:\s*(?<colon>[:=])\s*|[\s.–-]+)(?<answer>.+?)\)?$`,
  'iu',
);
const ANSWER_LETTER = new RegExp(String.raw`^${LETTER}(?:\s*[).–-].*)?$`, 'iu');
const ONE_LETTER = new RegExp(`^${LETTER}$`, 'iu');
const DIGITS = String.raw`(\p{Nd}+)`;
const MARK = String.raw`\s*(?:marks?|(?:ال)?درج(?:[ةه]|ات))\s*`;
const MARKS = new RegExp(String.raw`^${MARK}:\s*${DIGITS}(?:${MARK})?$`, 'iu');
/** "(2 marks)", "(3 درجات)"; more of them are an angle or a temperature. */
const BRACKETED_MARKS = new RegExp(String.raw`[([]\s*(\p{Nd})${MARK}[)\]]$`, 'iu');
const NUMBER = new RegExp(String.raw`^\(?${DIGITS}\s*[).–-](?=\s|\P{Nd})`, 'u');

const LISTED = String.raw`${DIGITS}[\s).:–-]*${LETTER}`;
/** "الإجابات: 1- أ 2- ب" below the last question. */
const ANSWER_LIST = new RegExp(
  String.raw`\n\s*(?:answers?(?:\s+key)?|(?:نموذج\s+)?(?:ال)?[إا]جاب(?:ات|[ةه]))[\s:]*(?:${LISTED}(?:\)[^\n\p{Nd}]*\n*|[\s,،]*)){2,}$`,
  'iu',
);

/** Word processors put them around letters, and around lines of mixed direction. */
const DIRECTION_MARKS = /[\u061C\u200B\u200E\u200F\u202A-\u202E\u2060\u2066-\u2069\uFEFF]/g;

/** A teacher's sheet as `parseBulkMcq` reads it: with Latin letters, each on a line of its own, and an answer line. */
export function plainSheet(sheet: string) {
  const text = sheet.replace(DIRECTION_MARKS, '').trimEnd();
  const [list = ''] = ANSWER_LIST.exec(text) ?? [];
  const questions = blocksOf(text.slice(0, text.length - list.length))
    .flatMap(block => questionsIn(linesOf(block)))
    .map(plainQuestion);
  return withListed(list, questions)
    .map(lines => lines.join('\n'))
    .join('\n\n');
}

/** A list that counts other questions marks none, and none that is marked. What has no number or options is a heading. */
function withListed(list: string, sheets: string[][]) {
  const listed = [...list.matchAll(new RegExp(LISTED, 'giu'))];
  const numbered = sheets.filter(([first = '']) => NUMBER.test(first));
  const questions = numbered.length ? numbered : sheets.filter(lines => lines.length > 1);
  const isWhole =
    listed.length === questions.length &&
    listed.every(([, number = ''], i) => Number(latinDigits(number)) === i + 1);
  if (!isWhole) return sheets;
  return sheets.map(lines => {
    const letter = listed[questions.indexOf(lines)]?.[2];
    const isMarked = lines.some(line => line.startsWith('*: '));
    return letter && !isMarked ? [...lines, `*: ${latin(letter)}`] : lines;
  });
}

/** Many sheets have no empty line between two questions. */
function questionsIn(lines: string[]) {
  const rows = lines.map(cellsOf);
  if (rows.every(([first = '', ...cells]) => cells.length > 1 && !OPTION.test(first))) return rows;
  const starts = startsByNumber(lines) ?? startsByLetter(lines);
  return starts.map((start, i) => lines.slice(start, starts[i + 1]));
}

/** A question as a row of a table, perhaps with its number before it and the right letter behind. */
function cellsOf(line: string) {
  const cells = line.replace(/^\p{Nd}+[).–-]?\t+/u, '').split(/\s*\t\s*/);
  const last = cells.pop() ?? '';
  const isAnswer = ONE_LETTER.test(last) && !cells.some(cell => ONE_LETTER.test(cell));
  return [...cells, isAnswer ? `*: ${last}` : last];
}

/** The numbered lines, if they count on and leave each other room for two options. */
function startsByNumber(lines: string[]) {
  const found = lines.flatMap((line, at) => {
    const number = NUMBER.exec(line)?.[1];
    return number ? { at, number: Number(latinDigits(number)) } : [];
  });
  const countsOn = found.every(({ at, number }, i) => {
    const last = found[i - 1];
    const hasRoom = (from: number) => at > from + 2 || optionIn(lines[at - 1] ?? '');
    return last ? number === last.number + 1 && hasRoom(last.at) : at === 0;
  });
  return found.length > 1 && countsOn ? found.map(({ at }) => at) : undefined;
}

/** The texts behind which the letters begin anew in the same language: in another one they are the translation. */
function startsByLetter(lines: string[]) {
  const starts = [0];
  const seen = new Set<string>();
  let textAt = 0;
  for (const [i, line] of lines.entries()) {
    const option = optionIn(line);
    const hasOptions = seen.size > 1 || splitOptions(lines.slice(0, textAt).slice(-1)).length > 1;
    if (option?.key === 'a' && seen.has(option.slot) && hasOptions && textAt < i) {
      starts.push(textAt);
      seen.clear();
    }
    if (option) seen.add(option.slot);
    if (option || isRemark(line)) textAt = i + 1;
  }
  return starts;
}

function plainQuestion(sheet: string[]) {
  // The question comes first, unless it is a picture that is added later.
  const [first, second] = sheet.map(line => optionIn(line)?.key);
  const question = first === 'a' && second === 'b' ? [] : sheet.slice(0, 1);
  const lines = joinWrapped(splitOptions(sheet.slice(question.length)));
  // Above the options "الحل: س = 3" belongs to the question.
  const firstOption = lines.findIndex(line => optionIn(line)?.key === 'a');
  const isAsked = (line: string, i: number) => i < firstOption && !ANSWER_LETTER.test(answerIn(line) ?? 'a');
  const choices = withLatinLetters(lines.filter((line, i) => !isRemark(line) || isAsked(line, i)));
  const remarks = [...question, ...lines].flatMap(marksIn).map(n => `marks: ${latinDigits(n)}`);
  const answers = lines.flatMap((line, i) => (isAsked(line, i) ? [] : (answerIn(line) ?? [])));
  if (answers.length) {
    const key = answers.map(answer => keyMeant(answer, choices)).at(-1);
    return [...question, ...choices, ...remarks, ...(key ? [`*: ${key}`] : [])];
  }
  const isBare = !choices.some(line => OPTION_LINE.test(line));
  const read = choices.map((line, place) => readStar(line, isBare ? BARE_KEYS[place] : undefined));
  const [key, another] = new Set(read.flatMap(({ starred }) => starred ?? []));
  return [
    ...question,
    ...read.map(({ line }) => line),
    ...remarks,
    ...(key && !another ? [`*: ${key}`] : []),
  ];
}

function optionIn(line: string) {
  const [found, star = '', letter] = OPTION.exec(line) ?? [];
  if (!found || !letter) return undefined;
  const text = line.slice(found.length);
  const key = latin(letter);
  return {
    key,
    text,
    star,
    slot: key + isArabic(text),
    /** "(أ)" and "(ب)" share one, "ب." has another. */
    shape: found
      .slice(star.length)
      .replace(/\p{L}[\u0640\u200C\u200D]*/u, String(isArabic(letter)))
      .replace(/\s/g, ''),
    isClear: CLEAR_LETTER.test(line),
    mayBeSum: SPACED_DASH.test(line) && !WORD_OR_NUMBER.test(text),
  };
}

const latin = (letter: string) => KEYS[letter] ?? letter.toLowerCase();

const follows = (key: string, last: string) => key.charCodeAt(0) === last.charCodeAt(0) + 1;

/**
 * Printed sheets have two options and more on a line, whose letters look alike. A letter that begins a line of its own
 * is text elsewhere, and so is "د." in "العالم د. أحمد زويل" where the first line has fewer options.
 */
function splitOptions(lines: string[]) {
  const heads = new Set(lines.map(line => optionIn(line)?.key));
  const split = (line: string, most = Infinity): string[] => {
    const option = optionIn(line);
    if (!option) return [line];
    const { key, text, shape } = option;
    const next = [...text.matchAll(NEXT_OPTION)].find(({ index, 1: gap = '' }) => {
      const other = optionIn(text.slice(index).trim());
      if (other?.shape !== shape || heads.has(other.key)) return false;
      if (most <= 1 && (!shape.endsWith(')') || text.includes('('))) return false;
      return follows(other.key, key) || (other.key > key && /\t| {2}/.test(gap));
    });
    if (!next) return [line];
    const end = line.length - text.length + next.index;
    return [line.slice(0, end), ...split(line.slice(end).trim(), most - 1)];
  };
  const columns = split(lines.find(line => optionIn(line)?.key === 'a') ?? '').length;
  const found = lines.flatMap(line => split(line, columns));
  // Two columns may run downwards.
  const keyOf = (line: string) => optionIn(line)?.key ?? '';
  return found.length > lines.length ? found.sort((a, b) => keyOf(a).localeCompare(keyOf(b))) : found;
}

/** What stands between two letters that follow each other belongs to the first, and then the last goes on as well. */
function joinWrapped(lines: string[]) {
  const options = lines.map(optionIn);
  if (areSums(options.flatMap(option => option ?? []))) return lines;
  const joined: string[] = [];
  let last = '';
  for (const [i, line] of lines.entries()) {
    const next = options.slice(i).find(Boolean)?.key;
    const goesOn = next ? follows(next, last) : joined.length < i;
    if (last && goesOn && !options[i] && !isRemark(line)) {
      // Its star may stand at the end of either line.
      joined.push(`${joined.pop()?.replace(/^(.+\S)\s*\*$/, '*$1')} ${line}`);
    } else {
      joined.push(line);
      last = options[i]?.key ?? '';
    }
  }
  return joined;
}

/** "a - b" and "b - a", among others without a letter. */
const areSums = (options: { mayBeSum: boolean }[]) =>
  options.length < 3 && options.length > 0 && options.every(({ mayBeSum }) => mayBeSum);

/** What only looks like a letter is one where all options have one, and they run a, b, c. */
function withLatinLetters(lines: string[]) {
  const all = lines.map(optionIn);
  const options = all.flatMap(option => option ?? []);
  const isWhole = all.findLastIndex(option => !option) < all.findIndex(Boolean);
  const runs = 'abcdef'.startsWith([...new Set(options.map(({ key }) => key))].join(''));
  const isOnce = new Set(options.map(({ slot }) => slot)).size === options.length;
  const areLetters = options.every(({ isClear }) => isClear) || (runs && (isWhole || !areSums(options)));
  if (options.length < 2 || !isOnce || !areLetters) return lines;
  return lines.map((line, i) => (all[i] ? `${all[i].star}${all[i].key}) ${all[i].text}` : line));
}

const isRemark = (line: string) =>
  MARKS.test(line) || BRACKETED_MARKS.exec(line)?.index === 0 || answerIn(line) !== undefined;

const marksIn = (line: string) =>
  (MARKS.exec(line) ?? (optionIn(line) ? null : BRACKETED_MARKS.exec(line)))?.[1] ?? [];

/** A letter, or the words of an option; an answer in words is introduced by a colon. */
function answerIn(line: string) {
  const { colon, answer = '' } = ANSWER.exec(line)?.groups ?? {};
  return ANSWER_LETTER.test(answer) || colon ? answer : undefined;
}

function keyMeant(answer: string, choices: string[]) {
  const letter = ANSWER_LETTER.exec(answer)?.[1];
  if (letter) return latin(letter);
  const place = choices.findIndex(line => fold(line.replace(OPTION_LINE, '$2')) === fold(answer));
  return OPTION_LINE.exec(choices[place] ?? '')?.[1] ?? BARE_KEYS[place];
}

/** An option without its star; a star that is all its text stays. */
function readStar(line: string, bareKey?: string) {
  const unstarred = line.replace(/^\*\s*/, '');
  const [, key = bareKey, text = unstarred] = OPTION_LINE.exec(unstarred) ?? [];
  const plain = text.replace(/^\*\s*|\s*\*$/, '');
  if (!key || !plain) return { line };
  return {
    line: bareKey ? plain : `${key}) ${plain}`,
    starred: unstarred !== line || plain !== text ? key : undefined,
  };
}
