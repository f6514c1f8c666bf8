import { and, eq, max, sql } from 'drizzle-orm';
import { hasSeat } from '../../../common/group-state.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { MembershipTier } from '../../../db/schema/index.ts';
import { countSeated } from '../enrolment/seats.ts';
import type { Caller } from '../identity/tenant.ts';
import { referredBy } from '../rows.ts';
import { getActiveMembership } from './active.ts';
import { unexpiredMemberships } from './members.ts';

const { groups, membershipTiers, studentMemberships } = schema;

type Reason =
  | 'OK'
  | 'PRIORITY_BOOKING'
  | 'GROUP_FULL'
  | 'GROUP_FULL_EVEN_FOR_PRIORITY'
  | 'GROUP_NOT_FOUND'
  | 'CROSS_TENANT';

/**
 * Whether a family's booking gets a seat. A tier with priority booking has extra seats in a full group. Reserves
 * nothing: call it while the group is locked, after `lockGroups` or in the `admit` of `takeSeat`.
 */
export async function checkBookingCapacity(
  db: Database,
  { tenantId, groupId, studentId }: { tenantId: string; groupId: string; studentId: string | null },
) {
  const [group] = await db
    .select({
      tenantId: groups.tenantId,
      capacity: groups.capacity,
      taken: countSeated(db, { user: { tenantId } }, groupId),
    })
    .from(groups)
    .where(eq(groups.id, groupId));
  if (!group) return verdict('GROUP_NOT_FOUND');
  if (group.tenantId !== tenantId) return verdict('CROSS_TENANT');
  if (hasSeat(group.capacity, group.taken)) return verdict('OK', group);

  const tier = (await getActiveMembership(db, tenantId, studentId))?.tier;
  if (!tier?.priorityBooking) return verdict('GROUP_FULL', group);
  const hasExtraSeat = group.taken < group.capacity + tier.priorityBookingExtraSeats;
  return verdict(hasExtraSeat ? 'PRIORITY_BOOKING' : 'GROUP_FULL_EVEN_FOR_PRIORITY', group, tier);
}

/** The most extra seats that a membership of any student brings. */
export function mostExtraSeats(db: Database, ctx: Caller) {
  const { priorityBooking, priorityBookingExtraSeats: extra } = membershipTiers;
  const most = db
    .select({ most: max(extra) })
    .from(studentMemberships)
    .innerJoin(membershipTiers, referredBy(ctx, membershipTiers, studentMemberships.tierId))
    .where(and(unexpiredMemberships(ctx), priorityBooking));
  return sql`coalesce((${most}), 0)`;
}

function verdict(reason: Reason, seats = { taken: 0, capacity: 0 }, tier: MembershipTier | null = null) {
  return {
    allowed: reason === 'OK' || reason === 'PRIORITY_BOOKING',
    reason,
    currentCount: seats.taken,
    baseCapacity: seats.capacity,
    effectiveCapacity: seats.capacity + (tier?.priorityBookingExtraSeats ?? 0),
    byPriorityBooking: reason === 'PRIORITY_BOOKING',
    tier,
  };
}
