export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Trimmed; null for a blank text and for whatever is no text. */
export const textOrNull = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

/** Some ten pages: far more than any note, question or ticket. No operation takes a longer text. */
export const LONGEST_TEXT = 20_000;
