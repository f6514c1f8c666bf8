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
  /** The id of the request. The enrolment gets the same. */
  id: string;
  groupId: string;
  studentId: string;
  /** Makes the error for a group that doesn't exist or has no more lessons. */
  groupGone: (reason?: Reason) => Error;
}

/** For families' bookings. Unlike at the desk, a group that is closed because it is full can have priority seats. */
export async function bookSeat(transaction: Database, ctx: Caller, booking: Booking) {
  const { groupGone, ...wanted } = booking;
  const { groupId, studentId } = wanted;
  const { enrolment } = await takeSeat(transaction, ctx, wanted, async ({ group, ...seats }) => {
    // In an archived, hidden or past group, nobody would see the student.
    if (group && !isRunning({ ...group, occupancyCount: seats.taken })) throw groupGone('group_takes_nobody');
    if (seats.lastDay && seats.lastDay < today()) throw groupGone('term_over');
    if (group && hasSeat(group.capacity, seats.taken)) return; // saves the queries for priority seats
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
 * The booking's enrolment or, after a transfer, the new one. Both, if staff have resumed the first without cancelling
 * the second.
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

/** Removes a full group from the booking form. Without `archivedAt`, it opens again when a seat becomes free. */
export async function disableGroupIfFull(db: Database, ctx: Caller, groupId: string) {
  const isFull = and(gt(groups.capacity, 0), lte(groups.capacity, countSeated(db, ctx, groupId)));
  await db
    .update(groups)
    .set({ status: 'inactive', archivedAt: null })
    .where(and(eq(groups.id, groupId), ofTenant(ctx, groups), eq(groups.status, 'active'), isFull));
}
