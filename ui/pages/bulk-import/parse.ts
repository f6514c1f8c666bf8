import { type Language, translate } from '../../../common/texts.ts';
import { Refusal, refuse } from '../../shell/data/errors.ts';
import { isolated } from '../../shell/display/format.ts';
import { type BulkImportConfig, columnLabel, type ImportColumn, listed } from './configs.ts';
import { countHeaded, findHead, type Headings, headingReader, VAGUE } from './headings.ts';
import { cellValue, type ParsedRow, type Places, readRow } from './rows.ts';
import type { FirstSheet, SheetLine } from './workbook.ts';

export interface ParsedSheet {
  rows: ParsedRow[];
  /** Says which of several sheets it is. */
  ofSeveral?: string;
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
  const sheet =
    readFirstSheet(new Uint8Array(await file.arrayBuffer()), cells => countHeaded(cells, read)) ??
    refuse('bulk_import.err_no_sheets');
  const { lines } = sheet;
  const ofSeveral = tellSheets(sheet, language);

  const { at, headings, lacks } = findHead(lines, columns, read) ?? refuse('bulk_import.err_empty_sheet');
  if (lacks.length > 0) {
    const missing = lacks.map(column => columnLabel(column, language));
    const params = { columns: listed(missing, language) };
    throw new Refusal({ key: 'bulk_import.lacks_columns', params, lines: ofSeveral ? [ofSeveral] : [] });
  }

  const name = columns.find(({ required }) => required);
  const namePlaces = [...headings].filter(([, { column }]) => column === name).map(([place]) => place);
  /** Long lists have the headings once more above each class. */
  const repeatsHead = ({ cells }: SheetLine) =>
    namePlaces.some(place => read(cells.get(place)?.text ?? '')?.column === name);
  const body = lines.slice(at + 1).filter(line => !repeatsHead(line));
  if (body.length === 0) refuse('bulk_import.err_empty_sheet');

  const places = placesOf(headings, body);
  const taken = new Set<number>();
  const rows = body.map(line => readRow(line, columns, places, taken, language));

  const left = new Set(body.flatMap(({ cells }) => [...cells.keys()])).difference(taken);
  const isPhone = columns.find(({ prefers }) => prefers)?.prefers;
  const holdsPhones = (place: number) =>
    !headings.has(place) && body.some(({ cells }) => isPhone?.(cells.get(place)?.text ?? ''));
  const phones = new Set([...left].filter(holdsPhones));
  const headingsOf = (unread: Set<number>) =>
    [...unread]
      .sort((one, other) => one - other)
      .map(place => lines[at]?.cells.get(place)?.text ?? letterOf(place));
  return { rows, ofSeveral, ignored: headingsOf(left.difference(phones)), ignoredPhones: headingsOf(phones) };
}

/** The second sheet of our own template. */
const ALLOWED_VALUES = (['ar', 'en'] as const).map(each => translate(each, 'bulk_import.allowed_values'));

function tellSheets({ name = '', others }: FirstSheet, language: Language) {
  const unread = others.filter(other => !ALLOWED_VALUES.includes(other));
  const params = { sheet: isolated(name), others: listed(unread, language) };
  return unread.length ? translate(language, 'bulk_import.of_several', params) : undefined;
}

function placesOf(headings: Headings, body: SheetLine[]) {
  const places: Places = new Map();
  /** "رقم الطالب" above 1, 2 and 3, or above 20260001, is no phone. */
  const isFit = (column: ImportColumn, place: number) =>
    body.some(({ cells }) => {
      const value = cellValue(column, cells.get(place));
      return value && (column.prefers?.(value) ?? true);
    });
  const inOrder = [...headings].sort(([a, one], [b, other]) => one.rank - other.rank || a - b);
  for (const [place, { column, rank }] of inOrder) {
    if (rank < VAGUE || isFit(column, place)) places.set(column, [...(places.get(column) ?? []), place]);
  }
  return places;
}
