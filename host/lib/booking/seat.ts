import { and, eq, gt, lte, ne, or } from 'drizzle-orm';
import { today } from '../../../common/day.ts';
import { hasSeat, isRunning } from '../../../common/group-state.ts';
import { type Database, StatementError, schema } from '../../../db/client.ts';
import { countSeated, takeSeat } from '../enrolment/seats.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';
import { checkBookingCapacity } from '../memberships/capacity.ts';
import { codedError, type Reason } from '../reasons.ts';
import { ofTenant } from '../rows.ts';

const { groups, subscriptions } = schema;

interface Booking {
  /** The request's, which the enrolment bears too. */
  id: string;
  groupId: string;
  studentId: string;
  /** The refusal when there is no such group, or it has no lessons any more. */
  groupGone: (reason?: Reason) => Error;
}

/** Enrols the student of a family's booking. Unlike at the desk, a closed group will do: priority seats need it. */
export async function bookSeat(transaction: Database, ctx: Caller, booking: Booking) {
  const { groupGone, ...wanted } = booking;
  const { groupId, studentId } = wanted;
  const { enrolment } = await takeSeat(transaction, ctx, wanted, async ({ group, ...seats }) => {
    // One that is archived, parked or over has no lessons, and nobody would see the child in it.
    const state = group && { ...group, ...seats };
    if (state && !isRunning(state)) throw groupGone('group_takes_nobody');
    if (seats.lastDay && seats.lastDay < today()) throw groupGone('term_over');
    if (group && hasSeat(group.capacity, seats.taken)) return; // a free seat is anybody's, and asking costs round trips
    const asked = { tenantId: requireTenant(ctx), groupId, studentId };
    const { allowed, reason } = await checkBookingCapacity(transaction, asked);
    if (reason === 'GROUP_NOT_FOUND') throw groupGone();
    if (!allowed) throw codedError('GROUP_FULL', 'This group is full — capacity reached.');
  }).catch(error => {
    if (!(error instanceof StatementError) || error.code !== '23505') throw error;
    throw codedError('STUDENT_ALREADY_ENROLLED', 'This student is already enrolled in this group.');
  });
  return enrolment;
}

/**
 * The seat that a booking made, or the one to which the child was transferred from it. Both, if staff have only half
 * undone the transfer.
 */
export const findSeatsOf = (db: Database, ctx: Caller, { id }: { id: string }) =>
  db
    .select()
    .from(subscriptions)
    .where(
      and(
        ofTenant(ctx, subscriptions),
        ne(subscriptions.status, 'cancelled'),
        or(eq(subscriptions.id, id), eq(subscriptions.transferredFromSubscriptionId, id)),
      ),
    );

/** Takes a full group off the booking form. A capacity of 0 is no limit, and an older group may bear a date still. */
export async function disableGroupIfFull(db: Database, ctx: Caller, groupId: string) {
  const isFull = and(gt(groups.capacity, 0), lte(groups.capacity, countSeated(db, ctx, groupId)));
  await db
    .update(groups)
    .set({ status: 'inactive', archivedAt: null })
    .where(and(eq(groups.id, groupId), ofTenant(ctx, groups), eq(groups.status, 'active'), isFull));
}
