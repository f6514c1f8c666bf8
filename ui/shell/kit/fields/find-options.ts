import { fold, searcher, searchPattern } from '../../../../common/search.ts';
import type { Translate } from '../../contexts/language.tsx';
import { traitsOf } from '../../display/tell-apart.ts';
import type { SearchOption } from './option-list.tsx';

/**
 * The options that contain all words of the search. First come those with exactly this name, then those where it is the
 * beginning of the name, a part of it, in the hint or heading, or in `known`. Among equals, more whole words are better.
 */
export function findOptions(options: readonly SearchOption[], search: string, t?: Translate) {
  if (!search.trim()) return options;
  const holdsAll = searcher(search);
  const words = search.trim().split(/\s+/);
  const holdWords = words.map(searcher);
  const holds = (texts: Texts) =>
    holdsAll(...texts) || (words.length > 1 && holdWords.every(holdsWord => holdsWord(...texts)));
  const wholeWords = words.map(word => new RegExp(`(?<!${LETTER})${searchPattern(word)}(?!${LETTER})`, 'iu'));
  const typed = fold(search);

  function rank(option: SearchOption) {
    const name = nameOf(option);
    const seen = [name, option.hint, option.group];
    const reaches = [[name], seen, [...seen, ...traitsOf(option.known ?? {}, t)]];
    const reach = reaches.findIndex(holds);
    if (reach < 0) return [];
    const fit = fold(name) === typed ? 0 : fold(name).startsWith(typed) ? 1 : 2;
    const text = reaches[reach]?.join('|') ?? '';
    return {
      option,
      place: reach ? 2 + reach : fit,
      whole: wholeWords.filter(word => word.test(text)).length,
    };
  }

  return options
    .flatMap(rank)
    .sort((one, other) => one.place - other.place || other.whole - one.whole)
    .map(({ option }) => option);
}

/** The best of the found options, if it is the only one, or the only one whose whole name was typed. */
export function clearlyMeant([best, next]: readonly SearchOption[], search: string) {
  if (!best || best.disabled || !search.trim()) return undefined;
  const isNamed = (option: SearchOption) => fold(nameOf(option)) === fold(search);
  return !next || (isNamed(best) && !isNamed(next)) ? best : undefined;
}

const nameOf = ({ label, name = label }: SearchOption) => name;

type Texts = (string | null | undefined)[];

const LETTER = '[\\p{L}\\p{N}]';
