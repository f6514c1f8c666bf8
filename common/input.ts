/** Trimmed; null for a blank text and for whatever is no text. */
export const textOrNull = (value: unknown) => (typeof value === 'string' && value.trim()) || null;
