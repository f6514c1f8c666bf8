import { formatInstant } from './instants.ts';

type CsvCell = string | number | Date | null | undefined;

export type CsvRows = readonly (readonly CsvCell[])[];

type CsvColumn<Row> = readonly [title: string, cellOf: (row: Row) => CsvCell];

/** The titles, and a line for each row. Columns that are `false` are left out. */
export function sheetOf<Row>(rows: readonly Row[], columns: readonly (CsvColumn<Row> | false)[]): CsvRows {
  const shown = columns.filter(column => column !== false);
  return [shown.map(([title]) => title), ...rows.map(row => shown.map(([, cellOf]) => cellOf(row)))];
}

/** Begins with a byte-order mark, without which spreadsheets garble Arabic. */
export const toCsv = (rows: CsvRows, separator: string) =>
  `\uFEFF${rows.map(row => `${row.map(toField).join(separator)}\r\n`).join('')}`;

function toField(cell: CsvCell) {
  const shown = cell instanceof Date ? formatInstant(cell, 'yyyy-MM-dd HH:mm') : String(cell ?? '');
  const text = shown.replace(/[\u2060\u2066-\u2069]/g, ''); // invisible marks would break searches in the sheet
  const harmless = runsAsFormula(text) ? `'${text}` : text;
  return /[",;|\t\r\n]/.test(harmless) ? `"${harmless.replaceAll('"', '""')}"` : harmless;
}

/** Families type names into forms, and a spreadsheet would run a name such as "=HYPERLINK(…)". */
const runsAsFormula = (text: string) => /^\s*[=+\-@]/.test(text) && !/^[+-]\d+(\.\d+)?%?$/.test(text);
