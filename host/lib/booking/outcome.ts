import { and, eq, getTableColumns, inArray, ne, notExists, or, type SQL } from 'drizzle-orm';
import { today } from '../../../common/day.ts';
import { isRunning } from '../../../common/group-state.ts';
import { type Database, schema } from '../../../db/client.ts';
import { isClosedByBookings } from '../enrolment/seats.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant, referredBy } from '../rows.ts';
import { findKnownStudent } from '../students/same-child.ts';
import { type Applicant, asStudent, type RequestRow } from './requests.ts';

/* What became of families' bookings. */

const { bookingRequests: requests, groups, semesters, subscriptions } = schema;

type Enrolment = Awaited<ReturnType<typeof readEnrolments>>[number];
type Approved = Applicant & Pick<RequestRow, 'id' | 'requestedGroupId' | 'reviewedAt' | 'createdAt'>;

/**
 * The enrolments that an approved request led to, whatever the child is called now, and wherever he was transferred
 * since. The first bears the request's id, which a transfer remembers when both the enrolment and its group are gone;
 * older ones share an instant with their approval. His later ones in that group count too: staff may have ended the
 * first and taken him back. Without such a row, as after an older approval of a child who had his seat already, he is
 * recognised by name and phones. Where those leave a doubt, nothing is found, and what may be his is `unclear`.
 */
export async function findEnrolmentsOf(db: Database, ctx: Caller, request: Approved, unclear?: () => never) {
  const { id, requestedGroupId: groupId, reviewedAt, createdAt } = request;
  if (!reviewedAt) return [];
  const made = or(
    eq(subscriptions.id, id),
    eq(subscriptions.transferredFromSubscriptionId, id),
    groupId ? and(eq(subscriptions.groupId, groupId), eq(subscriptions.createdAt, reviewedAt)) : undefined,
  );
  const whose = db
    .select({ id: subscriptions.studentId })
    .from(subscriptions)
    .where(and(ofTenant(ctx, subscriptions), made));
  // Another booking for the group has a seat and a cancel link of its own.
  const ofOther = db
    .select({ id: requests.id })
    .from(requests)
    .where(
      and(
        ofTenant(ctx, requests),
        eq(requests.requestedGroupId, subscriptions.groupId),
        eq(requests.reviewedAt, subscriptions.createdAt),
        ne(requests.id, id),
      ),
    );
  const readSeats = (of: SQL) => readEnrolments(db, ctx, and(of, notExists(ofOther)));
  const his = await readSeats(inArray(subscriptions.studentId, whose));
  const first = his.filter(
    one =>
      [one.id, one.successorOf].includes(id) || (one.groupId === groupId && +one.createdAt === +reviewedAt),
  );
  if (first.length || !groupId) return withSuccessors(first, his);

  const { known, inDoubt } = await findKnownStudent(db, ctx, asStudent(request));
  const ids = [...known, ...inDoubt].map(student => student.id);
  const theirs = ids.length ? await readSeats(inArray(subscriptions.studentId, ids)) : [];
  // Whoever was transferred there since holds the seat of another booking too.
  const inGroup = theirs.filter(
    one => one.groupId === groupId && !(one.successorOf && one.createdAt > reviewedAt),
  );
  if (inDoubt.length) {
    // Also if just one of them sits there: the desk may have deleted his seat, and this one is his sister's.
    if (inGroup.some(({ status }) => status === 'active')) unclear?.();
    return [];
  }
  const since = inGroup.filter(one => one.createdAt >= createdAt);
  const later = theirs.filter(one => one.createdAt >= reviewedAt); // an earlier transfer was no affair of the booking's
  return withSuccessors(since.length ? since : inGroup, later);
}

/**
 * With those to which transfers led, and his later ones in each group: staff took him back. Whoever was transferred
 * there from elsewhere holds the seat of another booking.
 */
function withSuccessors(found: Enrolment[], all: Enrolment[]): Enrolment[] {
  const next = all.filter(
    one =>
      !found.includes(one) &&
      found.some(
        ({ id, groupId, createdAt }) =>
          id === one.successorOf ||
          (!one.successorOf && groupId === one.groupId && createdAt < one.createdAt),
      ),
  );
  return next.length ? withSuccessors([...found, ...next], all) : found;
}

export function readEnrolments(db: Database, ctx: Caller, which: SQL | undefined) {
  const { id, studentId, groupId, status, createdAt, attendanceCode } = subscriptions;
  return db
    .select({
      id,
      studentId,
      groupId,
      status,
      createdAt,
      attendanceCode,
      successorOf: subscriptions.transferredFromSubscriptionId,
      group: { ...getTableColumns(groups), closedByBookings: isClosedByBookings(db, ctx) },
      lastDay: semesters.endDate,
    })
    .from(subscriptions)
    .innerJoin(groups, referredBy(ctx, groups, groupId))
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .where(and(ofTenant(ctx, subscriptions), which));
}

/** The seat that a booking has now, or had last. */
export async function findSeatOf(db: Database, ctx: Caller, request: Approved) {
  const found = await findEnrolmentsOf(db, ctx, request);
  return found.findLast(({ status }) => status === 'active') ?? found.at(-1);
}

/** An approved request stands in the way of the next as long as the child holds its seat. */
export const isStillEnrolled = async (db: Database, ctx: Caller, request: Approved, from?: string) =>
  (await findEnrolmentsOf(db, ctx, request)).some(one => !hasEnded(one, from));

/** Whether it will have ended by the day `from`. */
export const hasEnded = (enrolment: Enrolment, from?: string) =>
  !['active', 'pending'].includes(enrolment.status) || isOver(enrolment, from);

/** Nobody ends the enrolments of a group that is archived, or whose term is over. */
export const isOver = ({ group, lastDay }: Pick<Enrolment, 'group' | 'lastDay'>, from = today()) =>
  !isRunning(group) || Boolean(lastDay && lastDay < from);
