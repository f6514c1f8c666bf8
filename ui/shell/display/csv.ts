import { formatInstant } from './instants.ts';

export type CsvCell = string | number | Date | null | undefined;

/** Offers the rows, the column titles first, as a file. */
export function downloadCsv(fileName: string, rows: readonly (readonly CsvCell[])[]) {
  const href = URL.createObjectURL(new Blob([toCsv(rows)], { type: 'text/csv;charset=utf-8' }));
  Object.assign(document.createElement('a'), { href, download: fileName }).click();
  setTimeout(() => URL.revokeObjectURL(href), 60_000); // the browser reads it after the click has returned
}

/** Without the byte-order mark a spreadsheet reads Arabic in the system's old encoding. */
export const toCsv = (rows: readonly (readonly CsvCell[])[]) =>
  `\uFEFF${rows.map(row => `${row.map(toField).join(',')}\r\n`).join('')}`;

function toField(cell: CsvCell) {
  const text = cell instanceof Date ? formatInstant(cell, 'yyyy-MM-dd HH:mm') : String(cell ?? '');
  const harmless = runsAsFormula(text) ? `'${text}` : text;
  return /[",;\t\r\n]/.test(harmless) ? `"${harmless.replaceAll('"', '""')}"` : harmless;
}

/** Names are typed by families, and a spreadsheet runs what begins like a formula. */
const runsAsFormula = (text: string) => /^\s*[=+\-@]/.test(text) && !/^[+-]\d+(\.\d+)?%?$/.test(text);
