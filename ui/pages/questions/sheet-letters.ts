import { isArabic } from './bulk-mcq.ts';

const KEYS: Record<string, string> = { أ: 'a', ا: 'a', ب: 'b', ج: 'c', د: 'd', ه: 'e', و: 'f' };
/** A letter of either alphabet, perhaps drawn out, or joined to nothing. */
export const LETTER = String.raw`\(?([${Object.keys(KEYS).join('')}]|[a-f])[\u0640\u200C\u200D]*`;

export const latin = (letter: string) => KEYS[letter] ?? letter.toLowerCase();

export interface Option {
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
const STAR = String.raw`(\*|(?<=^|\t|\s{2})\*\s)?`;
const MARKER = new RegExp(String.raw`(?<=^|\s)${STAR}(${LETTER}${SIGN})(?=\S)`, 'giu');
/** "a - b" is an option itself. */
const FORMULA = /^[a-f]\s*[–—-]\s*\d*[a-f](?![\p{L}\p{N}])/iu;

/** What looks like an option's letter. */
function markersIn(line: string) {
  return [...line.matchAll(MARKER)].flatMap(({ 0: whole, 1: star, 2: mark = '', 3: letter = '', index }) => {
    const end = index + whole.length;
    const isLastStar = index > 0 && line.slice(end) === '*';
    if (isLastStar || FORMULA.test(line.slice(index))) return [];
    const shape = mark.replace(/\p{L}[\u0640\u200C\u200D]*/u, String(isArabic(letter))).replace(/\s/g, '');
    return { at: index, end, key: latin(letter), shape, isStarred: Boolean(star) };
  });
}

export const headOf = (line = '') => markersIn(line).find(({ at }) => at === 0);

const follows = (key: string, last: string) => key.charCodeAt(0) === last.charCodeAt(0) + 1;

/** Finds the options of lines whose letters run a, b, c. */
export function readLetters(lines: string[]): Line[] {
  let last = [''];
  let areShared = false;
  return lines.map((text, i) => {
    const head = headOf(text);
    const isInOrder =
      head?.key === 'a' || last.some(key => head?.key === key || follows(head?.key ?? '', key));
    if (!head || !isInOrder) return { text, options: [] };
    // "د." is a title where the options above have lines of their own.
    const mayShare = head.key === 'a' || areShared || head.shape.endsWith(')');
    const options = optionsOn(text, mayShare, headOf(lines[i + 1])?.key);
    if (options.some(option => !option.text)) return { text, options: [] };
    if (head.key === 'a') areShared = options.length > 1;
    last = options.map(({ key }) => key);
    return { text, options };
  });
}

/** `below` is the letter that begins the next line: within this one it is text. */
function optionsOn(line: string, mayShare: boolean, below?: string): Option[] {
  const [head, ...others] = markersIn(line);
  if (!head) return [];
  const markers = [head];
  for (const marker of others) {
    const last = markers.at(-1)?.key ?? '';
    // Two columns may run downwards.
    const isColumn = marker.key > last && /(\t|\s{2})$/.test(line.slice(0, marker.at));
    const looksAlike = marker.shape === head.shape && marker.key !== below;
    if (mayShare && looksAlike && (follows(marker.key, last) || isColumn)) markers.push(marker);
  }
  return markers.map((marker, place) => ({
    ...marker,
    text: line.slice(marker.end, markers[place + 1]?.at).trim(),
  }));
}
