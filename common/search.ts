/** Letters and digits that count as the same: أحمد and احمد, جورج and چورچ, ٣ and 3. */
const FAMILIES = [
  ...['اأإآٱ', 'يىئی', 'هة', 'وؤ', 'كک', 'جچ', 'فڤ', 'بپ'],
  ...['aàáâãäå', 'cç', 'eèéêë', 'iìíîï', 'nñ', 'oòóôõö', 'uùúûü', 'yýÿ'],
  ...['0٠۰', '1١۱', '2٢۲', '3٣۳', '4٤۴', '5٥۵', '6٦۶', '7٧۷', '8٨۸', '9٩۹'],
];
const familyOf = new Map(FAMILIES.flatMap(family => [...family].map(member => [member, family])));

/** Vowel marks, tatweel, and the invisible marks of direction in copied texts. */
const MARKS = '\u0300-\u036F\u0610-\u061A\u0640\u064B-\u065F\u0670\u200B-\u200F\u202A-\u202E\u2066-\u2069';
const marks = new RegExp(`[${MARKS}]`, 'g');
const variants = new RegExp(`[${FAMILIES.map(family => family.slice(1)).join('')}]`, 'g');

/** In lower case, without marks, and with one letter for all that count as the same. */
export const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(marks, '')
    .replace(variants, letter => familyOf.get(letter)?.[0] ?? letter)
    .trim();

/** Names are the same if this gives the same. It leaves out blanks: عبد الرحمن is written in one word and in two. */
export const fold = (text: string) => plain(text).replace(/\s+/g, '');

/** `fold` for PostgreSQL: `translate(text, from, to)`, and remove what matches `dropped`. */
export const FOLDING = {
  from: [...familyOf.keys()].join(''),
  to: [...familyOf.values()].map(([first]) => first).join(''),
  dropped: `[\\s\u00A0${MARKS}]`,
};

const BLANKS = '[\\s\u00A0]*';
const IN_NUMBERS = `[\\s\u00A0${MARKS}+()./-]*`;
const LONGEST = 100;

/**
 * A regular expression for JavaScript and PostgreSQL alike, so that lists and the database find the same. It matches
 * texts as they are stored, and takes what was typed literally.
 */
export function searchPattern(search: string) {
  const text = plain(search).slice(0, LONGEST);
  if (/^[\s\d+()./-]*\d[\s\d+()./-]*$/.test(text)) return numberPattern(text.replace(/[^\d+]/g, ''));
  const words = text.replace(/\s+|(?<=\S)(?=ال)/g, ' '); // نورالدين is found as نور الدين too
  return spelling(words, `[${MARKS}]*`);
}

/**
 * 010…, +20 10… and 0020 10… are the same number. In each, the shared part comes first or after a zero. Fewer than six
 * digits are sought as they are typed, since they can also be a year or a time: 2010 isn't +20 10.
 */
function numberPattern(number: string) {
  const [prefix = ''] = number.match(/^(?=\+?\d{6})\+?(0*20)?0*(?=[1-9])/) ?? [];
  const shared = spelling(number.slice(prefix.length), IN_NUMBERS);
  return prefix ? `(?:^|[^1-9١-٩۱-۹])${IN_NUMBERS}${shared}` : shared;
}

const spelling = (text: string, between: string) =>
  Array.from(text, letter => {
    const family = familyOf.get(letter);
    if (family) return `[${family}]`;
    return letter === ' ' ? BLANKS : letter.replace(/[\\^$.*+?()[\]{}|/]/, '\\$&');
  }).join(between);

/** Returns a function that tells whether one of a row's texts matches. An empty search matches every row. */
export function searcher(search: string) {
  const pattern = new RegExp(searchPattern(search), 'iu');
  return (...texts: (string | null | undefined)[]) => texts.some(text => pattern.test(text ?? ''));
}
