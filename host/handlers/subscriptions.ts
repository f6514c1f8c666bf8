import { and, eq, getTableColumns } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { addDays, todayUtc } from '../../common/day.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { Subscription } from '../../db/schema/index.ts';
import { recordActivity } from '../lib/activity.ts';
import { admitStudent, admitTransfer } from '../lib/enrolment/admission.ts';
import { generateUniqueAttendanceCode } from '../lib/enrolment/attendance-code.ts';
import { type EnrolmentWithRelations, listEnrolments } from '../lib/enrolment/list.ts';
import { freeingSeats, lockGroups, takeSeat } from '../lib/enrolment/seats.ts';
import { refuseSecondSeat } from '../lib/enrolment/second-seat.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { assertGiven } from '../lib/input.ts';
import { MANAGING_ROLES, notifyByRoles } from '../lib/notifications/inbox.ts';
import { limitOf } from '../lib/paging.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { fieldsOf, ofTenant, ownedRows, referredBy } from '../lib/rows.ts';
import { together } from '../lib/together.ts';

/* A subscription is a student's enrolment in a group, a "booking" to the staff. It has nothing to do with payment. */

const { groups, students, subscriptions } = schema;
const rows = ownedRows(subscriptions, 'Subscription');
const REASON_LENGTH = 500;

const FIELDS = ['studentId', 'groupId', 'startDate', 'endDate', 'status'] as const;
type Status = Subscription['status'];
type EnrolmentInput = Pick<Subscription, 'studentId' | 'groupId'> &
  Partial<Pick<Subscription, 'startDate' | 'endDate' | 'status'>>;

export type { EnrolmentWithRelations };

interface StatusChange {
  id: string;
  status: Status;
  /** The status that the screen showed. If it is no longer so, the change is refused. */
  seen?: Status;
  /** If it is given, a second seat in the subject is refused, unless the student's other groups are all among these. */
  alsoIn?: string[];
}

type SeenEnrolment = Pick<StatusChange, 'id' | 'seen'>;

interface Transfer {
  subscriptionId: string;
  targetGroupId: string;
  reason?: string | null;
  /** As in `StatusChange`. */
  alsoIn?: string[];
}

export const subscriptionOperations = {
  list: (ctx: SessionContext, only?: { groupIds?: string[] }) =>
    listEnrolments(getDb(), ctx, fieldsOf(only ?? {}, ['groupIds'])),
  listByGroup: (ctx: SessionContext, groupId: string) =>
    listEnrolments(getDb(), ctx, { groupIds: [groupId] }),
  listRecent: (ctx: SessionContext, page?: { limit?: number }) =>
    listEnrolments(getDb(), ctx, { limit: limitOf(page?.limit, 5) }),

  async create(ctx: SessionContext, input: EnrolmentInput) {
    const [, student] = await together(
      () => requirePermission(ctx, 'bookings.create'),
      () => findStudent(getDb(), ctx, fieldsOf(input, FIELDS).studentId),
    );
    const tenantId = requireTenant(ctx);
    const fields = fieldsOf(input, FIELDS);
    const status = fields.status || 'active';
    const wanted = { ...fields, status, endDate: endDateOn(status, { endDate: fields.endDate || null }) };
    const { enrolment, group, admitted } = await getDb().transaction(db =>
      takeSeat(db, ctx, wanted, seating => admitStudent(student, seating)),
    );

    const description = `Booked ${admitted.fullName || 'student'} into group ${group.name || 'group'}`;
    await Promise.all([
      recordActivity(ctx, 'booking.create', description, about(enrolment)),
      announceEnrolment(tenantId, admitted.fullName || 'A student', group.name || 'a group'),
    ]);
    return enrolment;
  },

  /** Capacity and gender aren't checked, so that staff can make exceptions. */
  async updateStatus(ctx: SessionContext, { id, status, seen, alsoIn }: StatusChange) {
    await requirePermission(ctx, 'bookings.edit');
    assertGiven({ status });
    const { from, changed, student } = await getDb().transaction(async db => {
      const before = await lockEnrolment(db, ctx, { id, seen });
      const resumed = before.status === 'cancelled' && status !== 'cancelled' ? await resume(db, before) : {};
      const endDate = endDateOn(status, before);
      const freed = before.status === 'active' && status !== 'active' ? [before.groupId] : [];
      const [changed, student] = await together(
        () => freeingSeats(db, ctx, freed, () => rows.update(db, ctx, id, { status, endDate, ...resumed })),
        () => findStudent(db, ctx, before.studentId),
        () => status === 'active' && refuseSecondSeat(db, ctx, before, alsoIn),
      );
      return { from: before.status, changed, student };
    });
    await recordActivity(ctx, 'booking.status_change', `Booking status: ${from} → ${status}`, {
      ...about(changed),
      metadata: { from, to: status, studentName: student?.fullName },
    });
    return changed;
  },

  async delete(ctx: SessionContext, input: string | SeenEnrolment) {
    await requirePermission(ctx, 'bookings.delete');
    const { enrolment, student } = await getDb().transaction(async db => {
      const enrolment = await lockEnrolment(db, ctx, typeof input === 'string' ? { id: input } : input);
      const freed = enrolment.status === 'active' ? [enrolment.groupId] : [];
      const [student] = await together(
        () => findStudent(db, ctx, enrolment.studentId),
        () => freeingSeats(db, ctx, freed, () => rows.remove(db, ctx, enrolment.id)),
      );
      return { enrolment, student };
    });
    await recordActivity(ctx, 'booking.delete', 'Deleted booking', {
      ...about(enrolment),
      metadata: { studentName: student?.fullName },
    });
    return { ok: true };
  },

  /** Ends the enrolment and begins a new one, with a new attendance code. */
  async transfer(ctx: SessionContext, input: Transfer) {
    await requirePermission(ctx, 'bookings.edit');
    requireTenant(ctx);
    const { subscriptionId, targetGroupId, alsoIn } = input;
    if (!subscriptionId) throw refused('invalid_value', 'subscriptionId is required');
    if (!targetGroupId) throw refused('invalid_value', 'targetGroupId is required');
    const reason = (typeof input.reason === 'string' && input.reason.trim().slice(0, REASON_LENGTH)) || null;
    const { source, enrolment, group } = await getDb().transaction(db =>
      move(db, ctx, { subscriptionId, targetGroupId, reason, alsoIn }),
    );

    const fromGroupName = source.group?.name ?? null;
    const names = `${source.studentName || 'student'} from ${fromGroupName || 'group'} to ${group.name || 'group'}`;
    await recordActivity(ctx, 'booking.transfer', `Transferred ${names}`, {
      ...about(enrolment),
      metadata: {
        fromSubscriptionId: source.id,
        fromGroupId: source.groupId,
        fromGroupName,
        toGroupId: group.id,
        toGroupName: group.name,
        reason,
      },
    });
    return enrolment;
  },
};

export function registerSubscriptionsHandlers() {
  register('subscriptions', subscriptionOperations);
}

const about = ({ id }: Subscription) => ({ resourceType: 'subscription', resourceId: id });

async function lockEnrolment(db: Database, ctx: SessionContext, { id, seen }: SeenEnrolment) {
  const enrolment = await rows.lock(db, ctx, id);
  if (seen && seen !== enrolment.status)
    throw refused('changed_since_seen', 'The enrolment has changed since it was read');
  return enrolment;
}

/** Teachers are paid for a student until the end date, so cancelling sets it, and undoing that removes it. */
function endDateOn(status: Status, { status: from, endDate }: { status?: Status; endDate: string | null }) {
  if (status === 'cancelled') return endDate ?? todayUtc();
  // Removed as soon as the enrolment is no longer cancelled, even if it is only `pending` for now.
  return from === 'cancelled' && endDate && endDate <= todayUtc() ? null : endDate;
}

/**
 * The changes for an enrolment that goes on. If it ended days ago, it begins anew, and a copy keeps the time before: the
 * teacher is paid for that, and not for the days in between.
 */
async function resume(db: Database, { id, ...ended }: Subscription) {
  if (!ended.endDate || addDays(ended.endDate, 1) >= todayUtc()) return { transferReason: null };
  const attendanceCode = await generateUniqueAttendanceCode(db, ended.tenantId);
  await db.insert(subscriptions).values({ ...ended, attendanceCode });
  return { transferReason: null, startDate: todayUtc(), createdAt: now() };
}

async function findStudent(db: Database, ctx: SessionContext, id: string) {
  const [student] = await db
    .select()
    .from(students)
    .where(and(eq(students.id, id), ofTenant(ctx, students)));
  return student;
}

function announceEnrolment(tenantId: string, studentName: string, groupName: string) {
  return notifyByRoles(tenantId, MANAGING_ROLES, {
    type: 'booking_request',
    title: 'New enrollment',
    body: `${studentName} was enrolled in ${groupName}`,
    i18nKey: 'notifications.events.subscription_created',
    i18nParams: { studentName, groupName },
    link: '/bookings',
  });
}

async function move(db: Database, ctx: SessionContext, transfer: Transfer) {
  const { subscriptionId, targetGroupId, reason, alsoIn } = transfer;
  // Locked, so that the second of two transfers at once finds the enrolment cancelled.
  const [source] = await db
    .select({
      ...getTableColumns(subscriptions),
      studentName: students.fullName,
      group: { name: groups.name, gender: groups.gender },
    })
    .from(subscriptions)
    .leftJoin(students, referredBy(ctx, students, subscriptions.studentId))
    .leftJoin(groups, referredBy(ctx, groups, subscriptions.groupId))
    .where(and(eq(subscriptions.id, subscriptionId), ofTenant(ctx, subscriptions)))
    .for('update', { of: subscriptions });
  if (!source) throw refused('gone', 'Subscription not found');
  if (source.status !== 'active')
    throw refused('enrolment_ended', 'Only active subscriptions can be transferred');
  if (source.groupId === targetGroupId)
    throw refused('same_group', 'Target group is the same as the current group');

  await lockGroups(db, ctx, [source.groupId, targetGroupId]); // at once: opposite transfers could deadlock
  const wanted = {
    studentId: source.studentId,
    groupId: targetGroupId,
    transferredFromSubscriptionId: source.id,
  };
  return freeingSeats(db, ctx, [source.groupId], async () => {
    // The seat first: whoever gets none in a full group isn't asked.
    const [{ enrolment, group }] = await together(
      () => takeSeat(db, ctx, wanted, seating => admitTransfer(source.group, seating)),
      () => refuseSecondSeat(db, ctx, wanted, alsoIn, source.groupId),
    );
    await rows.update(db, ctx, source.id, {
      status: 'cancelled',
      endDate: enrolment.startDate,
      transferReason: reason,
    });
    return { source, enrolment, group };
  });
}
