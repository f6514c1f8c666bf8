import type { Language } from '../../../common/texts.ts';
import { refuse } from '../../shell/data/errors.ts';
import { type BulkImportConfig, columnLabel, type ImportColumn, listed } from './configs.ts';
import { countHeaded, findHead, type Headings, headingReader, VAGUE } from './headings.ts';
import { cellValue, type ParsedRow, type Places, readRow } from './rows.ts';
import type { SheetLine } from './workbook.ts';

export interface ParsedSheet {
  rows: ParsedRow[];
  /** The headings of the columns that are not read. */
  ignored: string[];
  /** Those that stand above phone numbers, but don't say whose. */
  ignoredPhones: string[];
}

export async function parseImportFile(
  file: Blob,
  config: BulkImportConfig,
  language: Language,
): Promise<ParsedSheet> {
  const { columns } = config;
  const read = headingReader(config);
  const { readFirstSheet, letterOf } = await import('./workbook.ts');
  const lines =
    readFirstSheet(new Uint8Array(await file.arrayBuffer()), cells => countHeaded(cells, read)) ??
    refuse('bulk_import.err_no_sheets');
  const { at, headings, lacks } = findHead(lines, columns, read) ?? refuse('bulk_import.err_empty_sheet');
  const lacking = lacks.map(column => columnLabel(column, language));
  if (lacking.length > 0) refuse('bulk_import.lacks_columns', { columns: listed(lacking, language) });
  const body = lines.slice(at + 1).filter(line => !repeatsHead(line));
  if (body.length === 0) refuse('bulk_import.err_empty_sheet');

  /** Long lists have the headings once more above each class. */
  function repeatsHead({ cells }: SheetLine) {
    const name = columns.find(({ required }) => required);
    return [...headings].some(
      ([place, { column }]) => column === name && read(cells.get(place)?.text ?? '')?.column === name,
    );
  }

  const places = placesOf(headings, body);
  const taken = new Set<number>();
  const rows = body.map(line => readRow(line, columns, places, taken, language));

  const left = new Set(body.flatMap(({ cells }) => [...cells.keys()])).difference(taken);
  const isPhone = (place: number) =>
    !headings.has(place) &&
    columns.some(({ prefers }) => body.some(({ cells }) => prefers?.(cells.get(place)?.text ?? '')));
  const { phones = [], others = [] } = Object.groupBy(
    [...left].sort((one, other) => one - other),
    place => (isPhone(place) ? 'phones' : 'others'),
  );
  const headingOf = (place: number) => lines[at]?.cells.get(place)?.text ?? letterOf(place);
  return { rows, ignored: others.map(headingOf), ignoredPhones: phones.map(headingOf) };
}

function placesOf(headings: Headings, body: SheetLine[]) {
  const places: Places = new Map();
  /** "رقم الطالب" above 1, 2 and 3 is no phone. */
  const isFit = (column: ImportColumn, place: number) =>
    body.some(({ cells }) => {
      const value = cellValue(column, cells.get(place));
      return value && !column.validate?.(value);
    });
  for (const [place, { column, rank }] of [...headings].sort(
    ([a, one], [b, other]) => one.rank - other.rank || a - b,
  )) {
    if (rank < VAGUE || isFit(column, place)) places.set(column, [...(places.get(column) ?? []), place]);
  }
  return places;
}
