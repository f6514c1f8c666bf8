import { hashString } from '../../shell/display/text-hash.ts';

const ACCENTS = ['sky', 'lavender', 'mint', 'peach', 'rose', 'lime'] as const;

export const accentAt = (position: number) => ACCENTS[position % ACCENTS.length] ?? ACCENTS[0];

/** From the row's id, so that its colour doesn't depend on the order of the list. */
export const accentIndexFor = (key: string) => hashString(key) % ACCENTS.length;

export function initialsOf(name?: string | null) {
  const [first = [], second] = (name ?? '')
    .trim()
    .split(/\s+/)
    .map(word => [...word]);
  const letters = second ? [first[0], second[0]] : first.slice(0, 2);
  return letters.join('').toUpperCase() || '—';
}
