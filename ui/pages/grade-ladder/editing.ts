import { ascending, type GradeTier, type Ladder } from './ladder.ts';

/* Every edit answers a new ladder of new tiers: the saved ones are being shown by other screens. */

/** Halves the top band to make room for a tier; null when it is a single percent. */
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

/** The band below takes the removed one's range; without one, the lowest band begins at 0. */
export function removeTier(ladder: Ladder, removed: GradeTier): Ladder {
  const rest = ascending(ladder.filter(tier => tier !== removed));
  const below = rest.find(tier => tier.max + 1 === removed.min);
  const [heir, change] = below ? [below, { max: removed.max }] : [rest[0], { min: 0 }];
  return rest.map(tier => (tier === heir ? { ...tier, ...change } : tier));
}

/** `honor` is there only where it is set, or one that was set and taken back would count as a change. */
export function changeTier(tier: GradeTier, changes?: Partial<GradeTier>): GradeTier {
  const { honor, ...rest } = { ...tier, ...changes };
  return honor ? { ...rest, honor } : rest;
}
