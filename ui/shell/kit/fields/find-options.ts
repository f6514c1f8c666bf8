import { fold, searcher, wordPatterns } from '../../../../common/search.ts';
import type { Translate } from '../../contexts/language.tsx';
import { traitsOf } from '../../display/tell-apart.ts';
import type { SearchOption } from './option-list.tsx';

/**
 * The options that contain all words of the search. First come those with exactly this name, then those where it is the
 * beginning of the name, or a part of it. Those that are `last` follow in the same order, and then those that have the
 * words in the hint or heading, or in `known`. Among equals, those are better that have the words side by side, and then
 * those with more whole words.
 */
export function findOptions(options: readonly SearchOption[], search: string, t?: Translate) {
  if (!search.trim()) return options;
  const fitOf = searcher(search);
  const wholeWords = wordPatterns(search).map(word => new RegExp(`(?<!${LETTER})${word}(?!${LETTER})`, 'iu'));
  const typed = fold(search);

  function rank(option: SearchOption) {
    const name = nameOf(option);
    const seen = [name, option.hint, option.group];
    const reaches = [[name], seen, [...seen, ...traitsOf(option.known ?? {}, t)]].map(texts =>
      texts.join('|'),
    );
    const reach = reaches.findIndex(text => fitOf(text));
    const text = reaches[reach];
    if (text === undefined) return [];
    const start = fold(name) === typed ? 0 : fold(name).startsWith(typed) ? 1 : 2;
    return {
      option,
      place: reach ? 5 + reach : start + (option.last ? 3 : 0),
      fit: fitOf(text),
      whole: wholeWords.filter(word => word.test(text)).length,
    };
  }

  return options
    .flatMap(rank)
    .sort((one, other) => one.place - other.place || other.fit - one.fit || other.whole - one.whole)
    .map(({ option }) => option);
}

/**
 * The best of the found options, if it is the only one, or the only one whose whole name was typed. Others with this name
 * don't count if they are `last` and the best isn't.
 */
export function clearlyMeant([best, next]: readonly SearchOption[], search: string) {
  if (!best || best.disabled || !search.trim()) return undefined;
  const isNamed = (option: SearchOption) => fold(nameOf(option)) === fold(search);
  return !next || (isNamed(best) && (!isNamed(next) || (next.last && !best.last))) ? best : undefined;
}

const nameOf = ({ label, name = label }: SearchOption) => name;

const LETTER = '[\\p{L}\\p{N}]';
