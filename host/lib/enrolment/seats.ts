import { and, countDistinct, eq, inArray, isNull, or, type SQLWrapper, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { todayUtc } from '../../../common/day.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Group, Subscription } from '../../../db/schema/index.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';
import { refused } from '../reasons.ts';
import { inUse, ofTenant, referredBy } from '../rows.ts';
import { together } from '../together.ts';
import { generateUniqueAttendanceCode } from './attendance-code.ts';

const { groups, semesters, students, subscriptions } = schema;

/** The enrolments that take a seat of a group, given by its id or by a column that holds one. */
export const seatedIn = (ctx: Caller, groupId: string | SQLWrapper) =>
  and(ofTenant(ctx, subscriptions), eq(subscriptions.groupId, groupId), eq(subscriptions.status, 'active'));

export const countSeated = (db: Database, ctx: Caller, groupId: string | SQLWrapper) =>
  db.$count(subscriptions, seatedIn(ctx, groupId));

/**
 * Those of the groups that the centre has. Until the transaction ends nobody else takes a seat in them, changes them
 * or deletes them. Locks are taken in one order everywhere: booking request, enrolment, group, student.
 */
export const lockGroups = (transaction: Database, ctx: Caller, ids: string[]): Promise<Group[]> =>
  transaction
    .select()
    .from(groups)
    .where(and(inArray(groups.id, ids), ofTenant(ctx, groups)))
    .orderBy(groups.id)
    .for('no key update') // rows that merely refer to a group need not wait
    .execute(); // at once, so that whoever counts the seats next has waited for the lock

/**
 * Whether a group was closed by the booking of its last seat. Such a group has no archive date. Those that staff
 * switched off in earlier versions have none either, so it must also have had as many students as it has seats, counting
 * those who left.
 */
export function isClosedByBookings(db: Database, ctx: Caller) {
  const { status, archivedAt, capacity } = groups;
  const had = db
    .select({ count: countDistinct(subscriptions.studentId) })
    .from(subscriptions)
    .where(and(ofTenant(ctx, subscriptions), eq(subscriptions.groupId, groups.id)));
  return sql<boolean>`(${status} = 'inactive' and ${archivedAt} is null and ${capacity} > 0 and ${capacity} <= (${had}))`;
}

/** The groups whose lessons take place, also those that bookings have closed: to staff they run like the others. */
export const runningGroups = (db: Database, ctx: Caller) =>
  and(inUse(ctx, groups), or(eq(groups.status, 'active'), isClosedByBookings(db, ctx)));

/** Those that take bookings. */
export const bookableGroups = (ctx: Caller) => and(inUse(ctx, groups), eq(groups.status, 'active'));

/** `extra` seats above the capacity count too. */
export const hasFreeSeat = (db: Database, ctx: Caller, extra: SQLWrapper = sql`0`) =>
  or(eq(groups.capacity, 0), sql`${groups.capacity} + ${extra} > ${countSeated(db, ctx, groups.id)}`);

/** Does the `work` that frees seats in groups, and then opens those again that only bookings had closed. */
export async function freeingSeats<T>(
  transaction: Database,
  ctx: Caller,
  groupIds: string[],
  work: () => Promise<T>,
): Promise<T> {
  if (!groupIds.length) return work();
  const these = and(inArray(groups.id, groupIds), ofTenant(ctx, groups));
  const [, closed] = await together(
    // Locked first: a booking that is about to close one of them still counts the seat that is now freed.
    () => lockGroups(transaction, ctx, groupIds),
    // Before the rows go that tell how many students a group had.
    () =>
      transaction
        .select({ id: groups.id })
        .from(groups)
        .where(and(these, isClosedByBookings(transaction, ctx))),
  );
  const done = await work();
  if (closed.length) {
    const ids = closed.map(({ id }) => id);
    await transaction
      .update(groups)
      .set({ status: 'active' })
      .where(and(these, inArray(groups.id, ids), isNull(groups.archivedAt), hasFreeSeat(transaction, ctx)));
  }
  return done;
}

/** How things stand in a group while it is locked. */
export interface Seating {
  /** Absent when the centre has no such group. */
  group: Group | undefined;
  closedByBookings: boolean;
  taken: number;
  /** That of its term, if it has one. */
  lastDay: string | null;
  /** The student has one of the seats already. */
  isSeated: boolean;
}

type NewEnrolment = Pick<Subscription, 'groupId' | 'studentId'> &
  Partial<Pick<Subscription, 'id' | 'status' | 'startDate' | 'endDate' | 'transferredFromSubscriptionId'>>;

/**
 * Enrols a student: the one way to a seat, so that two people never get the last one. Desk, transfer and public
 * booking each have their own rules: `admit` throws the refusal, and what it answers comes back as `admitted`.
 */
export async function takeSeat<Admitted>(
  transaction: Database,
  ctx: Caller,
  wanted: NewEnrolment,
  admit: (seating: Seating) => Admitted | Promise<Admitted>,
) {
  const tenantId = requireTenant(ctx);
  const [[group], seats, attendanceCode] = await together(
    () => lockGroups(transaction, ctx, [wanted.groupId]),
    // A statement of its own: one that had to wait for the lock would still count as of before the wait.
    () => readSeats(transaction, ctx, wanted),
    () => generateUniqueAttendanceCode(transaction, tenantId),
  );
  const admitted = await admit({ group, ...seats });
  if (!group) throw refused('group_not_found', 'Group not found');

  const startDate = wanted.startDate || todayUtc();
  const values = { ...wanted, tenantId, startDate, createdAt: now(), attendanceCode };
  const [[enrolment]] = await together(
    () => transaction.insert(subscriptions).values(values).returning(),
    () => joinBranch(transaction, ctx, wanted.studentId, group.branchId),
  );
  return { enrolment: enrolment as Subscription, group, admitted };
}

/** Whoever has no branch yet, as after a booking without a group, belongs to that of his first group. */
async function joinBranch(db: Database, ctx: Caller, studentId: string, branchId: string | null) {
  if (!branchId) return;
  await db
    .update(students)
    .set({ branchId })
    .where(and(eq(students.id, studentId), ofTenant(ctx, students), isNull(students.branchId)));
}

async function readSeats(db: Database, ctx: Caller, { groupId, studentId }: NewEnrolment) {
  const his = and(seatedIn(ctx, groupId), eq(subscriptions.studentId, studentId));
  const [seats] = await db
    .select({
      closedByBookings: isClosedByBookings(db, ctx),
      taken: countSeated(db, ctx, groupId),
      isSeated: sql<boolean>`${db.$count(subscriptions, his)} > 0`,
      lastDay: semesters.endDate,
    })
    .from(groups)
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .where(and(eq(groups.id, groupId), ofTenant(ctx, groups)));
  return seats ?? { closedByBookings: false, taken: 0, isSeated: false, lastDay: null };
}
