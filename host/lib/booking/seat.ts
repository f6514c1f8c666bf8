import { and, eq, gt, lte } from 'drizzle-orm';
import { hasSeat, isRunning } from '../../../common/group-state.ts';
import { type Database, StatementError, schema } from '../../../db/client.ts';
import { countSeated, takeSeat } from '../enrolment/seats.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';
import { checkBookingCapacity } from '../memberships/capacity.ts';
import { codedError, type Reason } from '../reasons.ts';
import { ofTenant } from '../rows.ts';
import { isOver } from './outcome.ts';

const { groups } = schema;

interface Booking {
  /** The request's, which the enrolment bears too: by it the seat is found again. */
  id: string;
  groupId: string;
  studentId: string;
  /** That of the approval. */
  at: Date;
  /** The refusal when there is no such group, or it has no lessons any more. */
  groupGone: (reason?: Reason) => Error;
}

/** Enrols the student of a family's booking. Unlike at the desk, a closed group will do: priority seats need it. */
export async function bookSeat(transaction: Database, ctx: Caller, booking: Booking) {
  const { id, groupId, studentId, at, groupGone } = booking;
  const wanted = { id, groupId, studentId, createdAt: at };
  const { enrolment } = await takeSeat(transaction, ctx, wanted, async ({ group, ...seats }) => {
    // One that is archived, parked or over has no lessons, and nobody would see the child in it.
    const state = group && { ...group, ...seats };
    if (state && isOver({ group: state, lastDay: seats.lastDay }))
      throw groupGone(isRunning(state) ? 'term_over' : 'group_takes_nobody');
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

/** Takes a full group off the booking form. A capacity of 0 is no limit, and an older group may bear a date still. */
export async function disableGroupIfFull(db: Database, ctx: Caller, groupId: string) {
  const isFull = and(gt(groups.capacity, 0), lte(groups.capacity, countSeated(db, ctx, groupId)));
  await db
    .update(groups)
    .set({ status: 'inactive', archivedAt: null })
    .where(and(eq(groups.id, groupId), ofTenant(ctx, groups), eq(groups.status, 'active'), isFull));
}
