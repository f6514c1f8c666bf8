const holdsValues = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !(value instanceof Uint8Array);

/**
 * Copies of a value in each of which one part, at whatever depth, has given way to one of its `substitutes`; `how`
 * is that substitute's name.
 */
export function* variantsOf(
  value: unknown,
  substitutes: (part: unknown) => object,
  path = 'value',
): Generator<{ path: string; how: string; value: unknown }> {
  for (const [how, substitute] of Object.entries(substitutes(value))) yield { path, how, value: substitute };
  if (!holdsValues(value)) return;
  for (const [name, part] of Object.entries(value)) {
    for (const variant of variantsOf(part, substitutes, `${path}.${name}`)) {
      const copy = Array.isArray(value) ? [...value] : { ...value };
      yield { ...variant, value: Object.assign(copy, { [name]: variant.value }) };
    }
  }
}
