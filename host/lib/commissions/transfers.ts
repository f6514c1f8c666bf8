import { and, eq, gt, inArray, isNotNull, lte, ne, not, notInArray, or, type SQL, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';

const { subscriptions } = schema;

/**
 * Conditions for enrolments. `ended`: the enrolment was ended by a transfer, or by undoing one. `left`: the student was
 * transferred from it, and may have come back. To undo a transfer, staff cancel the new enrolment (`next`) and resume
 * the old one (`source`), in any order, so the days have to tell what happened.
 */
export function findTransfers(db: Database, ctx: Caller) {
  const { id, transferReason } = subscriptions;
  const [source, next] = [alias(subscriptions, 'source'), alias(subscriptions, 'next')];
  const itsSource = next.transferredFromSubscriptionId;
  const transfers = (of: typeof source | typeof next, which: SQL | undefined) =>
    db
      .select({ id: of.id })
      .from(next)
      .innerJoin(source, eq(source.id, itsSource))
      .where(and(ofTenant(ctx, next), which));
  const sources = transfers(source, undefined);

  const isOver = eq(next.status, 'cancelled');
  const wentOnBefore = or(
    ne(source.status, 'cancelled'),
    gt(source.endDate, next.endDate),
    // Both ended on the same day: this counts as undone, unless the student was then transferred from `next`.
    and(eq(source.endDate, next.endDate), notInArray(next.id, sources)),
  );
  // If `next` lasted longer, it was no mistake: the student was in both groups for a while, and left one.
  const isSoon = lte(next.endDate, sql`${next.startDate} + 1`);
  const isUndone = and(isOver, isNotNull(next.endDate), isSoon, wentOnBefore) as SQL;
  const hasMoved = and(eq(next.startDate, source.endDate), not(isUndone));

  // A transfer is known by its reason, which is optional, or by the new enrolment, which may have been deleted.
  const hasReason = ne(transferReason, '');
  return {
    ended: or(
      inArray(id, transfers(source, hasMoved)),
      inArray(id, transfers(next, isUndone)),
      and(hasReason, notInArray(id, sources)),
    ),
    left: or(hasReason, inArray(id, sources)),
  };
}
