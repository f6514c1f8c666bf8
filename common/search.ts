/** Letters and digits that count as the same: أحمد and احمد, جورج and چورچ, ٣ and 3. */
const FAMILIES = [
  ...['اأإآٱ', 'يىئی', 'هةھہە', 'وؤ', 'كک', 'جچ', 'فڤ', 'بپ'],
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

/** Between the words of a name: El Sayed, El-Sayed and El’Sayed. */
const APART = `[\\s\u00A0'’‘\`-]`;
/** Only where El or Al begins a word of the stored text: "elsayed" isn't Wael Sayed, and "elham" isn't Abdel Hamid. */
const AFTER_ARTICLE = `(?:(?<=(?:^|[^a-z])[ae]l)${APART}+)?`;
const IN_NUMBERS = `[\\s\u00A0${MARKS}+()./-]*`;
const LONGEST = 100;
const NUMBER = /^[\s\d+()./-]*\d[\s\d+()./-]*$/;

/**
 * A regular expression for JavaScript and PostgreSQL alike, so that lists and the database find the same. It matches
 * texts as they are stored, and takes what was typed literally. After "abd", El is a part of the name, not its article.
 */
export function searchPattern(search: string, followsAbd = false) {
  const text = plain(search).slice(0, LONGEST);
  if (NUMBER.test(text)) return numberPattern(text.replace(/[^\d+]/g, ''));
  const words = text
    .replace(/\s+|(?<=\p{L})['’‘`-]+(?=\p{L})/gu, ' ')
    .replace(/(?<=\S)(?=ال)/g, ' ') // نورالدين is found as نور الدين too
    .replace(/(?<=[a-z])(?=[ae]l(?:di|dee))/g, ' ') // noureldin as Nour El Din
    .replace(/(?<!abd )\b([ae]l) ?(?=[a-z])/g, followsAbd ? '$1 ' : '$1\n') // elsayed as El Sayed
    .replace(/(?<=\babd(?: ?[ae]l)?)(?=[a-z])/g, ' '); // abdelrahman as Abd El Rahman
  return spelling(words, `[${MARKS}]*`);
}

/**
 * 010…, +20 10… and 0020 10… are the same number. In each, the shared part comes first or after a zero. Fewer than six
 * digits are sought as they are typed, since they can also be a year or a time: 2010 isn't +20 10.
 */
function numberPattern(number: string) {
  const [prefix = ''] = number.match(/^(?=\+?\d{6})\+?(0*20)?0*(?=[1-9])/) ?? [];
  const shared = spelling(number.slice(prefix.length), IN_NUMBERS);
  // 054… is also +966 54…. Without Egypt's, the dial codes that phone fields list begin with 21, 24, 96 or 97.
  const abroad = prefix === '0' ? `(?:(?:2[14]|9[67])[0-9]${IN_NUMBERS})?` : '';
  return prefix ? `(?:^|[^1-9١-٩۱-۹])${IN_NUMBERS}${abroad}${shared}` : shared;
}

const spelling = (text: string, between: string) =>
  Array.from(text, letter => {
    const family = familyOf.get(letter);
    if (family) return `[${family}]`;
    if (letter === ' ') return `${APART}*`;
    if (letter === '\n') return AFTER_ARTICLE;
    return letter.replace(/[\\^$.*+?()[\]{}|/]/, '\\$&');
  }).join(between);

/** The pattern of each word. A number that was typed with blanks is one word. */
export function wordPatterns(search: string) {
  const text = plain(search).slice(0, LONGEST);
  const words = NUMBER.test(text) ? [text] : text.split(/\s+/);
  return words.map((word, i) => searchPattern(word, words[i - 1] === 'abd'));
}

/**
 * Returns a function that tells how well a row fits: 2 if one of its texts contains the search, 1 if one has all its
 * words, but not side by side, as مالك كريم عبد الله has those of مالك عبد الله, otherwise 0. An empty search fits every
 * row.
 *
 * A text can join several fields, a line each. Words side by side may stand in two of them, as in "Physics Mona". A
 * number may not, nor may words apart: the 10 of "Grade 10" is in most phones.
 */
export function searcher(search: string) {
  const [whole, ...words] = [searchPattern(search), ...wordPatterns(search)].map(
    pattern => new RegExp(pattern, 'iu'),
  );
  const holdsAll = (text?: string | null) => words.every(word => word.test(text ?? ''));
  return (...texts: (string | null | undefined)[]) => {
    const found = texts.filter(holdsAll);
    const fields = found.flatMap(text => text?.split('\n') ?? '').filter(holdsAll);
    const places = words.length > 1 ? found : fields;
    return places.some(text => whole?.test(text ?? '')) ? 2 : fields.length > 0 ? 1 : 0;
  };
}
