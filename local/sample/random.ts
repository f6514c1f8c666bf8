/*
 * Turns a seed into a repeatable stream of random choices. The functions from one `createRandom`
 * call share its `state`, and each draw moves it on, so adding, removing or reordering a draw
 * changes what comes after it.
 */
import { addDays, daysBetween } from '../../common/day.ts';

export type Random = ReturnType<typeof createRandom>;

/** The same numbers for the same seed, so that all developers see the same centre. */
export function createRandom(seed: string) {
  // `>>> 0` keeps the sum within 32 bits. The seed `a` gives 7 * 31 + 97 = 314.
  let state = [...seed].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) >>> 0, 7);
  function next() {
    // `Math.imul` keeps the low 32 bits exact, where a plain product could pass 2 ** 53 and be
    // rounded.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  }
  /** Both ends included. */
  const int = (min: number, max: number) => min + Math.floor(next() * (max - min + 1));
  // For an empty list `int(0, -1)` is 0, so the result is undefined, which the cast hides.
  const pick = <T>(list: readonly T[]) => list[int(0, list.length - 1)] as T;

  return {
    int,
    pick,
    chance: (share: number) => next() < share,
    // Returns a new list with the same objects and leaves the given one in its order.
    shuffle: <T>(list: readonly T[]) =>
      list
        .map(item => ({ item, place: next() }))
        .sort((a, b) => a.place - b.place)
        .map(({ item }) => item),
    text: (symbols: string, length: number) => Array.from({ length }, () => pick([...symbols])).join(''),
    day: (first: string, last: string) => addDays(first, int(0, daysBetween(first, last))),
  };
}

/** Never returns the same value twice. */
export function withoutRepeats(draw: () => string) {
  // `draw` must have more possible values than are asked for, or the loop wouldn't end.
  const drawn = new Set<string>();
  return () => {
    let value = draw();
    while (drawn.has(value)) value = draw();
    drawn.add(value);
    return value;
  };
}
