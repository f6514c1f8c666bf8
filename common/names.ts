import { differByOneLetter } from './letters.ts';
import { fold, plain } from './search.ts';

/* The same child can have a shorter name in another record: محمد علي for محمد أحمد علي. */

/** "1- أحمد علي" is أحمد علي, from a numbered list. A regular expression for JavaScript and PostgreSQL alike. */
export const LIST_NUMBER = '^[\\d\\s().:/_-]+';
export const foldName = (name: string) => fold(name).replace(new RegExp(LIST_NUMBER), '');

/** `unsure`: only somebody who knows the family can say. */
export type Likeness = 'same' | 'unsure' | 'other';

export function compareNames(a: string, b: string): Likeness {
  if (isShortFor(a, b, letters)) return 'same';
  return scriptsIn(a) !== scriptsIn(b) || isShortFor(a, b, consonants) ? 'unsure' : 'other';
}

/** A child's own name, his father's, and so on, as `fold` writes them. Empty if there are fewer. */
export function firstNames(name: string, count: number) {
  // منة الله and نور الدين are one name each.
  const whole = wordsOf(name)
    .join(' ')
    .replace(/ (?=(الله|الدين)( |$))/g, '');
  const names = whole.split(' ').slice(0, count);
  return names.length === count ? names.join('') : '';
}

/**
 * Whether each of the first three names, in English letters, may be another spelling: Youssef Ahmed Kamal and Yousef Ahmad
 * Kamal. Sound alone isn't enough, since Ahmed, Hamed and Mohamed have the same consonants.
 */
export function areSpelledAlike(a: string, b: string) {
  const [ofA = [], ofB = []] = [a, b].map(name => wordsOf(name).slice(0, 3));
  const isAlike = (word: string, i: number) => {
    const other = ofB[i] ?? '';
    const isLetterApart = differByOneLetter(withoutDoubles(word), withoutDoubles(other));
    return /^[a-z]/.test(word) && consonants(word) === consonants(other) && isLetterApart;
  };
  return ofA.length === 3 && ofA.every(isAlike);
}

/** Names in different scripts are never certain: Amr can be عمرو or عمر, and Mena منى or منة. */
const scriptsIn = (name: string) =>
  [/\p{Script=Arabic}/u, /\p{Script=Latin}/u].map(script => script.test(name)).join();

/** Whether one name is a short form of the other. */
function isShortFor(a: string, b: string, read: (word: string) => string) {
  const [ofA = [], ofB = []] = [a, b].map(name => shortFormsOf(wordsOf(name).map(read)));
  return ofA.includes(ofB.at(-1) ?? '') || ofB.includes(ofA.at(-1) ?? '');
}

/** The first name with any of the others, in their order. The last form is the whole name. */
const shortFormsOf = ([first = '', ...others]: string[]) =>
  others.reduce((forms, word) => forms.flatMap(form => [form, form + word]), [first]);

const MOST_WORDS = 8; // each further word doubles the number of short forms

const wordsOf = (name: string) =>
  plain(name)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .replace(/^[\d ]+/, '')
    // عبد, أبو and the article belong to the word after them.
    .replace(/(?<=^| )(عبد|ابو|abd|abd[eu]l|abou?|abu|el|al) /g, '$1')
    .trim()
    .split(' ', MOST_WORDS);

const letters = (word: string) => word;

/** Consonants that are exchanged in spelling, as in Kassem and Qasim, or Othman and Osman. */
const ALIKE = ['ckqgjx', 'stz', 'bpfv', 'ثسص', 'ذزظض', 'تط', 'قك'];

/**
 * The letters that stay the same however a name is spelled. Without L, which may be the article's, and without
 * initials.
 */
const consonants = (word: string) =>
  withoutDoubles(
    word
      .replace(/^\p{L}$|[aeiouywhlاويهءل]/gu, '')
      .replace(/./gu, letter => ALIKE.find(family => family.includes(letter))?.[0] ?? letter),
  );

const withoutDoubles = (word: string) => word.replace(/(.)\1+/gu, '$1');
