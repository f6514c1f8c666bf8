/** Letters and digits that count as one, since people write either: أحمد and احمد, جورج and چورچ, ٣ and 3. */
const FAMILIES = [
  ...['اأإآٱ', 'يىئی', 'هة', 'وؤ', 'كک', 'جچ', 'فڤ', 'بپ'],
  ...['aàáâãäå', 'cç', 'eèéêë', 'iìíîï', 'nñ', 'oòóôõö', 'uùúûü', 'yýÿ'],
  ...['0٠۰', '1١۱', '2٢۲', '3٣۳', '4٤۴', '5٥۵', '6٦۶', '7٧۷', '8٨۸', '9٩۹'],
];
const familyOf = new Map(FAMILIES.flatMap(family => [...family].map(member => [member, family])));

/** Vowel marks, tatweel, and the marks of direction that come along with a copied number. */
const MARKS = '\u0300-\u036F\u0610-\u061A\u0640\u064B-\u065F\u0670\u200B-\u200F\u202A-\u202E\u2066-\u2069';
const marks = new RegExp(`[${MARKS}]`, 'g');
const variants = new RegExp(`[${FAMILIES.map(family => family.slice(1)).join('')}]`, 'g');

/** A text without what people write differently, or copy along unseen. */
export const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(marks, '')
    .replace(variants, letter => familyOf.get(letter)?.[0] ?? letter)
    .trim();

/**
 * A name as it is compared: two that fold alike are the same name, however they were typed. Blanks don't count:
 * عبد الرحمن is written in one word and in two.
 */
export const fold = (text: string) => plain(text).replace(/\s+/g, '');

/** The same for PostgreSQL: `translate` from one to the other, and cut out what is `dropped`. */
export const FOLDING = {
  from: [...familyOf.keys()].join(''),
  to: [...familyOf.values()].map(([first]) => first).join(''),
  dropped: `[\\s\u00A0${MARKS}]`,
};

const BLANKS = '[\\s\u00A0]*';
const IN_NUMBERS = `[\\s\u00A0${MARKS}+()./-]*`;
const LONGEST = 100;

/**
 * What a search looks for, as a regular expression that JavaScript and PostgreSQL read alike, so that lists and the
 * database find the same. It is held against texts as they are stored, and nothing that was typed is a wildcard.
 */
export function searchPattern(search: string) {
  const text = plain(search).slice(0, LONGEST);
  if (/^[\s\d+()./-]*\d[\s\d+()./-]*$/.test(text)) return numberPattern(text.replace(/[^\d+]/g, ''));
  const words = text.replace(/\s+|(?<=\S)(?=ال)/g, ' '); // نورالدين is found as نور الدين too
  return spelling(words, `[${MARKS}]*`);
}

/** 010…, +20 10… and 0020 10… are one number: whichever is stored, what they share follows no digit but a zero. */
function numberPattern(number: string) {
  const [prefix = ''] = number.match(/^\+?(0*20)?0*(?=[1-9])/) ?? [];
  const shared = spelling(number.slice(prefix.length), IN_NUMBERS);
  return prefix ? `(?:^|[^1-9١-٩۱-۹])${IN_NUMBERS}${shared}` : shared;
}

const spelling = (text: string, between: string) =>
  Array.from(text, letter => {
    const family = familyOf.get(letter);
    if (family) return `[${family}]`;
    return letter === ' ' ? BLANKS : letter.replace(/[\\^$.*+?()[\]{}|/]/, '\\$&');
  }).join(between);

/** Says of a row's texts whether one of them holds what is searched. An empty search finds every row. */
export function searcher(search: string) {
  const pattern = new RegExp(searchPattern(search), 'iu');
  return (...texts: (string | null | undefined)[]) => texts.some(text => pattern.test(text ?? ''));
}
