import { choiceOf } from '../../../common/import-rules.ts';
import { LONGEST_TEXT } from '../../../common/input.ts';
import { fold } from '../../../common/search.ts';
import { type Language, translate } from '../../../common/texts.ts';
import { refuse } from '../../shell/data/errors.ts';
import { type BulkImportConfig, columnLabel, type ImportColumn } from './configs.ts';
import { HEADED_ROWS } from './split-text.ts';
import type { SheetCell, SheetLine } from './workbook.ts';

export interface ParsedRow {
  rowNum: number;
  values: Record<string, string>;
  /** At most one for each column. */
  errors: string[];
}

export interface ParsedSheet {
  rows: ParsedRow[];
  /** No row near the top heads any column. */
  lacksHeaders: boolean;
  /** The headers whose columns are not read. */
  ignored: string[];
}

/** Headers are the same however they are spelt, spaced or punctuated. */
const keyOf = (header: string) => fold(header).replace(/[^\p{L}\p{N}]/gu, '');

export async function parseImportFile(
  file: Blob,
  { columns }: BulkImportConfig,
  language: Language,
): Promise<ParsedSheet> {
  const headed = (namesOf: (column: ImportColumn) => string[]) =>
    new Map(columns.flatMap(column => namesOf(column).map(name => [keyOf(name), column] as const)));
  const byOwnHeader = headed(({ key, label, labelAr }) => [key, label, labelAr]);
  const byHeader = new Map([...headed(({ alsoHeaded = [] }) => alsoHeaded), ...byOwnHeader]);
  const countHeaders = (cells: string[]) =>
    new Set(cells.flatMap(cell => byHeader.get(keyOf(cell)) ?? [])).size;

  const { readFirstSheet, letterOf } = await import('./workbook.ts');
  const lines =
    readFirstSheet(new Uint8Array(await file.arrayBuffer()), countHeaders) ??
    refuse('bulk_import.err_no_sheets');
  const counts = lines
    .slice(0, HEADED_ROWS)
    .map(({ cells }) => countHeaders([...cells.values()].map(cell => cell.text)));
  const most = Math.max(0, ...counts);
  const [head, ...rows] = lines.slice(counts.indexOf(most));
  if (!head || rows.length === 0) refuse('bulk_import.err_empty_sheet');

  const places = new Map<ImportColumn, number>();
  const headers = [...head.cells].sort(([one], [other]) => one - other);
  // A column's own name counts for more than "Name" or "Mobile" beside it.
  for (const named of [byHeader, byOwnHeader]) {
    const seen = new Set<string>();
    for (const [place, { text }] of headers) {
      const column = named.get(keyOf(text));
      const isFree = column && (named === byOwnHeader || !places.has(column));
      if (isFree && !seen.has(text)) places.set(column, place);
      seen.add(text);
    }
  }

  /** Long lists have their headers once more above each class. */
  function isHead({ cells }: SheetLine) {
    const read = [...places].filter(([, place]) => cells.has(place));
    return (
      read.length > 0 &&
      read.every(([column, place]) => byHeader.get(keyOf(cells.get(place)?.text ?? '')) === column)
    );
  }

  const filled = new Set(rows.flatMap(({ cells }) => [...cells.keys()]));
  for (const place of places.values()) filled.delete(place);
  return {
    rows: rows.filter(line => !isHead(line)).map(line => parseRow(line, columns, places, language)),
    lacksHeaders: most === 0,
    ignored: [...filled].sort((a, b) => a - b).map(place => head.cells.get(place)?.text ?? letterOf(place)),
  };
}

function parseRow(
  { rowNum, cells }: SheetLine,
  columns: ImportColumn[],
  places: Map<ImportColumn, number>,
  language: Language,
): ParsedRow {
  const values: ParsedRow['values'] = {};
  const errors = columns.flatMap(column => {
    const place = places.get(column);
    const { text, isDate, until = -1 }: SheetCell = cells.get(place ?? -1) ?? { text: '' };
    const value = column.normalize?.(text) ?? text;
    if (place !== undefined) values[column.key] = value;
    const label = columnLabel(column, language);
    if (isDate && !column.isRemark) return translate(language, 'bulk_import.check.date', { label });
    const isCaption =
      column.required && [...places.values()].some(other => other > Number(place) && other <= until);
    if (isCaption) return translate(language, 'bulk_import.check.total');
    return faultOf(value, column, language) ?? [];
  });
  return { rowNum, values, errors };
}

function faultOf(value: string, column: ImportColumn, language: Language) {
  const { required, validate, options } = column;
  const label = columnLabel(column, language);
  if (!value) return required ? translate(language, 'bulk_import.check.required', { label }) : undefined;
  if (value.length > LONGEST_TEXT) return translate(language, 'bulk_import.check.too_long', { label });
  if (options && !choiceOf(options, value)) {
    const list = options.join(translate(language, 'bulk_import.check.comma'));
    return translate(language, 'bulk_import.check.one_of', { label, options: list });
  }
  const fault = validate?.(value);
  return fault && translate(language, fault);
}
