import { and, eq, gt, inArray, isNotNull, lte, ne, not, notInArray, or, type SQL, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';

const { subscriptions } = schema;

/**
 * Conditions on an enrolment. `ended`: a transfer ended it, or the undoing of one. The days tell which, since staff undo
 * a transfer in any order of steps. `left`: the student was once transferred from it, and may have come back.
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
    // Both ended on one day: that counts as undone too, unless he was transferred on from the second.
    and(eq(source.endDate, next.endDate), notInArray(next.id, sources)),
  );
  // An enrolment that lasted longer was no mistake: he had both seats for a while, and left one.
  const isSoon = lte(next.endDate, sql`${next.startDate} + 1`);
  const isUndone = and(isOver, isNotNull(next.endDate), isSoon, wentOnBefore) as SQL;
  const hasMoved = and(eq(next.startDate, source.endDate), not(isUndone));

  // The reason of a transfer is optional. The enrolment that it began refers to this one, unless it was deleted.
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
