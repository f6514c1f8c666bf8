import { type CellObject, read, SSF, utils, type WorkSheet, writeFile } from '@e965/xlsx';
import { monthNamed, parseDay } from '../../../common/day.ts';
import { withoutUnseen } from '../../../common/input.ts';
import { plain } from '../../../common/search.ts';
import { splitText } from './split-text.ts';

/* Load this file with `import()` when it is needed: it contains the spreadsheet library, which is large. */

export interface SheetCell {
  text: string;
  /** Also true if 1/3 was typed and the spreadsheet program made a date of it. */
  isDate?: boolean;
  /** For merged cells, the position of the last column. */
  until?: number;
}

/** Keyed by the column's position. Without empty cells, since a row can have 16,384. */
type Cells = Map<number, SheetCell>;

export interface SheetLine {
  /** As the spreadsheet program shows it. */
  rowNum: number;
  cells: Cells;
}

export interface FirstSheet {
  /** Without blank lines. */
  lines: SheetLine[];
  name?: string;
  /** The names of the other sheets that aren't empty. */
  others: string[];
}

/** Null if no sheet is visible. `countHeaders` counts the known headings in a line, to find a text file's separator. */
export function readFirstSheet(
  bytes: Uint8Array,
  countHeaders: (cells: string[]) => number,
): FirstSheet | null {
  const text = isWorkbook(bytes) ? undefined : decodeText(bytes);
  // Some programs save a web page as .xls, which the library can read.
  if (text !== undefined && !/^\s*</.test(text))
    return { lines: linesOf([...splitText(text, countHeaders).map(readTexts).entries()]), others: [] };

  const book =
    text === undefined
      ? read(bytes, { dense: true, cellNF: true })
      : read(text, { type: 'string', dense: true, raw: true }); // `raw` keeps 0100… and +20… as texts
  const [name, ...others] = book.SheetNames.filter((_, place) => !book.Workbook?.Sheets?.[place]?.Hidden);
  const sheet = book.Sheets[name ?? ''];
  const isFilled = (other: string) =>
    book.Sheets[other]?.['!data']?.some(row => row?.some(cell => cell?.v !== undefined));
  return sheet ? { lines: linesOf(readSheet(sheet)), name, others: others.filter(isFilled) } : null;
}

const linesOf = (rows: [index: number, Cells][]) =>
  rows.flatMap(([index, cells]) => (cells.size ? [{ rowNum: index + 1, cells }] : []));

const filled = (cells: [place: number, SheetCell][]): Cells => new Map(cells.filter(([, { text }]) => text));

/** Excludes names that begin like مارس, such as مارسيل, since `monthNamed` only compares beginnings. */
const MONTH = String.raw`(?:[A-Z][a-z]{2}|Sept|(?!مارس\p{L})\p{Script=Arabic}+)`;
/** If somebody types 1/3, Excel writes 1-Mar, 01-مارس, Mar-25 or 01/03/2025 into a text file. */
const DAY = new RegExp(String.raw`^(?:\d{1,2}-${MONTH}|${MONTH}-\d{2})$`, 'u');
const isDay = (text: string) =>
  DAY.test(text)
    ? monthNamed(/\p{L}+/u.exec(plain(text))?.[0] ?? '') > 0
    : /\d{4}/.test(text) && parseDay(text) !== null;

const readTexts = (texts: string[]) =>
  filled(texts.map(clean).map((text, place) => [place, { text, isDate: isDay(text) }]));

function readSheet(sheet: WorkSheet) {
  const rows = present(sheet['!data'] ?? []).map(([index, row]): [number, Cells] => [
    index,
    filled(present(row).map(([place, cell]) => [place, readCell(cell)])),
  ]);
  const byIndex = new Map(rows);
  const last = rows.at(-1)?.[0] ?? 0;
  for (const { s: start, e: end } of sheet['!merges'] ?? []) {
    const merged = byIndex.get(start.r)?.get(start.c);
    if (!merged) continue;
    merged.until = end.c;
    // The value counts for all merged rows that aren't blank otherwise.
    for (let index = start.r + 1; index <= Math.min(end.r, last); index++) {
      const cells = byIndex.get(index);
      if (cells?.size) cells.set(start.c, merged);
    }
  }
  return rows;
}

/** The items of a sparse array. Faster than a loop over all its gaps. */
const present = <T>(list: T[]) =>
  Object.entries(list).flatMap(([place, item]): [number, T][] => (item ? [[Number(place), item]] : []));

/** Cells with only a dash or the error of a formula, such as #N/A, #REF! and #DIV/0!, count as empty. */
const NOTHING = /^(?:[-–—]+|#(?:N\/A|[A-Z]+(?:\/0)?[!?]))$/;

const clean = (text: string) => withoutUnseen(text).trim().replace(NOTHING, '');

/** An .xlsx is a zip archive, an .xls a compound file. */
const isWorkbook = (bytes: Uint8Array) =>
  [
    [0x50, 0x4b, 0x03, 0x04],
    [0xd0, 0xcf, 0x11, 0xe0],
  ].some(signature => signature.every((byte, i) => bytes[i] === byte));

const ENCODING_BY_MARK: Record<string, string> = { '255,254': 'utf-16le', '254,255': 'utf-16be' };

/** UTF-8, UTF-16 with a byte-order mark, or Windows-1256, which Excel writes on an Arabic Windows. */
function decodeText(bytes: Uint8Array) {
  let text: string;
  try {
    const encoding = ENCODING_BY_MARK[bytes.subarray(0, 2).join()] ?? 'utf-8';
    text = new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    text = new TextDecoder('windows-1256').decode(bytes);
  }
  // Without this check, any file would be read as rows.
  if (text.includes('\0') || text.startsWith('%PDF')) throw new Error('Not a spreadsheet');
  return text;
}

function readCell(cell: CellObject): SheetCell {
  const shown = utils.format_cell(cell);
  if (cell.t !== 'n') return { text: clean(shown), isDate: cell.t === 'd' };
  const format = String(cell.z ?? '');
  if (SSF.is_date(format)) return { text: shown, isDate: true };
  // The shown text can be rounded: 12.5% to 13%, and a phone with its country code to 2.01001E+11.
  if (format.includes('%')) return { text: `${Number((Number(cell.v) * 100).toPrecision(12))}%` };
  return { text: /E\+\d+$/.test(shown) ? String(cell.v) : clean(shown) };
}

export const letterOf = (place: number) => utils.encode_col(place);

export function saveWorkbook(fileName: string, sheets: Record<string, string[][]>, rightToLeft: boolean) {
  const book = utils.book_new();
  book.Workbook = { Views: [{ RTL: rightToLeft }] };
  for (const [name, rows] of Object.entries(sheets)) {
    const widths = rows[0]?.map(() => ({ wch: 24 }));
    utils.book_append_sheet(book, { ...utils.aoa_to_sheet(rows), '!cols': widths }, name);
  }
  writeFile(book, fileName);
}
