import { plain } from '../../../common/search.ts';
import { isArabic, isSpelledIn } from './two-scripts.ts';

/* Whether two names can be one child's, who is called by more of his names here than there. */

/** عبد الرحمن is written in one word and in two, and Nour El Din in up to three. */
const LONGEST_NAME = 3;
const MOST_WORDS = 12;

/** The first names agree, and the other words of the shorter name stand in the longer one, in their order. */
export function mayBeOneName(a: string, b: string) {
  const [one, other] = [wordsOf(a), wordsOf(b)];
  return isShortFor(one, other) || isShortFor(other, one);
}

/** "Servant of" and "father of" are no names without the next word. */
const wordsOf = (name: string) =>
  plain(name.replace(/ة(?=\p{L})/gu, 'ة ')) // منةالله: the letter ends a word
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)
    .join(' ')
    .replace(/(?<=^| )(عبد|abd) ?(ال|[aeiu]l)? ?/g, '$1')
    .replace(/(?<=^| )(ابو|abou?|abu)(l(?= |[^aeiouy])| ?(ال|el|al(?= |[^aeiouy])))? ?/g, '$1')
    .split(' ', MOST_WORDS); // a stranger's form may hold a novel

function isShortFor(short: string[], long: string[]) {
  const left = short[0] && pastCommonName(short, long);
  return left ? holds(...left) : false;
}

function holds(short: string[], long: string[]): boolean {
  if (!short.length || !long.length) return !short.length;
  return holds(...(pastCommonName(short, long) ?? ([short, long.slice(1)] as const)));
}

/** What follows in both, if they begin with the same name. */
function pastCommonName(short: string[], long: string[]) {
  const others = beginningsOf(long);
  for (const [i, { readings, rest }] of beginningsOf(short).entries()) {
    // One word here may be several there, but not two of each: they would be compared without the gap.
    const same = others.find((other, j) => (i === 0 || j === 0) && soundAlike(readings, other.readings));
    if (same) return [rest, same.rest] as const;
  }
}

const beginningsOf = (words: string[]) =>
  words.slice(0, LONGEST_NAME).map((_, i) => ({
    readings: readingsOf(words.slice(0, i + 1).join('')),
    rest: words.slice(i + 1),
  }));

type Reading = ReturnType<typeof readingsOf>[number];

const soundAlike = (readings: Reading[], others: Reading[]) =>
  readings.some(a =>
    others.some(b =>
      isArabic(a.name) === isArabic(b.name)
        ? a.heard.some((sound, i) => sound === b.heard[i])
        : isSpelledIn(a.name, b.name),
    ),
  );

/** السيد is also سيد, and نور الدين نورالدين, but إلهام begins without an article, and so does Ali. */
const ARTICLE =
  /^(?:ال(?=\p{L}{3})|[ae]l(?=[^aeiouy]\p{L}{3}))|(?<=\p{L}{3})(?:ال(?=\p{L}{2})|[ae]l(?=[^aeiouy]\p{L}{2}))/gu;

/** Mohamed is Mohammad, but Khaled is Khalid, and Eman Iman. */
const VOICES_OF_E = ['a', 'i'];

const readingsOf = (written: string) =>
  [...new Set([written, written.replace(ARTICLE, '')])].map(name => ({
    name,
    heard: VOICES_OF_E.map(e => asHeard(name, e)),
  }));

/** Ziad is Zeyad and Mohamed Muhammad, but Hany isn't Hana, nor Omar Amr. */
const asHeard = (name: string, e: string) =>
  name
    .replace(/ء/g, '')
    .replace(/ine$/, 'in')
    .replace(/th/g, 's') // Osman
    .replace(/t?[au]llah$/, 'allah') // Mennatullah
    .replace(/^fat[ie]m/, 'fatm')
    .replace(/c(?!h)/g, 'k')
    .replace(/^([^aeiou]*a+([^aeiou])\2?)e(?=[^aeiou]$)/, '$1i') // Malek isn't Malak
    .replace(/ee|y/g, 'i')
    .replace(/e/g, e)
    .replace(/o/g, 'u')
    .replace(/ua+/g, 'u') // Moataz
    .replace(/suf$/, 'sif') // Yousef
    .replace(/j/g, 'g')
    .replace(/q/g, 'k')
    .replace(/ai/g, 'i')
    .replace(/(.)\1+/gu, '$1')
    .replace(/ah$/, 'a');
