import { today } from '../../../common/day.ts';
import type { VerticalT } from '../contexts/language.tsx';
import { isolated } from '../display/format.ts';
import { formatDay } from '../display/instants.ts';
import { type Known, withBranch } from '../display/tell-apart.ts';
import { orderBy } from './list.ts';

type Choosable = Known & { id: string; name: string; ownName?: string; last?: boolean };

/** For a select, which uses `known` to tell records with the same name apart. */
export function optionOf(record: Choosable) {
  const { name: label, ownName: name } = withBranch(record);
  return { value: record.id, label, name, known: record, last: record.last };
}

/** For a select: each record once, sorted by name. */
export function optionsByName(records: readonly (Choosable | null)[]) {
  const known = new Map(records.flatMap(record => (record ? [[record.id, optionOf(record)]] : [])));
  return [...known.values()].sort(orderBy(({ label }) => label));
}

interface OfTerm {
  semester?: { startDate: string; endDate: string } | null;
}

export const isOver = ({ semester }: OfTerm) => Boolean(semester && semester.endDate < today());
const isAhead = ({ semester }: OfTerm) => Boolean(semester && semester.startDate > today());

/** The last day of the running term, if somebody leaves the group for one whose term hasn't begun. */
export const leavesBefore = (from: OfTerm, to: OfTerm) =>
  isOver(from) || isAhead(from) || !isAhead(to) ? undefined : from.semester?.endDate;

/** The group's name, with a note if its term is over or hasn't begun. */
export function joinedName(group: OfTerm & { name: string }, t: VerticalT) {
  const { name, semester } = group;
  if (isOver(group)) return `${name} · ${isolated(t('common.term_over'))}`;
  if (!semester || !isAhead(group)) return name;
  return `${name} · ${isolated(t('common.term_begins', { date: formatDay(semester.startDate) }))}`;
}

/** The running groups come first, and those whose term is over last. */
export const byTerm = (a: OfTerm, b: OfTerm) =>
  Number(isOver(a)) - Number(isOver(b)) || Number(isAhead(a)) - Number(isAhead(b));

/**
 * Sorted `byTerm`, with their joined names. Those whose term is over are found after the others: whoever types "Physics"
 * means the running group, also if it is called "Physics 2".
 */
export const endedLast = <G extends OfTerm & { name: string }>(groups: readonly G[], t: VerticalT) =>
  groups
    .map(group => ({ ...group, ownName: group.name, name: joinedName(group, t), last: isOver(group) }))
    .sort(byTerm);

/** Options that are shown as they are stored. */
export const plainOptions = (...values: string[]) => values.map(value => ({ value, label: value }));
