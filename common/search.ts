import { latinDigits } from './digits.ts';

/** A text as it is searched: names are written with and without hamza, dots and vowel marks. */
export const searchForm = (text: string) =>
  latinDigits(text)
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\p{M}\u0640]/gu, '')
    .replace(/\u0629/g, '\u0647')
    .replace(/\u0649/g, '\u064A');
