import type { Person, Recognized } from '../../../host/lib/import/recognize.ts';
import type { VerticalT } from '../../shell/contexts/language.tsx';
import { orderBy } from '../../shell/data/list.ts';
import { listTraits } from '../../shell/display/format.ts';
import type { ParsedRow } from './rows.ts';

export interface PreviewRow extends ParsedRow {
  isKnown?: boolean;
  /** The stored person; if `isKnown` is false, those who may be the same person. */
  people?: Person[];
  /** An earlier row that says the same, or may be the same child. */
  repeats?: ParsedRow;
}

export const isFaulty = (row: ParsedRow) => row.errors.length > 0;

/** `found` only has the rows without errors. */
export function withFound(rows: ParsedRow[], found: Recognized['rows'] = []): PreviewRow[] {
  const sound = rows.filter(row => !isFaulty(row));
  const marked = new Map(
    found.map(({ repeats, ...row }, i) => [sound[i], { ...row, repeats: sound[repeats ?? -1] }]),
  );
  return rows.map(row => ({ ...row, ...marked.get(row) }));
}

/** In the order of the preview: first the rows about which the user has to decide. */
const DOUBTS = ['may_be', 'is_lone', 'is_mistyped', 'repeats', 'is_known', undefined] as const;

export function doubtOf({
  isKnown,
  people,
  repeats,
  isLone,
  isMistyped,
}: PreviewRow): (typeof DOUBTS)[number] {
  if (isKnown) return 'is_known';
  if (people?.length) return 'may_be';
  if (repeats !== undefined) return 'repeats';
  if (isMistyped) return 'is_mistyped';
  return isLone && 'is_lone';
}

/** The row exists already, or may exist. Hidden rows are counted apart. */
export const isDouble = ({ isHidden, isKnown, people, repeats }: PreviewRow) =>
  !isHidden && Boolean(isKnown || people?.length || repeats);

/**
 * A child who is there already would be there twice: his new grade is entered on his own page. Several groups can have
 * the same name, subject, teacher and semester.
 */
export const canBeTicked = (row: PreviewRow) => !isFaulty(row) && !(row.isKnown && row.people);

/**
 * First the rows with errors: a list that is imported again can have hundreds that exist already. Hidden rows come last.
 */
export const doubtfulFirst = orderBy((row: PreviewRow) => {
  if (row.isHidden) return undefined;
  return isFaulty(row) ? -1 : DOUBTS.indexOf(doubtOf(row));
});

/** A large centre can have dozens of students called أحمد محمد. */
const MOST_NAMED = 3;

/** In a long list, the earlier row is far away. */
const personIn = ({ values }: ParsedRow): Person => ({
  name: values.full_name ?? values.name ?? '',
  grade: values.grade,
  phone: values.parent_phone || values.phone,
});

/** "May be: شيماء محمد · أولى ثانوي · 01001234567" */
export function describeDoubt(row: PreviewRow, t: VerticalT) {
  const doubt = doubtOf(row);
  if (!doubt) return '';
  const { repeats } = row;
  const people = doubt === 'repeats' && repeats ? [personIn(repeats)] : (row.people ?? []);
  const named = people.slice(0, MOST_NAMED).map(({ name, grade, phone }) => listTraits(name, grade, phone));
  const others = people.length - named.length;
  if (others > 0) named.push(t('bulk_import.more_failures', { count: others }));
  const said = t(`bulk_import.${doubt}`, { row: repeats?.rowNum ?? 0 });
  return named.length ? `${said}: ${named.join(t('bulk_import.check.comma'))}` : said;
}
