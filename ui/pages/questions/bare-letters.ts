import { isNextLetter, isReading, optionsIn, readLine, STAR } from './sheet-lines.ts';

/**
 * "A 0.1 mm" and "A F = ma", as British papers print them, with the groups of `LABEL`. Not "A B C D is a square". In
 * "A –10 °C", the dash belongs to the number.
 */
const BARE_LABEL = new RegExp(
  [
    String.raw`(?<=^|\s)(^${STAR}+\s*|${STAR}+)?()((?<=^(?:${STAR}|\s)*)A|[B-F])(\s+)`,
    String.raw`(?=\S)(?!(?:[A-F](?:\s+|$)){2}|[)(./ـ–—=:-]\s)`,
  ].join(''),
  'gu',
);
/** "1) …", and "1 …" of British papers, but not "7 × 8 =". */
const NUMBER = /^\(?\p{Nd}+(?:\s*[).–-](?!\p{Nd})|\s+["“'‘(]?\p{L})/u;
/** "b) …" or "B …", but not "I …" or "A …". */
const LETTERED = /^[^\p{L}\n]*(?![AI]\s)\p{L}(?!\p{L})/mu;

/** Letters that go on from A, below each other or in a row. */
interface List {
  firstLine: number;
  lastLine: number;
  letters: { line: number; at: number; key: string }[];
}

/** If most lists of a sheet have letters without a sign, these get a bracket, so that they are read as all others. */
export function withBrackets(sheet: string) {
  const lines = sheet.split('\n').map(line => line.trim());
  const searched = withoutPassages(lines);
  const bare = findLists(searched, BARE_LABEL);
  // "A -4", "B -3" have a sign, unless "C 2" follows.
  const signed = findLists(searched).filter(
    ({ firstLine, letters }) =>
      !bare.some(list => list.firstLine === firstLine && list.letters.length > letters.length),
  );
  const others = signed.length + countUnlettered(searched);
  if (bare.filter(({ letters }) => letters.length > 2).length <= others) return sheet;
  const options = bare.filter((list, i) => !isSentence(list, lines, bare[i + 1]));
  for (const { line, at } of options.flatMap(({ letters }) => letters).reverse()) {
    const text = lines[line] ?? '';
    lines[line] = text.slice(0, at) + text.slice(at).replace(/[A-F]/, '$&)');
  }
  return withGaps(lines, options[0]?.firstLine ?? 0).join('\n');
}

/**
 * Their numbers have no sign either. Below an answer, an empty line parts the questions: where the options are drawings,
 * the answer would count for the question above.
 */
function withGaps(lines: string[], firstOption: number) {
  const isAnswer = lines.map(text => readLine(text).remark !== undefined);
  if (isAnswer.indexOf(true) < firstOption) return lines; // each stands above its question, or there is none
  return lines.map((text, i) => (isAnswer[i - 1] && NUMBER.test(text) ? `\n${text}` : text));
}

/** Their paragraphs can have letters too. "3 Read the sentence:" is a question, with options below. */
function withoutPassages(lines: string[]) {
  let isPassage = false;
  return lines.map(text => {
    isPassage = !NUMBER.test(text) && (isPassage || isReading(text));
    return isPassage ? '' : text;
  });
}

function findLists(lines: string[], label?: RegExp) {
  const options = lines.map(text => optionsIn(text, label));
  const lists: List[] = [];
  for (const [line, row] of options.entries()) {
    const below = options[line + 1]?.find(({ at }) => at === 0);
    for (const { at, key } of row) {
      const list = lists.at(-1);
      // In "A vitamin B", the letter is no option if the next line begins with it.
      const isInRow = list?.lastLine === line && key !== below?.key;
      if (key === 'a') lists.push({ firstLine: line, lastLine: line, letters: [{ line, at, key }] });
      else if (list && isNextLetter({ key }, list.letters.at(-1)) && (at === 0 || isInRow)) {
        list.letters.push({ line, at, key });
        list.lastLine = line;
      }
    }
  }
  return lists.filter(({ letters }) => letters.length > 1);
}

/** Paragraphs that look like a question and its options, whose letters Word had added itself. */
const countUnlettered = (lines: string[]) =>
  lines
    .join('\n')
    .split(/\n{2,}/)
    .filter(text => text.split('\n').length > 2 && !NUMBER.test(text) && !LETTERED.test(text)).length;

/** "A and B are points on a circle." stands above the options of the same question. */
function isSentence({ firstLine, lastLine }: List, lines: string[], next?: List) {
  const between = lines.slice(lastLine + 1, next?.firstLine);
  const isSameQuestion = between.every(text => text && !NUMBER.test(text) && !readLine(text).remark);
  return next && firstLine === lastLine && isSameQuestion;
}
