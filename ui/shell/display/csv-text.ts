import { formatInstant } from './instants.ts';

export type CsvCell = string | number | Date | null | undefined;

export type CsvRows = readonly (readonly CsvCell[])[];

type CsvColumn<Row> = readonly [title: string, cellOf: (row: Row) => CsvCell];

/** The titles and a line for each row. A column may be `false`, which leaves it out. */
export function sheetOf<Row>(rows: readonly Row[], columns: readonly (CsvColumn<Row> | false)[]): CsvRows {
  const shown = columns.filter(column => column !== false);
  return [shown.map(([title]) => title), ...rows.map(row => shown.map(([, cellOf]) => cellOf(row)))];
}

/** Without the byte-order mark a spreadsheet reads Arabic in the system's old encoding. */
export const toCsv = (rows: CsvRows, separator: string) =>
  `\uFEFF${rows.map(row => `${row.map(toField).join(separator)}\r\n`).join('')}`;

function toField(cell: CsvCell) {
  const shown = cell instanceof Date ? formatInstant(cell, 'yyyy-MM-dd HH:mm') : String(cell ?? '');
  const text = shown.replace(/[\u2060\u2066-\u2069]/g, ''); // a sheet searches and compares its cells
  const harmless = runsAsFormula(text) ? `'${text}` : text;
  return /[",;|\t\r\n]/.test(harmless) ? `"${harmless.replaceAll('"', '""')}"` : harmless;
}

/** Names are typed by families, and a spreadsheet runs what begins like a formula. */
const runsAsFormula = (text: string) => /^\s*[=+\-@]/.test(text) && !/^[+-]\d+(\.\d+)?%?$/.test(text);
