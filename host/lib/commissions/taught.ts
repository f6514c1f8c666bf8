import { and, eq, gte, isNotNull, isNull, lt, lte, min, ne, or, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import type { Period } from './months.ts';
import { findTransfers } from './transfers.ts';

const { attendanceCheckins: checkins, attendanceSessions, groups, subscriptions } = schema;

/** One enrolment of a student in a group. */
export interface Stay {
  startDate: string;
  endDate: string | null;
  /** Ended by a transfer to another group. */
  transferred: boolean;
}

/** The students of a group whose enrolments have the same days. */
export interface Cohort {
  stays: Stay[];
  /** When each student was first enrolled in the group, in milliseconds. */
  joinedAt: number[];
}

export interface TaughtGroup {
  id: string;
  name: string;
  monthlyFeeEgp: number | null;
  status: Group['status'];
  archivedAt: Date | null;
  archivedForVerticalSwitchAt: Date | null;
  cohorts: Cohort[];
  /** When each lesson began, in milliseconds. */
  lessons: number[];
}

/** All groups of the centre, with their students and lessons in the period. */
export async function readTaughtGroups(db: Database, ctx: Caller, period: Period) {
  const { id, name, teacherId, monthlyFeeEgp, status, archivedAt, archivedForVerticalSwitchAt } = groups;
  const [rows, cohorts, lessons] = await Promise.all([
    db
      .select({ id, name, teacherId, monthlyFeeEgp, status, archivedAt, archivedForVerticalSwitchAt })
      .from(groups)
      .where(ofTenant(ctx, groups))
      .orderBy(name),
    readCohorts(db, ctx, period),
    readLessons(db, ctx, period),
  ]);
  const cohortsOf = Map.groupBy(cohorts, cohort => cohort.groupId);
  const lessonsOf = Map.groupBy(lessons, lesson => lesson.groupId);
  return rows.map(group => ({
    ...group,
    cohorts: cohortsOf.get(group.id) ?? [],
    lessons: (lessonsOf.get(group.id) ?? []).map(({ startedAt }) => startedAt.getTime()),
  }));
}

function readCohorts(db: Database, ctx: Caller, { periodStart, periodEnd }: Period) {
  const { groupId, studentId, startDate, endDate, status, createdAt } = subscriptions;
  const transfers = findTransfers(db, ctx);
  // Enrolments that are active again after a transfer was undone. Earlier versions didn't remove their end date.
  const resumed = and(ne(status, 'cancelled'), transfers.left);
  const stays = db
    .select({
      groupId,
      studentId,
      startDate,
      endDate: sql<string | null>`case when ${resumed} then null else ${lastDay(db, ctx)} end`.as('last_day'),
      transferred: sql<boolean>`coalesce(${and(eq(status, 'cancelled'), transfers.ended)}, false)`.as(
        'transferred',
      ),
    })
    .from(subscriptions)
    .where(
      and(
        ofTenant(ctx, subscriptions),
        lte(startDate, periodEnd),
        or(isNull(endDate), gte(endDate, periodStart), resumed),
      ),
    )
    .as('stays');
  const stay = sql`jsonb_build_object(
    'startDate', ${stays.startDate}, 'endDate', ${stays.endDate}, 'transferred', ${stays.transferred})`;
  // Not from `stays`: a student who came back may have an enrolment that ended before the period.
  const seats = db
    .select({ groupId, studentId, joinedAt: min(createdAt).as('joined_at') })
    .from(subscriptions)
    .where(ofTenant(ctx, subscriptions))
    .groupBy(groupId, studentId)
    .as('seats');
  const perStudent = db
    .select({
      groupId: stays.groupId,
      studentId: stays.studentId,
      stays: sql<Stay[]>`jsonb_agg(${stay} order by ${stays.startDate}, ${stays.endDate})`.as('stays'),
    })
    .from(stays)
    .where(or(isNull(stays.endDate), gte(stays.endDate, periodStart)))
    .groupBy(stays.groupId, stays.studentId)
    .as('per_student');
  return db
    .select({
      groupId: perStudent.groupId,
      stays: perStudent.stays,
      joinedAt: sql<number[]>`jsonb_agg(extract(epoch from ${seats.joinedAt}) * 1000)`,
    })
    .from(perStudent)
    .innerJoin(seats, and(eq(seats.groupId, perStudent.groupId), eq(seats.studentId, perStudent.studentId)))
    .groupBy(perStudent.groupId, perStudent.stays);
}

/**
 * The last day of an enrolment. Earlier versions and other programs cancel without an end date. Then it is the day of
 * the last lesson that the student attended or, if there is none, the end of the first month, but not after the day on
 * which he came back.
 */
function lastDay(db: Database, ctx: Caller) {
  const { groupId, studentId, startDate, endDate, status, createdAt } = subscriptions;
  const later = alias(subscriptions, 'later');
  const isLater = sql`(${later.startDate}, ${later.createdAt}) > (${startDate}, ${createdAt})`;
  const sameSeat = and(eq(later.groupId, groupId), eq(later.studentId, studentId));
  const back = db
    .select({ day: min(later.startDate).as('day') })
    .from(later)
    .where(and(ofTenant(ctx, later), sameSeat, isLater))
    .as('back');
  const lessonDay = sql`(${attendanceSessions.startedAt} at time zone 'UTC')::date`;
  const lastLesson = db
    .select({ day: sql`max(${lessonDay})` })
    .from(checkins)
    .innerJoin(attendanceSessions, eq(attendanceSessions.id, checkins.sessionId))
    .where(
      and(
        eq(checkins.studentId, studentId),
        eq(attendanceSessions.groupId, groupId),
        sql`${lessonDay} >= ${startDate} and ${lessonDay} < coalesce(${back.day}, 'infinity')`,
      ),
    );
  const firstMonth = sql`(date_trunc('month', ${startDate}::timestamp) + interval '1 month - 1 day')::date`;
  const supposed = db
    .select({ day: sql`least(${back.day}, coalesce(${lastLesson}, ${firstMonth}))` })
    .from(back);
  const isKnown = or(ne(status, 'cancelled'), isNotNull(endDate));
  return sql<string | null>`case when ${isKnown} then ${endDate} else ${supposed} end`;
}

function readLessons(db: Database, ctx: Caller, { periodStart, periodEnd }: Period) {
  const { groupId, startedAt, archivedAt } = attendanceSessions;
  // Days are in UTC, so that the amount is the same on every computer.
  return db
    .select({ groupId, startedAt })
    .from(attendanceSessions)
    .where(
      and(
        ofTenant(ctx, attendanceSessions),
        isNull(archivedAt),
        gte(startedAt, sql`${periodStart}::date::timestamp at time zone 'UTC'`),
        lt(startedAt, sql`(${periodEnd}::date + 1)::timestamp at time zone 'UTC'`),
      ),
    );
}
