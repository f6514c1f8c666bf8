import { type CellObject, read, SSF, utils, type WorkSheet, writeFile } from '@e965/xlsx';
import { withoutUnseen } from '../../../common/input.ts';
import { refuse } from '../../shell/data/errors.ts';

/* Load this file with `import()` when it is needed: it contains the spreadsheet library, which is large. */

/** The texts by the column's position. Without empty cells, since a row can have 16,384. */
type Cells = Map<number, string>;

export interface SheetLine {
  /** As the spreadsheet program shows it. */
  rowNum: number;
  cells: Cells;
  /** The columns in which the line's cell is merged with the one above. */
  merged: Set<number>;
  /** By a filter, for example. */
  isHidden?: boolean;
}

/** Hidden sheets don't count. */
export interface FirstSheet {
  /** Without blank lines. */
  lines: SheetLine[];
  name: string;
  /** The names of the other sheets that aren't empty. */
  others: string[];
}

export function readFirstSheet(bytes: Uint8Array): FirstSheet {
  const book = isWorkbook(bytes) ? read(bytes, { dense: true, cellNF: true }) : readText(decodeText(bytes));
  const [name, ...others] = book.SheetNames.filter((_, i) => !book.Workbook?.Sheets?.[i]?.Hidden);
  if (name === undefined) refuse('bulk_import.err_no_sheets');
  const isFilled = (other: string) =>
    book.Sheets[other]?.['!data']?.some(row => row?.some(cell => cell?.v !== undefined));
  const lines = readSheet(book.Sheets[name] ?? {});
  if (isWorkbook(bytes)) markHidden(lines, bytes, name);
  return { lines, name, others: others.filter(isFilled) };
}

/**
 * The library knows hidden rows only together with the styles. These are read on their own, up to the last filled row,
 * since borders often go on far below.
 */
function markHidden(lines: SheetLine[], bytes: Uint8Array, sheets: string) {
  try {
    const book = read(bytes, { dense: true, cellStyles: true, sheets, sheetRows: lines.at(-1)?.rowNum });
    const rows = book.Sheets[sheets]?.['!rows'];
    for (const line of lines) line.isHidden = rows?.[line.rowNum - 1]?.hidden;
  } catch {
    // It refuses some colours. Then no row counts as hidden.
  }
}

/** An .xlsx is a zip archive, an .xls a compound file. */
const isWorkbook = (bytes: Uint8Array) =>
  [
    [0x50, 0x4b, 0x03, 0x04],
    [0xd0, 0xcf, 0x11, 0xe0],
  ].some(signature => signature.every((byte, i) => bytes[i] === byte));

/** UTF-8, or Windows-1256, which Excel writes on an Arabic Windows. */
function decodeText(bytes: Uint8Array) {
  let text: string;
  try {
    text = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    text = new TextDecoder('windows-1256').decode(bytes);
  }
  // Without this check, any file would be read as rows.
  if (text.includes('\0')) throw new Error('Not a spreadsheet');
  return text;
}

/** A CSV, or the web page that some programs save as .xls. */
function readText(text: string) {
  const isPage = /^\s*</.test(text);
  const separator = [',', ';', '\t'].reduce((best, sign) =>
    text.split(sign).length > text.split(best).length ? sign : best,
  );
  // Without the line `sep=`, the library takes a CSV whose first heading is ID for another format.
  // `raw` keeps 0100… and +20… as texts.
  return read(isPage ? text : `sep=${separator}\n${text}`, { type: 'string', dense: true, raw: true });
}

function readSheet(sheet: WorkSheet): SheetLine[] {
  const lines = present(sheet['!data'] ?? []).map(([index, row]) => {
    const cells = present(row).map(([place, cell]): [number, string] => [place, readCell(cell)]);
    return {
      rowNum: index + 1,
      cells: new Map(cells.filter(([, text]) => text)),
      merged: new Set<number>(),
    };
  });
  const filled = lines.filter(({ cells }) => cells.size);
  // A grade that is merged over the rows of its students counts for each of them.
  for (const { s: start, e: end } of sheet['!merges'] ?? []) {
    const [first, ...below] = filled.filter(({ rowNum }) => rowNum > start.r && rowNum <= end.r + 1);
    const text = first?.cells.get(start.c);
    if (!text) continue;
    for (const { cells, merged } of below) {
      cells.set(start.c, text);
      merged.add(start.c);
    }
  }
  return filled;
}

/** The items of a sparse array. Faster than a loop over all its gaps. */
const present = <T>(list: T[]) =>
  Object.entries(list).flatMap(([place, item]): [number, T][] => (item ? [[Number(place), item]] : []));

function readCell(cell: CellObject) {
  if (cell.t === 'e') return '';
  // What is shown of a number can be rounded: 12.5% to 13%, and a phone with its country code to 2.01001E+11.
  const format = String(cell.z ?? '');
  if (cell.t !== 'n' || SSF.is_date(format))
    return withoutUnseen(utils.format_cell(cell))
      .trim()
      .replace(/^[-–—]+$/, '');
  return format.includes('%') ? `${Number((Number(cell.v) * 100).toPrecision(12))}%` : String(cell.v);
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
