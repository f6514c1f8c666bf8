import { type Language, translate } from '../../../common/texts.ts';
import { refuse } from '../../shell/data/errors.ts';
import { isolated } from '../../shell/display/format.ts';
import { type BulkImportConfig, listed } from './configs.ts';
import { type Chosen, findHead, headingReader, suggestColumns } from './headings.ts';
import type { FirstSheet, SheetLine } from './workbook.ts';

interface SheetColumn {
  place: number;
  /** The heading or, without one, the first text in the column, and the column's letter. */
  name: string;
}

export interface ImportSheet {
  lines: SheetLine[];
  /** The line with the headings. */
  head?: SheetLine;
  columns: SheetColumn[];
  chosen: Chosen;
  /** Warns that the file has other sheets, which aren't read. */
  ofSeveral?: string;
}

export async function parseImportFile(
  file: Blob,
  { columns: fields }: BulkImportConfig,
  language: Language,
): Promise<ImportSheet> {
  const { readFirstSheet, letterOf } = await import('./workbook.ts');
  const sheet = readFirstSheet(new Uint8Array(await file.arrayBuffer()));
  const { lines } = sheet;
  const fieldOf = headingReader(fields);
  const head = findHead(lines, fieldOf);
  if (lines.every(line => line === head)) refuse('bulk_import.err_empty_sheet');

  const texts = new Map<number, string>();
  for (const { cells } of head ? lines.slice(lines.indexOf(head)) : lines)
    for (const [place, text] of cells) if (!texts.has(place)) texts.set(place, text);
  const columns = [...texts]
    .sort(([one], [other]) => one - other)
    .map(([place, text]) => ({ place, name: `${text} · ${letterOf(place)}` }));
  const chosen = suggestColumns(head, fields, fieldOf);
  return { lines, head, columns, chosen, ofSeveral: warnOfOtherSheets(sheet, language) };
}

/** The name of the second sheet in our template. */
const ALLOWED_VALUES = (['ar', 'en'] as const).map(each => translate(each, 'bulk_import.allowed_values'));

function warnOfOtherSheets({ name, others }: FirstSheet, language: Language) {
  const unread = others.filter(other => !ALLOWED_VALUES.includes(other));
  const params = { sheet: isolated(name), others: listed(unread, language) };
  return unread.length ? translate(language, 'bulk_import.of_several', params) : undefined;
}
