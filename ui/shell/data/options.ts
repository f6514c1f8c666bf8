import { today } from '../../../common/day.ts';
import type { Translate } from '../contexts/language.tsx';
import { isolated } from '../display/format.ts';
import { type Known, withBranch } from '../display/tell-apart.ts';
import { orderBy } from './list.ts';

type Choosable = Known & { id: string; name: string };

/** For a select, which uses `known` to tell records with the same name apart. */
export const optionOf = (record: Choosable) => ({
  value: record.id,
  label: withBranch(record).name,
  name: record.name,
  known: record,
});

/** For a select: each record once, sorted by name. */
export function optionsByName(records: readonly (Choosable | null)[]) {
  const known = new Map(records.flatMap(record => (record ? [[record.id, optionOf(record)]] : [])));
  return [...known.values()].sort(orderBy(({ label }) => label));
}

interface OfTerm {
  name: string;
  semester?: { endDate: string } | null;
}

const isOver = ({ semester }: OfTerm) => Boolean(semester && semester.endDate < today());

/** The group's name, with a note if its term is over. */
export const joinedName = (group: OfTerm, t: Translate) =>
  isOver(group) ? `${group.name} · ${isolated(t('common.term_over'))}` : group.name;

/** Puts the groups whose term is over last. */
export const endedLast = <G extends OfTerm>(groups: readonly G[], t: Translate) =>
  groups
    .map((group): G => ({ ...group, name: joinedName(group, t) }))
    .sort((a, b) => Number(isOver(a)) - Number(isOver(b)));

/** Options that are shown as they are stored. */
export const plainOptions = (...values: string[]) => values.map(value => ({ value, label: value }));
