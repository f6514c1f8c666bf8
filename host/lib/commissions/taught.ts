import { and, eq, gte, isNotNull, isNull, lt, lte, ne, or, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import type { Period } from './months.ts';

const { attendanceCheckins: checkins, attendanceSessions, groups, subscriptions } = schema;

/** One enrolment of a student in a group. */
export interface Stay {
  studentId: string;
  startDate: string;
  endDate: string | null;
  /** Ended by a transfer to another group, or taken back by the family within a day. */
  transferred: boolean;
}

export interface TaughtGroup {
  id: string;
  name: string;
  monthlyFeeEgp: number | null;
  status: Group['status'];
  archivedAt: Date | null;
  archivedForVerticalSwitchAt: Date | null;
  stays: Stay[];
  lessons: Lesson[];
}

interface Lesson {
  id: string;
  archivedAt: Date | null;
}

/** All groups of the centre, with their students and lessons in the period. */
export async function readTaughtGroups(db: Database, ctx: Caller, period: Period) {
  const { id, name, teacherId, monthlyFeeEgp, status, archivedAt, archivedForVerticalSwitchAt } = groups;
  const [rows, stays, lessons] = await Promise.all([
    db
      .select({ id, name, teacherId, monthlyFeeEgp, status, archivedAt, archivedForVerticalSwitchAt })
      .from(groups)
      .where(ofTenant(ctx, groups))
      .orderBy(name),
    readStays(db, ctx, period),
    readLessons(db, ctx, period),
  ]);
  const staysOf = Map.groupBy(stays, stay => stay.groupId);
  const lessonsOf = Map.groupBy(lessons, lesson => lesson.groupId);
  return rows.map(group => ({
    ...group,
    stays: staysOf.get(group.id) ?? [],
    lessons: lessonsOf.get(group.id) ?? [],
  }));
}

/** The enrolments in the period. */
function readStays(db: Database, ctx: Caller, { periodStart, periodEnd }: Period) {
  const { id, groupId, studentId, startDate, endDate, status } = subscriptions;
  const { transferredFromSubscriptionId, transferReason } = subscriptions;
  const next = alias(subscriptions, 'next');
  const continued = db
    .select({ id: next.transferredFromSubscriptionId, day: next.startDate })
    .from(next)
    .where(and(ofTenant(ctx, next), isNotNull(next.transferredFromSubscriptionId)));
  // The reason for a transfer is optional, and the new enrolment may have been deleted: either is enough.
  const wasLeft = or(ne(transferReason, ''), sql`(${id}, ${endDate}) in ${continued}`);
  // A transfer to the wrong group, cancelled on the same day.
  const wasMistake = and(isNotNull(transferredFromSubscriptionId), eq(startDate, endDate));
  // Earlier versions kept the end date when a transfer was undone, though the student is in the group again.
  const isBack = and(ne(status, 'cancelled'), wasLeft);
  const stays = db
    .select({
      groupId,
      studentId,
      startDate: sql<string>`${startDate}`.as('first_day'),
      endDate: sql<string | null>`case when ${isBack} then null
        else coalesce(${endDate}, ${lastDayAttended(db)}) end`.as('last_day'),
      transferred: sql<boolean>`coalesce(${and(eq(status, 'cancelled'), or(wasLeft, wasMistake))}, false)`.as(
        'transferred',
      ),
    })
    .from(subscriptions)
    .where(and(ofTenant(ctx, subscriptions), lte(startDate, periodEnd)))
    .as('stays');
  return db
    .select()
    .from(stays)
    .where(or(isNull(stays.endDate), gte(stays.endDate, periodStart)));
}

/** Other programs cancel enrolments without an end date. Then the student's last lesson counts as the last day. */
function lastDayAttended(db: Database) {
  const { groupId, studentId, startDate, status } = subscriptions;
  const lastLesson = db
    .select({ day: sql`max(${attendanceSessions.startedAt} at time zone 'UTC')::date` })
    .from(checkins)
    .innerJoin(attendanceSessions, eq(attendanceSessions.id, checkins.sessionId))
    .where(and(eq(checkins.studentId, studentId), eq(attendanceSessions.groupId, groupId)));
  return sql`case when ${status} = 'cancelled' then greatest(${startDate}, ${lastLesson}) end`;
}

function readLessons(db: Database, ctx: Caller, period: Period) {
  const { id, groupId, archivedAt } = attendanceSessions;
  return db.select({ id, groupId, archivedAt }).from(attendanceSessions).where(startedIn(ctx, period));
}

/** The groups whose roll was called, by month. Archived roll calls count too: they are put away, not undone. */
export function readCalledGroups(db: Database, ctx: Caller, period: Period) {
  const { groupId, startedAt } = attendanceSessions;
  const month = sql<string>`to_char(${startedAt} at time zone 'UTC', 'YYYY-MM')`;
  return db.selectDistinct({ groupId, month }).from(attendanceSessions).where(startedIn(ctx, period));
}

/** Days are in UTC, so that the amount is the same on every computer. */
const startedIn = (ctx: Caller, { periodStart, periodEnd }: Period) =>
  and(
    ofTenant(ctx, attendanceSessions),
    gte(attendanceSessions.startedAt, sql`${periodStart}::date::timestamp at time zone 'UTC'`),
    lt(attendanceSessions.startedAt, sql`(${periodEnd}::date + 1)::timestamp at time zone 'UTC'`),
  );
