import { fold } from '../../../common/search.ts';
import type { ImportColumn } from './configs.ts';
import type { SheetLine } from './workbook.ts';

/** The positions of each field's columns in the sheet. The second is used in rows where the first has no valid value. */
export type Chosen = Record<string, number[]>;

/** Spelling variants, blanks and punctuation don't count. */
const keyOf = (text: string) => fold(text).replace(/[^\p{L}\p{N}]/gu, '');

/** All headings for a field, the best first. One that is there twice has its last place. */
const headingsOf = ({ key, label, labelAr, alsoHeaded = [] }: ImportColumn) =>
  [key, label, labelAr, ...alsoHeaded].map(keyOf);

type FieldOf = ReturnType<typeof headingReader>;

/** Returns a function that finds the field for a heading. */
export function headingReader(fields: ImportColumn[]) {
  const byName = new Map(fields.flatMap(field => headingsOf(field).map(name => [name, field])));
  return (heading = '') => byName.get(keyOf(heading));
}

/** The line with the most known headings. Some lists have no headings. */
export function findHead(lines: SheetLine[], fieldOf: FieldOf) {
  let head: SheetLine | undefined;
  let most = 0;
  for (const line of lines) {
    const count = [...line.cells.values()].filter(fieldOf).length;
    if (count > most) [head, most] = [line, count];
  }
  return head;
}

/** The columns with known headings, up to a second column of names: there another list begins. */
export function suggestColumns(
  head: SheetLine | undefined,
  fields: ImportColumn[],
  fieldOf: FieldOf,
): Chosen {
  const headed = [...(head?.cells ?? [])]
    .sort(([one], [other]) => one - other)
    .map(([place, text]) => ({ place, heading: keyOf(text), field: fieldOf(text) }));
  const [, second] = headed.filter(({ field }) => field === fields[0]);
  const own = second ? headed.slice(0, headed.indexOf(second)) : headed;
  return Object.fromEntries(
    fields.map(field => {
      const headings = headingsOf(field);
      const places = own
        .filter(one => one.field === field)
        .sort((one, other) => headings.lastIndexOf(one.heading) - headings.lastIndexOf(other.heading))
        .map(({ place }) => place);
      return [field.key, places.slice(0, field.hasSecond ? 2 : 1)];
    }),
  );
}
