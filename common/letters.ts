/** Whether a letter is missing, added or another. So for equal words too. */
export function differByOneLetter(a: string, b: string) {
  let same = 0;
  while (same < a.length && a[same] === b[same]) same++;
  const [restOfA, restOfB] = [a.slice(same), b.slice(same)];
  const [nextOfA, nextOfB] = [restOfA.slice(1), restOfB.slice(1)];
  return nextOfA === nextOfB || nextOfA === restOfB || restOfA === nextOfB;
}

/** Also if two neighbours are exchanged. */
export const areASlipApart = (a: string, b: string) =>
  differByOneLetter(a, b) ||
  Array.from(a).some((letter, i) => b === a.slice(0, i) + (a[i + 1] ?? '') + letter + a.slice(i + 2));
