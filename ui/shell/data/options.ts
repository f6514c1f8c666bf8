import { orderBy } from './list.ts';

/** The choices of a select: each record once, by name. */
export function optionsByName(records: readonly ({ id: string; name: string } | null)[]) {
  const names = new Map(records.flatMap(record => (record ? [[record.id, record.name]] : [])));
  return Array.from(names, ([value, label]) => ({ value, label })).sort(orderBy(({ label }) => label));
}

/** Choices that read as they are stored. */
export const plainOptions = (...values: string[]) => values.map(value => ({ value, label: value }));
