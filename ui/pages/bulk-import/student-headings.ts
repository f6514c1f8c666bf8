import { fold, plain } from '../../../common/search.ts';
import words from './words.json' with { type: 'json' };

const SENSES = new Map(
  Object.entries(words.studentHeadings).flatMap(([sense, list]) =>
    list.split(' ').map(word => [plain(word), sense]),
  ),
);

/** "The", and "for", "and" or "with" before it, are written in one with the word that follows. */
const PREFIX = new RegExp(`^(?:${words.prefixes.join('|')})`);

const senseOf = (word: string) =>
  /^\d$/.test(word) ? 'number' : (SENSES.get(word) ?? SENSES.get(word.replace(PREFIX, '')) ?? 'unknown');

/** Its second half reads like "father". */
const WHATSAPP = new RegExp(words.inTwoWords.join('|'), 'g');

const sensesOf = (heading: string) =>
  plain(heading)
    .replace(WHATSAPP, fold)
    .match(/[\p{L}\p{N}]+/gu)
    ?.map(senseOf)
    .filter(sense => sense !== 'filler') ?? [];

/** What a heading asks for, and the columns that hold it of the student and of his parents. */
const COLUMNS: Record<string, [ofStudent: string, ofParent?: string]> = {
  name: ['full_name'],
  names: ['full_name'],
  phone: ['phone', 'parent_phone'],
  'number phone': ['phone', 'parent_phone'],
  number: ['phone', 'parent_phone'],
  grade: ['grade'],
  'grade stage': ['grade'],
  stage: ['grade'],
  notes: ['notes', 'notes'],
};

export interface Meaning {
  /** Of the column; none for what isn't imported, such as the parents' names. */
  key?: string;
  /** It can mean another thing: "رقم الطالب" his number in the list, "السنة" that of the calendar. */
  isVague: boolean;
}

/** What a heading says of a student together with what stands above it, or else alone, in any order of its words. */
export function meaningOf(heading: string, above: string) {
  const senses = sensesOf(heading);
  return senses.length ? (meant([...sensesOf(above), ...senses]) ?? meant(senses)) : undefined;
}

/** One word that isn't known leaves a heading without a meaning. */
function meant(words: string[]): Meaning | undefined {
  const senses = new Set(words);
  const isOfParent = senses.delete('parent');
  const isOfSomebody = senses.delete('student') || isOfParent;
  const asked = [...senses].sort().join(' ');
  const keys = COLUMNS[asked];
  // "أسماء" alone is a girl's name.
  if (!keys || (!isOfSomebody && ['number', 'names'].includes(asked))) return;
  return {
    key: keys[isOfParent ? 1 : 0],
    isVague: asked === 'stage' || (asked === 'number' && !isOfParent),
  };
}
