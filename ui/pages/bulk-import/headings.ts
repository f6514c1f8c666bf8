import { fold } from '../../../common/search.ts';
import type { BulkImportConfig, ImportColumn } from './configs.ts';
import { HEADED_ROWS } from './split-text.ts';
import type { SheetLine } from './workbook.ts';

/** The column that a heading means. Where several mean the same one, the lowest rank comes first. */
interface Heading {
  column: ImportColumn;
  rank: number;
}

const OWN_NAME = 0;
const CLEAR = 1;
export const VAGUE = 2;

export type ReadHeading = ReturnType<typeof headingReader>;

/** Names of columns are the same however they are spelt, spaced or punctuated. */
const keyOf = (text: string) => fold(text).replace(/[^\p{L}\p{N}]/gu, '');

/** Understands a heading with what stands above it: "ولي الأمر" above "الاسم" and "الموبايل". */
export function headingReader({ columns, meaningOf }: BulkImportConfig) {
  const named = (namesOf: (column: ImportColumn) => string[]) =>
    new Map(columns.flatMap(column => namesOf(column).map(name => [keyOf(name), column] as const)));
  const byOwnName = named(({ key, label, labelAr }) => [key, label, labelAr]);
  const byOtherName = named(({ alsoHeaded = [] }) => alsoHeaded);

  return (text: string, above = ''): Heading | undefined => {
    const own = byOwnName.get(keyOf(text));
    // Whoever stands above a remark, it is the same one.
    if (own && (!meaningOf || !above || own.isRemark)) return { column: own, rank: OWN_NAME };
    const other = byOtherName.get(keyOf(text));
    if (other) return { column: other, rank: CLEAR };
    const meaning = meaningOf?.(text, above);
    const column = columns.find(({ key }) => key === meaning?.key);
    return column && { column, rank: meaning?.isVague ? VAGUE : CLEAR };
  };
}

/** How many columns a row's cells head. */
export const countHeaded = (cells: string[], read: ReadHeading) =>
  new Set(cells.flatMap(cell => read(cell)?.column ?? [])).size;

/** By the places of their columns. */
export type Headings = Map<number, Heading>;

interface Head {
  at: number;
  headings: Headings;
  /** The required columns that it doesn't head. */
  lacks: ImportColumn[];
}

/** The line that heads all required columns, and what it says with the one above it; where none does, the likeliest. */
export function findHead(lines: SheetLine[], columns: ImportColumn[], read: ReadHeading): Head | undefined {
  const heads: Head[] = [];
  for (const [at, line] of lines.slice(0, HEADED_ROWS).entries()) {
    const headings = readLine(line, lines[at - 1], read);
    const former = heads.at(-1);
    if (former?.lacks.length === 0 && headings.size > 0) {
      for (const [place, heading] of former.headings)
        if (!line.cells.has(place)) headings.set(place, heading);
    }
    const headed = new Set([...headings.values()].map(({ column }) => column));
    heads.push({ at, headings, lacks: columns.filter(column => column.required && !headed.has(column)) });
  }

  const whole = heads.filter(({ lacks }) => lacks.length === 0);
  // A title such as "أسماء الطلاب" stands alone in its line.
  let found = whole.find(({ at }) => Number(lines[at]?.cells.size) > 1) ?? whole[0];
  for (const next of whole) if (next.at - 1 === found?.at) found = next;
  return found ?? heads.sort((one, other) => other.headings.size - one.headings.size)[0];
}

function readLine(line: SheetLine, above: SheetLine | undefined, read: ReadHeading) {
  const upper = [...(above?.cells ?? [])];
  const headings: Headings = new Map();
  const names = new Set<string>();
  for (const [place, { text }] of [...line.cells].sort(([one], [other]) => one - other)) {
    const over = upper.find(([start, { until = start }]) => start <= place && place <= until);
    const heading = read(text, over?.[1].text);
    // With "الاسم" once more begins another list beside the first, whose phones are other people's.
    if (heading?.column.required && names.has(text)) break;
    if (heading?.column.required) names.add(text);
    if (heading) headings.set(place, heading);
  }
  return headings;
}
