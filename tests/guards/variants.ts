const holdsValues = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !(value instanceof Uint8Array);

/** Copies of a value in each of which one part, at whatever depth, has given way to one of its `substitutes`. */
export function* variantsOf(
  value: unknown,
  substitutes: (part: unknown) => unknown[],
  path = 'value',
): Generator<{ path: string; substitute: unknown; value: unknown }> {
  for (const substitute of substitutes(value)) yield { path, substitute, value: substitute };
  if (!holdsValues(value)) return;
  for (const [name, part] of Object.entries(value)) {
    for (const variant of variantsOf(part, substitutes, `${path}.${name}`)) {
      const copy = Array.isArray(value) ? [...value] : { ...value };
      yield { ...variant, value: Object.assign(copy, { [name]: variant.value }) };
    }
  }
}
