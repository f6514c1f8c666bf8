/** How the values of a form become what an operation takes. */
export interface Sending<V, S> {
  /** Without it, the values are sent as they are. */
  record?: (values: V) => S;
  /** Fields of the record that mean nothing apart, a commission and its kind: a change of one sends them all. */
  together?: NoInfer<keyof S>[][];
  /** Of the records within it, too, only what was changed is sent: colleagues may switch the one beside it. */
  within?: boolean;
}

/** What is sent of `now`, and what of that is not the same in every one of the `known` values. */
export function recordAndChanges<V, S extends object>(
  known: V[],
  now: V,
  { record: recordOf = values => values as unknown as S, together, within }: Sending<V, S>,
): [record: S, changes: Partial<S>] {
  const [record, last] = [recordOf(now), known.map(recordOf)];
  const changes = changesOf(last, record, together);
  return [record, within ? changesWithin(last, changes) : changes];
}

function changesWithin<S extends object>(known: S[], changes: Partial<S>) {
  const fields = Object.entries(changes).map(([name, value]) => {
    const last: unknown[] = known.map(record => record[name as keyof S]);
    return [name, isPlain(value) && last.every(isPlain) ? changesOf(last, value) : value];
  });
  return Object.fromEntries(fields) as Partial<S>;
}

export function changesOf<S extends object>(known: S[], now: S, together: (keyof S)[][] = []) {
  const differs = (name: keyof S) => known.some(last => differ(last[name], now[name]));
  const isSent = (name: keyof S) =>
    differs(name) || together.some(set => set.includes(name) && set.some(differs));
  return Object.fromEntries(Object.entries(now).filter(([name]) => isSent(name as keyof S))) as Partial<S>;
}

/**
 * What is stored, but for fields that say the same as they are shown. A save comes back without the blanks around a text
 * and without what its record leaves out, and that is no news.
 */
export function withShown<V extends object, S>(
  stored: V,
  shown: V,
  record: (values: V) => S | V = values => values,
): V {
  const saysSame = (name: string) =>
    !differ(record({ ...stored, [name]: shown[name as keyof V] }), record(stored));
  const same = Object.entries(shown).filter(([name]) => saysSame(name));
  return { ...stored, ...Object.fromEntries(same) };
}

/**
 * The database hands a record's fields back in an order of its own, without those that are undefined. Of two files
 * nobody knows whether they hold the same.
 */
export function differ(one: unknown, other: unknown): boolean {
  if (one === other) return false;
  if (Array.isArray(one) && Array.isArray(other))
    return one.length !== other.length || one.some((item, place) => differ(item, other[place]));
  if (isPlain(one) && isPlain(other))
    return Object.keys({ ...one, ...other }).some(name => differ(one[name], other[name]));
  return one instanceof Blob || JSON.stringify(one) !== JSON.stringify(other);
}

/** Unlike an instant, which has no fields. */
const isPlain = (value: unknown): value is Record<string, unknown> => value?.constructor === Object;
