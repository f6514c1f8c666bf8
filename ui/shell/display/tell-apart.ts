import { fold } from '../../../common/search.ts';
import { isolated } from './format.ts';

/** What can part a record from others of its name, the most telling first: its grade, its term, its teacher. */
export type Parts = readonly (string | null | undefined)[];

interface Entry {
  label: string;
  apart?: Parts;
}

/** Entries of a list that read alike add to their labels what parts them, and no more than it takes. */
export function tellApart<E extends Entry>(entries: readonly E[]): readonly E[] {
  if (!entries.some(({ apart }) => apart)) return entries;
  const alike = Map.groupBy(entries, ({ label }) => fold(label));
  const places = new Map(Array.from(alike, ([name, twins]) => [name, telling(twins)]));
  return entries.map(entry => {
    const added = places.get(fold(entry.label))?.flatMap(place => entry.apart?.[place] || []) ?? [];
    return added.length > 0 ? { ...entry, label: [entry.label, ...added.map(isolated)].join(' · ') } : entry;
  });
}

/** `tellApart` for records that are shown by their `name`. */
export function namesApart<R extends { name: string }>(records: readonly R[], partsOf: (record: R) => Parts) {
  const told = tellApart(records.map(record => ({ record, label: record.name, apart: partsOf(record) })));
  return told.map(({ record, label }): R => ({ ...record, name: label }));
}

/** Which of their parts tell these entries from each other. */
function telling(twins: readonly Entry[]) {
  const kindsBy = (places: number[]) =>
    new Set(twins.map(({ apart }) => JSON.stringify(places.map(place => fold(apart?.[place] ?? ''))))).size;
  const places: number[] = [];
  const most = Math.max(...twins.map(({ apart }) => apart?.length ?? 0));
  for (let place = 0; place < most && kindsBy(places) < twins.length; place++) {
    if (kindsBy([...places, place]) > kindsBy(places)) places.push(place);
  }
  return places;
}
