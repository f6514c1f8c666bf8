import { and, eq } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { MembershipTier } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { codedError } from '../reasons.ts';
import { ofTenant, ownedRows } from '../rows.ts';

const { membershipTiers } = schema;

export const tiers = ownedRows(membershipTiers, 'Membership tier', () =>
  codedError('TIER_NOT_FOUND', 'Tier not found'),
);

export const liveTiers = (ctx: Caller) =>
  and(ofTenant(ctx, membershipTiers), eq(membershipTiers.archived, false));

/** The database refuses a second tier with the same name or rank too. This check gives the refusal its code. */
export async function assertTierUnique(
  db: Database,
  ctx: Caller,
  tier: Pick<MembershipTier, 'name' | 'rank'> & { id?: string },
  refusals = {
    name: 'A tier with this name already exists.',
    rank: 'A tier with this rank already exists. Pick a different rank.',
  },
) {
  const others = (await db.select().from(membershipTiers).where(liveTiers(ctx))).filter(
    ({ id }) => id !== tier.id,
  );
  if (others.some(({ name }) => name.toLowerCase() === tier.name.toLowerCase())) {
    throw codedError('TIER_NAME_TAKEN', refusals.name);
  }
  if (others.some(({ rank }) => rank === tier.rank)) throw codedError('TIER_RANK_TAKEN', refusals.rank);
}
