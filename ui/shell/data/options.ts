import { useCallback } from 'react';
import { today } from '../../../common/day.ts';
import { useBranch } from '../contexts/branch.ts';
import type { Translate } from '../contexts/language.tsx';
import { isolated } from '../display/format.ts';
import type { Known } from '../display/tell-apart.ts';
import { orderBy } from './list.ts';

interface Titled {
  name: string;
  /** The name before anything was added. */
  ownName?: string;
}

type Choosable = Known & Titled & { id: string };

/** For a select, which uses `known` to tell records with the same name apart. */
export const optionOf = (record: Choosable) => ({
  value: record.id,
  label: record.name,
  name: record.ownName ?? record.name,
  known: record,
});

/** For a select: each record once, sorted by name. */
export function optionsByName(records: readonly (Choosable | null)[]) {
  const known = new Map(records.flatMap(record => (record ? [[record.id, optionOf(record)]] : [])));
  return [...known.values()].sort(orderBy(({ label }) => label));
}

interface OfBranch extends Titled {
  branch?: { name: string } | null;
}

/**
 * Adds its branch to a group's name if the centre has several: "Physics 1 · Dokki". For wherever groups of several
 * branches can stand together; a screen that is `filtered` shows only those of the branch that was chosen, if any.
 */
export function useWithBranch({ filtered = false } = {}) {
  const { branches, branchFilter } = useBranch();
  const isMixed = branches.length > 1 && !(filtered && branchFilter);
  return useCallback(
    <G extends OfBranch>(group: G): G =>
      isMixed && group.branch
        ? { ...group, ownName: group.name, name: `${group.name} · ${isolated(group.branch.name)}` }
        : group,
    [isMixed],
  );
}

interface OfTerm extends Titled {
  semester?: { endDate: string } | null;
}

const isOver = ({ semester }: OfTerm) => Boolean(semester && semester.endDate < today());

/** The group's name, with a note if its term is over. */
export const joinedName = (group: OfTerm, t: Translate) =>
  isOver(group) ? `${group.name} · ${isolated(t('common.term_over'))}` : group.name;

/** Puts the groups whose term is over last. */
export const endedLast = <G extends OfTerm>(groups: readonly G[], t: Translate) =>
  groups
    .map((group): G => ({ ...group, ownName: group.ownName ?? group.name, name: joinedName(group, t) }))
    .sort((a, b) => Number(isOver(a)) - Number(isOver(b)));

/** Options that are shown as they are stored. */
export const plainOptions = (...values: string[]) => values.map(value => ({ value, label: value }));
