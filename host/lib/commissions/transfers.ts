import { and, eq, gt, inArray, isNotNull, lte, ne, not, notInArray, or, type SQL, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';

const { subscriptions } = schema;

/**
 * Conditions on an enrolment. `ended`: a transfer ended it, to the next group or, undone, back to the one before. Which
 * follows from the days alone, whatever staff press first to undo one. `left`: he was ever transferred from it, and may
 * have come back.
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
    // All on one day: he left from where he was before, unless he was transferred further.
    and(eq(source.endDate, next.endDate), notInArray(next.id, sources)),
  );
  // Later he had both seats for a while, and left one: whoever is taken back after days begins a stay of his own.
  const isSoon = lte(next.endDate, sql`${next.startDate} + 1`);
  const isUndone = and(isOver, isNotNull(next.endDate), isSoon, wentOnBefore) as SQL;
  const hasMoved = and(eq(next.startDate, source.endDate), not(isUndone));

  // A transfer's reason is optional, but its successor always names it, unless that was deleted.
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
