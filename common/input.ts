export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Trimmed; null if it is blank or no text. */
export const textOrNull = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

/**
 * Invisible marks, mostly of text direction, which get into copied words and numbers. In Word's lists, one stands
 * behind each Arabic letter.
 */
const UNSEEN = /[\uFE0F\u061C\u200B\u200C\u200E\u200F\u202A-\u202E\u2060\u2066-\u2069\uFEFF]/g;

/** Arabic letters from PDFs: a sign of its own for each shape. */
const SHAPES = /[\uFB50-\uFDF9\uFE70-\uFEFC]/g;

/** As people type it, where it looks the same. */
export const withoutUnseen = (text: string) =>
  text
    .replace(UNSEEN, '')
    // Vowel marks would become a blank or a stretched line with the mark.
    .replace(SHAPES, shape => shape.normalize('NFKC').replace(/^[ ـ]/, ''));

/** Operations refuse longer texts. This is some ten pages. */
export const LONGEST_TEXT = 20_000;
