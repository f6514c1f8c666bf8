import { plain } from '../../../common/search.ts';

/* Whether two names can be one child's, who is called by more of his names here than there. */

/** `unsure`: only somebody who knows the family can say. */
export type Likeness = 'same' | 'unsure' | 'other';

export function compareNames(a: string, b: string): Likeness {
  if (isShortFor(a, b, letters)) return 'same';
  return scriptsIn(a) !== scriptsIn(b) || isShortFor(a, b, consonants) ? 'unsure' : 'other';
}

/** Amr is عمرو or عمر, and Mena منى or منة: no letters tell. */
const scriptsIn = (name: string) =>
  [/\p{Script=Arabic}/u, /\p{Script=Latin}/u].map(script => script.test(name)).join();

/** One of them is what people make of the other when they are in a hurry. */
function isShortFor(a: string, b: string, read: (word: string) => string) {
  const [ofA = [], ofB = []] = [a, b].map(name => shortFormsOf(wordsOf(name).map(read)));
  return ofA.includes(ofB.at(-1) ?? '') || ofB.includes(ofA.at(-1) ?? '');
}

/** The first name with any of the others, in their order. The last form has them all. */
const shortFormsOf = ([first = '', ...others]: string[]) =>
  others.reduce((forms, word) => forms.flatMap(form => [form, form + word]), [first]);

const MOST_WORDS = 8; // a stranger's form may hold a novel

const wordsOf = (name: string) =>
  plain(name)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    // "Servant of" and "father of" are no names without the next word, nor is an article.
    .replace(/(?<=^| )(عبد|ابو|abd|abd[eu]l|abou?|abu|el|al) /g, '$1')
    .trim()
    .split(' ', MOST_WORDS);

const letters = (word: string) => word;

/** Consonants that are written for each other, as in Kassem and Qasim, or Othman and Osman. */
const ALIKE = ['ckqgjx', 'stz', 'bpfv', 'ثسص', 'ذزظض', 'تط', 'قك'];

/**
 * What is certain of a word that was written by ear. An L is no more so than a vowel, since the article comes and goes,
 * and an initial says nothing.
 */
const consonants = (word: string) =>
  word
    .replace(/^\p{L}$|[aeiouywhlاويهءل]/gu, '')
    .replace(/./gu, letter => ALIKE.find(family => family.includes(letter))?.[0] ?? letter)
    .replace(/(.)\1+/gu, '$1');
