import { choiceOf } from '../../../common/import-rules.ts';
import { LONGEST_TEXT } from '../../../common/input.ts';
import { isRealPhone, isValidOptionalPhone } from '../../../common/phone.ts';
import { type Language, translate } from '../../../common/texts.ts';
import { columnLabel, type ImportColumn } from './configs.ts';
import { type Chosen, headingReader } from './headings.ts';
import type { ImportSheet } from './sheet.ts';
import type { SheetLine } from './workbook.ts';

export interface ParsedRow {
  rowNum: number;
  values: Record<string, string>;
  /** At most one for each column. */
  errors: string[];
  /** Only one cell is filled, unlike in most rows. It can be the total or a signature. */
  isLone?: true;
  /** A phone lacks a digit, or has one too many. */
  isMistyped?: true;
  /** In the sheet, by a filter for example. */
  isHidden?: boolean;
}

export function readRows(
  { lines, head, chosen }: ImportSheet,
  fields: ImportColumn[],
  language: Language,
): ParsedRow[] {
  const fieldOf = headingReader(fields);
  const [name] = fields;
  const place = chosen[name?.key ?? '']?.[0] ?? -1;
  const nameIn = ({ cells }: SheetLine) => cells.get(place);
  const heading = head && nameIn(head);
  /** Long lists repeat the headings above each class. */
  const isHead = (line: SheetLine) => {
    const text = nameIn(line);
    return line === head || (text !== undefined && (text === heading || fieldOf(text) === name));
  };
  // The list begins at its first headings. `head` may be further down, where more headings are known.
  const body = lines.slice(lines.findIndex(isHead) + 1).filter(line => !isHead(line));
  const isLone = ({ cells }: SheetLine) => cells.size === 1;
  const areMostLone = body.filter(isLone).length > body.length / 2;
  const rows: ParsedRow[] = [];
  for (const line of body) {
    const row = readRow(line, fields, chosen, language);
    const child = name?.isChild && line.merged.has(place) && rows.at(-1);
    if (child) addNumbers(child, row);
    else rows.push({ ...row, ...(!areMostLone && isLone(line) && { isLone: true }) });
  }
  for (const row of rows)
    if (!PHONES.every(key => isValidOptionalPhone(row.values[key]))) row.isMistyped = true;
  // A child can have several rows: of these, the shown one is the first, and the hidden ones repeat it.
  const { shown = [], hidden = [] } = Object.groupBy(rows, row => (row.isHidden ? 'hidden' : 'shown'));
  return [...shown, ...hidden];
}

const PHONES = ['parent_phone', 'phone'];

/** A number for which the child's record has no place is left out, as is a wrong one. */
function addNumbers({ values }: ParsedRow, below: ParsedRow) {
  if (below.errors.length) return;
  // One column can be chosen for both numbers.
  if (values.phone && values.phone === values.parent_phone) values.phone = '';
  for (const key of PHONES) {
    const number = below.values[key];
    const free = [key, ...PHONES].find(one => !values[one]);
    if (number && free && !PHONES.some(one => values[one] === number)) values[free] = number;
  }
}

function readRow(
  { rowNum, cells, isHidden }: SheetLine,
  fields: ImportColumn[],
  chosen: Chosen,
  language: Language,
): ParsedRow {
  const values: ParsedRow['values'] = {};
  const errors = fields.flatMap(field => {
    const places = chosen[field.key] ?? [];
    const texts = places.map(place => cells.get(place) ?? '');
    const filled = texts.map(text => field.normalize?.(text) ?? text).filter(Boolean);
    const sound = filled.filter(text => !field.validate?.(text));
    const value = (field.hasSecond && sound.find(isRealPhone)) || sound[0] || filled[0] || '';
    if (places.length) values[field.key] = value;
    return faultOf(value, field, language) ?? [];
  });
  return { rowNum, values, errors, isHidden };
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
