import { latinDigits } from '../../../common/digits.ts';
import { withoutUnseen } from '../../../common/input.ts';
import { LETTER, SIGN, STAR } from './sheet-lines.ts';

/*
 * In plain text, "2³" is copied as "23", and nothing is left of the line below a word. What the copied page marks in this
 * way is written with signs. The rest stays as in the plain text, since only that has the numbers and letters of lists.
 */

interface Look {
  shift?: 'raised' | 'lowered';
  isLined: boolean;
}

interface Letter extends Look {
  char: string;
  /** Its place in the plain text. Blanks have none. */
  at?: number;
}

const isSeen = (char: string) => /[^\s\p{Cf}]/u.test(char);
const placesOf = (letters: Letter[]) => letters.flatMap(({ at }) => at ?? []);

export function withMarks(plain: string, html: string) {
  const written = plain.split('');
  const places = written.flatMap((char, place) => (isSeen(char) ? place : []));
  const seen = places.map(place => plain[place]).join('');
  let end = 0;
  for (const line of linesOf(new DOMParser().parseFromString(html, 'text/html').body)) {
    const letters = line.filter(({ char }) => isSeen(char));
    const text = letters.map(({ char }) => char).join('');
    const start = text ? seen.indexOf(text, end) : -1;
    if (start < 0) continue;
    end = start + text.length;
    for (const [i, letter] of letters.entries()) letter.at = places[start + i];
    writeShifted(written, letters);
    writeBlanks(written, line);
    writeBrackets(written, line, plain);
  }
  return written.join('');
}

const LINES = 'p, li, td, th, h1, h2, h3, h4, h5, h6, div, br';

function linesOf(page: HTMLElement) {
  const lines: Letter[][] = [[]];
  function read(node: Node, look: Look) {
    if (node instanceof Text)
      for (const char of node.data.replace(/\p{Cf}/gu, '').split('')) lines.at(-1)?.push({ char, ...look });
    if (!(node instanceof HTMLElement) || node.matches('style, script, title')) return;
    const isLine = node.matches(LINES);
    if (isLine) lines.push([]);
    for (const child of node.childNodes) read(child, lookOf(node, look));
    if (isLine) lines.push([]);
  }
  read(page, { isLined: false });
  return lines;
}

function lookOf(element: HTMLElement, around: Look): Look {
  const { verticalAlign, textDecorationLine } = element.style;
  const isRaised = element.matches('sup') || verticalAlign === 'super';
  const isLowered = element.matches('sub') || verticalAlign === 'sub';
  const isLined = around.isLined || element.matches('u') || textDecorationLine.includes('underline');
  return {
    shift: isRaised ? 'raised' : isLowered ? 'lowered' : around.shift,
    isLined: isLined && !element.closest('a[href]'),
  };
}

/** Letters beside each other that are marked alike. */
function runsOf(letters: Letter[], mark: keyof Look) {
  const runs: Letter[][] = [];
  for (const letter of letters) {
    const run = runs.at(-1);
    if (run?.[0]?.[mark] === letter[mark]) run?.push(letter);
    else runs.push([letter]);
  }
  return runs;
}

const SHIFTABLE = '0123456789+-=()nx';
const SHIFTED = { raised: '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿˣ', lowered: '₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎ₙₓ' };

function writeShifted(written: string[], letters: Letter[]) {
  for (const run of runsOf(letters, 'shift')) {
    const shift = run[0]?.shift;
    const signs = run.map(({ char }) => SHIFTABLE.indexOf(latinDigits(char).replace(/[−–]/, '-')));
    if (!shift || signs.includes(-1)) continue;
    for (const [i, place] of placesOf(run).entries()) written[place] = SHIFTED[shift].charAt(signs[i] ?? 0);
  }
}

/** Blanks that are underlined are to be filled in. */
function writeBlanks(written: string[], line: Letter[]) {
  for (const run of runsOf(line, 'isLined')) {
    const text = run.map(({ char }) => char).join('');
    if (!run[0]?.isLined || text.trim() || !/[\u00A0\t] ?[\u00A0\t]/.test(text)) continue;
    const start = line.indexOf(run[0]);
    const [before, after] = [placesOf(line.slice(0, start)).at(-1), placesOf(line.slice(start))[0]];
    if (before === undefined) written[Number(after)] = `____ ${written[Number(after)]}`;
    else {
      written[before] += ' ____ ';
      written.fill('', before + 1, after ?? before);
    }
  }
}

function writeBrackets(written: string[], line: Letter[], plain: string) {
  if (!line.some(({ char, isLined }) => !isLined && /\p{L}/u.test(char))) return;
  const places = placesOf(line);
  const textOf = (from = 0, to = from) => withoutUnseen(plain.slice(from, to + 1));
  for (const run of runsOf(line, 'isLined')) {
    const lined = placesOf(run);
    const [first, last] = [lined[0], lined.at(-1)];
    if (!run[0]?.isLined || first === undefined || last === undefined) continue;
    const [before, after] = [textOf(places[0], first - 1), textOf(last + 1, places.at(-1))];
    if (!isAskedAbout(textOf(first, last), before, after)) continue;
    written[first] = `[${written[first]}`;
    written[last] += ']';
  }
}

/** As the sheet is read, but "أ)-" has two signs, and "هـذا" is a stretched word, unlike "جــ)". */
const LABEL = String.raw`(?!\p{L}ـ+(?!ـ)\p{L})${LETTER}(?:${SIGN}|\s*:\s*){1,2}`;
const BEFORE_LABEL = String.raw`(?:[\s(]|${STAR})`;
const CAN_BEGIN = new RegExp(`(?:^|${BEFORE_LABEL})$`);
const BEGINS_WITH_LABEL = new RegExp(`^${BEFORE_LABEL}*${LABEL}`, 'iu');
/** British papers print "A iron". */
const ENDS_WITH_LABEL = new RegExp(String.raw`(?:^|${BEFORE_LABEL})${LABEL}$|^[a-f]\s+$`, 'iu');
const ENDS_OPTION = new RegExp(`^(?:[.,;؛،]|${BEFORE_LABEL})*(?:$|${LABEL})`, 'iu');
const BEGINS_WITH_NUMBER = /^\(?\s*\p{Nd}+\s*[)./–-]/u;

/** Teachers also underline numbers, headings and the right option. */
function isAskedAbout(lined: string, before: string, after: string) {
  const isOption = ENDS_WITH_LABEL.test(before) && ENDS_OPTION.test(after);
  const hasLabel = CAN_BEGIN.test(before) && BEGINS_WITH_LABEL.test(lined + after);
  const hasNumber = !before && BEGINS_WITH_NUMBER.test(lined + after);
  const isHeading = /:\s*$/.test(lined) || /^\s*:/.test(after);
  return /[\p{L}\p{N}]/u.test(lined) && !isOption && !hasLabel && !hasNumber && !isHeading;
}
