import { formatInstant } from './instants.ts';

export type CsvCell = string | number | Date | null | undefined;

export type CsvRows = readonly (readonly CsvCell[])[];

/** Without the byte-order mark a spreadsheet reads Arabic in the system's old encoding. */
export const toCsv = (rows: CsvRows, separator: string) =>
  `\uFEFF${rows.map(row => `${row.map(toField).join(separator)}\r\n`).join('')}`;

function toField(cell: CsvCell) {
  const text = cell instanceof Date ? formatInstant(cell, 'yyyy-MM-dd HH:mm') : String(cell ?? '');
  const harmless = runsAsFormula(text) ? `'${text}` : text;
  return /[",;|\t\r\n]/.test(harmless) ? `"${harmless.replaceAll('"', '""')}"` : harmless;
}

/** Names are typed by families, and a spreadsheet runs what begins like a formula. */
const runsAsFormula = (text: string) => /^\s*[=+\-@]/.test(text) && !/^[+-]\d+(\.\d+)?%?$/.test(text);
