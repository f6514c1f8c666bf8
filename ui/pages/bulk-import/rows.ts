import { choiceOf } from '../../../common/import-rules.ts';
import { LONGEST_TEXT } from '../../../common/input.ts';
import { plain } from '../../../common/search.ts';
import { type Language, translate } from '../../../common/texts.ts';
import { columnLabel, type ImportColumn } from './configs.ts';
import words from './words.json' with { type: 'json' };
import type { SheetCell, SheetLine } from './workbook.ts';

export interface ParsedRow {
  rowNum: number;
  values: Record<string, string>;
  /** At most one for each column. */
  errors: string[];
}

/** Where the columns stand, the likeliest place first. */
export type Places = Map<ImportColumn, number[]>;

export const cellValue = ({ normalize }: ImportColumn, { text }: SheetCell = { text: '' }) =>
  normalize?.(text) ?? text;

/** The places whose cells it has read go into `taken`. */
export function readRow(
  line: SheetLine,
  columns: ImportColumn[],
  places: Places,
  taken: Set<number>,
  language: Language,
): ParsedRow {
  const values: ParsedRow['values'] = {};
  const errors = columns.flatMap(column => {
    const cells = (places.get(column) ?? []).flatMap(place => {
      const cell = line.cells.get(place);
      return cell ? { ...cell, place, value: cellValue(column, cell) } : [];
    });
    const filled = cells.filter(({ value }) => value);
    const preferred = filled.length > 1 && filled.find(({ value }) => column.prefers?.(value));
    const best = preferred || filled[0];
    const read = column.isRemark ? filled : filled.filter(cell => cell === best);
    for (const cell of cells) if (!cell.value || read.includes(cell)) taken.add(cell.place);
    const value = read.map(cell => cell.value).join('\n');
    if (places.has(column)) values[column.key] = value;

    const label = columnLabel(column, language);
    if (best?.isDate && !column.isRemark) return translate(language, 'bulk_import.check.date', { label });
    const isAcross = [...places.values()]
      .flat()
      .some(place => best && place > best.place && place <= Number(best.until));
    if (column.required && (isAcross || (column.isPerson && isNobody(value, line))))
      return translate(language, 'bulk_import.check.total');
    return faultOf(value, column, language) ?? [];
  });
  return { rowNum: line.rowNum, values, errors };
}

const beginsWith = (openings: string[]) => {
  const pattern = new RegExp(`^(?:${openings.map(plain).join('|')})(?!\\p{L})`, 'u');
  return (text: string) => pattern.test(plain(text));
};
const isClosing = beginsWith(words.closings);
const isCaption = beginsWith(words.captions);

/** "الإجمالي | 152" and "توقيع المسئول: ....." end a list, wherever in their line they begin. */
function isNobody(name: string, { cells }: SheetLine) {
  const start = cells.get(Math.min(...cells.keys()))?.text ?? '';
  return isClosing(start) || isClosing(name) || isCaption(name) || (name !== '' && !/\p{L}/u.test(name));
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
