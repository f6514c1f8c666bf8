import { ascending, type GradeTier, type Ladder } from './ladder.ts';

/* Every edit returns a new ladder, since other screens show the saved one. */

/** Splits the top tier; null if that is a single percent. */
export function addTier(ladder: Ladder): Ladder | null {
  const tiers = ascending(ladder);
  const top = tiers.pop() as GradeTier;
  const middle = Math.floor((top.min + top.max) / 2);
  if (middle >= top.max) return null;
  return [
    ...tiers,
    { ...top, max: middle },
    { min: middle + 1, max: top.max, label_ar: '', label_en: '', color: 'emerald', passed: true },
  ];
}

/** The tier below takes over the removed range. If there is none, the lowest tier now begins at 0. */
export function removeTier(ladder: Ladder, removed: GradeTier): Ladder {
  const rest = ascending(ladder.filter(tier => tier !== removed));
  const below = rest.find(tier => tier.max + 1 === removed.min);
  const [heir, change] = below ? [below, { max: removed.max }] : [rest[0], { min: 0 }];
  return rest.map(tier => (tier === heir ? { ...tier, ...change } : tier));
}

/** Leaves out a false `honor`: switched on and off again, it would count as a change. */
export function changeTier(tier: GradeTier, changes?: Partial<GradeTier>): GradeTier {
  const { honor, ...rest } = { ...tier, ...changes };
  return honor ? { ...rest, honor } : rest;
}
