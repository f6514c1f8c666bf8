export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Trimmed; null for a blank text and for whatever is no text. */
export const textOrNull = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

/** Word processors and chats put them around words and numbers, and they are copied along. */
const UNSEEN = /[\uFE0F\u061C\u200B\u200E\u200F\u202A-\u202E\u2060\u2066-\u2069\uFEFF]/g;

/** Without marks of direction, which nobody sees and nobody types. */
export const withoutUnseen = (text: string) => text.replace(UNSEEN, '');

/** Some ten pages: far more than any note, question or ticket. No operation takes a longer text. */
export const LONGEST_TEXT = 20_000;
