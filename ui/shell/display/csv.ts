import { LIST_SEPARATOR } from '../data/addresses.ts';
import { type CsvRows, toCsv } from './csv-text.ts';

/** The first row has the column titles. */
export function downloadCsv(fileName: string, rows: CsvRows) {
  const csv = new Blob([toCsv(rows, LIST_SEPARATOR)], { type: 'text/csv;charset=utf-8' });
  const href = URL.createObjectURL(csv);
  Object.assign(document.createElement('a'), { href, download: fileName }).click();
  setTimeout(() => URL.revokeObjectURL(href), 60_000); // the browser reads it after the click has returned
}
