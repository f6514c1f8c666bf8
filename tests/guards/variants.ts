const holdsValues = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && !(value instanceof Uint8Array);

/**
 * Copies of a value. In each copy, one part at any depth is replaced by one of its `substitutes`, whose name is `how`.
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
