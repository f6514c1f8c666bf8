import { differ } from './unsaved.ts';

/** How the values of a form become what an operation takes. */
export interface Sending<V, S> {
  /** Without it, the values are sent as they are. */
  record?: (values: V) => S;
  /** Fields of the record that mean nothing apart, a commission and its kind: a change of one sends them all. */
  together?: NoInfer<keyof S>[][];
}

/** What is sent of `now`, and what of that is not the same in every one of the `known` values. */
export function recordAndChanges<V, S extends object>(
  known: V[],
  now: V,
  { record: recordOf = values => values as unknown as S, together = [] }: Sending<V, S>,
): [record: S, changes: Partial<S>] {
  const record = recordOf(now);
  const stored = known.map(recordOf);
  const differs = (name: keyof S) => stored.some(last => differ(last[name], record[name]));
  const isSent = (name: keyof S) =>
    differs(name) || together.some(set => set.includes(name) && set.some(differs));
  const changes = Object.entries(record).filter(([name]) => isSent(name as keyof S));
  return [record, Object.fromEntries(changes) as Partial<S>];
}
