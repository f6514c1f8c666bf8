import { choiceOf } from '../../../common/import-rules.ts';
import { LONGEST_TEXT } from '../../../common/input.ts';
import { plain } from '../../../common/search.ts';
import { type Language, translate } from '../../../common/texts.ts';
import { columnLabel, type ImportColumn } from './configs.ts';
import { type Chosen, headingReader } from './headings.ts';
import type { ImportSheet } from './sheet.ts';
import words from './words.json' with { type: 'json' };
import type { SheetLine } from './workbook.ts';

export interface ParsedRow {
  rowNum: number;
  values: Record<string, string>;
  /** At most one for each column. */
  errors: string[];
}

export function readRows(
  { lines, head, chosen }: ImportSheet,
  fields: ImportColumn[],
  language: Language,
): ParsedRow[] {
  const fieldOf = headingReader(fields);
  const [name] = fields;
  const namesIn = ({ cells }: SheetLine) => cells.get(chosen[name?.key ?? '']?.[0] ?? -1)?.text;
  const heading = head && namesIn(head);
  /** Long lists repeat the headings above each class. */
  const isHead = (line: SheetLine) => {
    const text = namesIn(line);
    return line === head || (text !== undefined && (text === heading || fieldOf(text) === name));
  };
  // The list begins at its first headings. `head` may be further down, where more headings are known.
  return lines
    .slice(lines.findIndex(isHead) + 1)
    .filter(line => !isHead(line))
    .map(line => readRow(line, fields, chosen, language));
}

function readRow(line: SheetLine, fields: ImportColumn[], chosen: Chosen, language: Language): ParsedRow {
  const values: ParsedRow['values'] = {};
  const errors = fields.flatMap(field => {
    const places = chosen[field.key] ?? [];
    const cells = places.flatMap(place => {
      const cell = line.cells.get(place);
      return cell ? { ...cell, place, value: field.normalize?.(cell.text) ?? cell.text } : [];
    });
    const cell = cells.find(({ value }) => value);
    const value = cell?.value ?? '';
    if (places.length) values[field.key] = value;

    const label = columnLabel(field, language);
    if (cell?.isDate && !field.isRemark) return translate(language, 'bulk_import.check.date', { label });
    const isMergedTitle = Object.values(chosen)
      .flat()
      .some(place => cell && place > cell.place && place <= Number(cell.until));
    if (field.required && (isMergedTitle || (field.isPerson && isNobody(value, line))))
      return translate(language, 'bulk_import.check.total');
    return faultOf(value, field, language) ?? [];
  });
  return { rowNum: line.rowNum, values, errors };
}

const beginsWith = (openings: string[]) => {
  const pattern = new RegExp(`^(?:${openings.map(plain).join('|')})(?!\\p{L})`, 'u');
  return (text: string) => pattern.test(plain(text));
};
const isClosing = beginsWith(words.closings);
const isCaption = beginsWith(words.captions);

/** True for totals, signatures and captions, such as "الإجمالي | 152", "توقيع المسئول: ....." and "الصف الثاني". */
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
