import { choiceOf } from '../../../common/import-rules.ts';
import { type Language, translate } from '../../../common/texts.ts';
import { refuse } from '../../shell/data/errors.ts';
import { type BulkImportConfig, columnLabel, type ImportColumn } from './configs.ts';

export interface ParsedRow {
  rowNum: number;
  values: Record<string, string>;
  /** At most one for each column. */
  errors: string[];
}

export async function parseImportFile(
  file: Blob,
  { columns }: BulkImportConfig,
  language: Language,
): Promise<ParsedRow[]> {
  const { readFirstSheet } = await import('./workbook.ts');
  const [head, ...lines] =
    readFirstSheet(new Uint8Array(await file.arrayBuffer())) ?? refuse('bulk_import.err_no_sheets');
  if (!head || lines.length === 0) refuse('bulk_import.err_empty_sheet');

  const placed = head.cells.flatMap((header, place) => {
    const column = columns.find(({ key, label, labelAr }) => choiceOf([key, label, labelAr], header));
    return column && head.cells.indexOf(header) === place ? [{ column, place }] : [];
  });
  return lines.map(({ rowNum, cells }) => {
    const values: ParsedRow['values'] = {};
    for (const { column, place } of placed) {
      const cell = cells[place] ?? '';
      values[column.key] = column.normalize?.(cell) ?? cell;
    }
    const errors = columns.flatMap(column => faultOf(values[column.key], column, language) ?? []);
    return { rowNum, values, errors };
  });
}

function faultOf(value: string | undefined, column: ImportColumn, language: Language) {
  const { required, validate, options } = column;
  const label = columnLabel(column, language);
  if (!value) return required ? translate(language, 'bulk_import.check.required', { label }) : undefined;
  if (options && !choiceOf(options, value)) {
    const list = options.join(translate(language, 'bulk_import.check.comma'));
    return translate(language, 'bulk_import.check.one_of', { label, options: list });
  }
  const fault = validate?.(value);
  return fault && translate(language, fault);
}
