/** How a form's values are sent to an operation. */
export interface Sending<V, S> {
  /** Converts the values to the record that is sent. Without it, they are sent as they are. */
  record?: (values: V) => S;
  /** Fields that belong together, such as a commission and its kind: if one has changed, all are sent. */
  together?: NoInfer<keyof S>[][];
  /** Sends only the changed fields of nested records too, so that colleagues' changes of the others aren't undone. */
  within?: boolean;
}

/** The record to send for `now`, and those of its fields that differ from any of the `known` values. */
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
 * The stored values, but a field keeps its shown value if both are sent alike. For example, a text is stored without
 * the blanks around it, which is no reason to change what is shown.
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
 * Ignores the order of fields and those that are undefined, since the database keeps neither. Two files always differ:
 * their contents aren't read.
 */
export function differ(one: unknown, other: unknown): boolean {
  if (one === other) return false;
  if (one === undefined || other === undefined) return true;
  if (Array.isArray(one) && Array.isArray(other))
    return one.length !== other.length || one.some((item, place) => differ(item, other[place]));
  if (isPlain(one) && isPlain(other))
    return Object.keys({ ...one, ...other }).some(name => differ(one[name], other[name]));
  return one instanceof Blob || JSON.stringify(one) !== JSON.stringify(other);
}

/** False for a `Date`, which has no fields to compare. */
const isPlain = (value: unknown): value is Record<string, unknown> => value?.constructor === Object;
