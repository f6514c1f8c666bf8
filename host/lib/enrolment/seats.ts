import {
  and,
  eq,
  exists,
  inArray,
  isNull,
  ne,
  notExists,
  or,
  type SQL,
  type SQLWrapper,
  sql,
} from 'drizzle-orm';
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

/** Those that take a seat. */
export const activeEnrolments = (ctx: Caller) =>
  and(ofTenant(ctx, subscriptions), eq(subscriptions.status, 'active'));

export const seatedIn = (ctx: Caller, groupId: string | SQLWrapper) =>
  and(activeEnrolments(ctx), eq(subscriptions.groupId, groupId));

export const countSeated = (db: Database, ctx: Caller, groupId: string | SQLWrapper) =>
  db.$count(subscriptions, seatedIn(ctx, groupId));

/** Whether the group had bookings, and all of them are cancelled. */
export function isDeserted(db: Database, ctx: Caller) {
  const { groupId, status } = subscriptions;
  const bookings = (which?: SQL) =>
    db
      .select({ groupId })
      .from(subscriptions)
      .where(and(ofTenant(ctx, subscriptions), eq(groupId, groups.id), which));
  // Twice as a search: reading every booking of a group takes several times as long.
  return sql<boolean>`(${exists(bookings())} and ${notExists(bookings(ne(status, 'cancelled')))})`;
}

/** The ids of the groups in which the student sits. */
export const groupsOf = (db: Database, ctx: Caller, studentId: string | SQLWrapper) =>
  db
    .select({ groupId: subscriptions.groupId })
    .from(subscriptions)
    .where(and(activeEnrolments(ctx), eq(subscriptions.studentId, studentId)));

/** Set by screens that show where the students sit. */
export interface WithSeats {
  withSeats?: true;
}

/** A further column for a list of students. */
export const seatsColumn = (db: Database, ctx: Caller, { withSeats }: WithSeats) =>
  withSeats && { groupIds: sql<string[]>`array(${groupsOf(db, ctx, students.id)})` };

/**
 * Until the transaction ends, nobody else can take a seat in these groups, change them or delete them. To avoid
 * deadlocks, always lock in this order: booking request, enrolment, group, student.
 */
export const lockGroups = (transaction: Database, ctx: Caller, ids: string[]): Promise<Group[]> =>
  transaction
    .select()
    .from(groups)
    .where(and(inArray(groups.id, ids), ofTenant(ctx, groups)))
    .orderBy(groups.id)
    .for('no key update') // others can still add rows that refer to the group
    .execute(); // sends it at once, so that the next query waits for the lock

/** `extra` are priority seats above the capacity. */
export const hasFreeSeat = (db: Database, ctx: Caller, extra: SQLWrapper = sql`0`) =>
  or(eq(groups.capacity, 0), sql`${groups.capacity} + ${extra} > ${countSeated(db, ctx, groups.id)}`);

/**
 * Whether a group is inactive because a booking took its last seat. Such a group has no `archivedAt`, and neither have
 * those that staff archived in earlier versions, so it must also be full.
 */
const isClosedByBookings = (db: Database, ctx: Caller) =>
  sql<boolean>`(${groups.status} = 'inactive' and ${groups.archivedAt} is null and not ${hasFreeSeat(db, ctx)})`;

/** The groups that have lessons, including those that are closed because they are full. */
export const runningGroups = (db: Database, ctx: Caller) =>
  and(inUse(ctx, groups), or(eq(groups.status, 'active'), isClosedByBookings(db, ctx)));

export const bookableGroups = (ctx: Caller) => and(inUse(ctx, groups), eq(groups.status, 'active'));

/** Runs `work`, which frees seats, and then reopens the groups that had closed because they were full. */
export async function freeingSeats<T>(
  transaction: Database,
  ctx: Caller,
  groupIds: string[],
  work: () => Promise<T>,
): Promise<T> {
  if (!groupIds.length) return work();
  const these = and(inArray(groups.id, groupIds), ofTenant(ctx, groups));
  const [, closed] = await together(
    // Locked first. Otherwise a booking could close a group while it still counts the seat that becomes free.
    () => lockGroups(transaction, ctx, groupIds),
    // Before `work`: once a seat is free, they would count as archived by staff.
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

/** What decides whether a student gets a seat, read while the group is locked. */
export interface Seating {
  /** Undefined if the centre has no such group. */
  group: Group | undefined;
  taken: number;
  /** The last day of the group's term. */
  lastDay: string | null;
  /** The student is in the group already. */
  isSeated: boolean;
}

type NewEnrolment = Pick<Subscription, 'groupId' | 'studentId'> &
  Partial<Pick<Subscription, 'id' | 'status' | 'startDate' | 'endDate' | 'transferredFromSubscriptionId'>>;

/**
 * Every new enrolment goes through this, so that the last seat is never taken twice. The desk, transfers and families'
 * bookings have different rules: `admit` checks them and throws. Its result is returned as `admitted`.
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
    // A separate query: in one with the lock, the seats would be counted as they were before the wait for it.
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

/** A student without a branch, as after a booking without a group, gets the branch of his first group. */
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
      taken: countSeated(db, ctx, groupId),
      isSeated: sql<boolean>`${db.$count(subscriptions, his)} > 0`,
      lastDay: semesters.endDate,
    })
    .from(groups)
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .where(and(eq(groups.id, groupId), ofTenant(ctx, groups)));
  return seats ?? { taken: 0, isSeated: false, lastDay: null };
}
