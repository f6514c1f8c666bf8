import { fold, plain, searcher } from '../../../../common/search.ts';
import type { Translate } from '../../contexts/language.tsx';
import { traitsOf } from '../../display/tell-apart.ts';
import type { Row, SearchOption } from './option-list.tsx';

interface Found {
  /** The best first: a whole name, then those with the most whole words, then what only stands beside a name. */
  options: readonly SearchOption[];
  /** Those that fit best, alike: Enter takes the first that can be had, and none that fits less. */
  best: readonly SearchOption[];
  /** Those whose whole name was typed. */
  named: readonly SearchOption[];
}

/** The option that a search leaves no doubt about, seen or unseen. */
export function clearlyMeant({ options, best, named }: Found, search: string) {
  const isClear = (named.length || options.filter(isChoosable).length) === 1;
  return search.trim() && isClear ? best.find(isChoosable) : undefined;
}

export const isChoosable = (row: Row): row is SearchOption => typeof row !== 'string' && !row.disabled;

/** The options that hold the search, be it in any order. What can't be seen counts only where nothing else is found. */
export function findOptions(options: readonly SearchOption[], search: string, t?: Translate): Found {
  if (!search.trim()) return { options, best: options, named: [] };
  const holdsAll = searcher(search);
  const words = search.trim().split(/\s+/).map(searcher);
  const holds = (...texts: (string | null | undefined)[]) =>
    holdsAll(...texts) || words.every(holdsWord => holdsWord(...texts));

  const seen = options.filter(({ label, hint, group }) => holds(label, hint, group));
  const found =
    seen.length > 0
      ? seen
      : options.filter(({ label, hint, group, known = {} }) =>
          holds(label, hint, group, ...traitsOf(known, t)),
        );

  const [name, typedWords] = [fold(search), wordsOf(search)];
  const byMisfit = Map.groupBy(found, ({ label, name: ownName = label }) => {
    if (!holds(label)) return Number.POSITIVE_INFINITY;
    if (fold(ownName) === name) return 0;
    const own = new Set(wordsOf(label));
    return 1 + typedWords.filter(word => !own.has(word)).length;
  });
  const ranked = [...byMisfit].sort(([one], [other]) => one - other).map(([, fitting]) => fitting);
  return { options: ranked.flat(), best: ranked[0] ?? [], named: byMisfit.get(0) ?? [] };
}

const wordsOf = (text: string) => plain(text).match(/[\p{L}\p{N}]+/gu) ?? [];
