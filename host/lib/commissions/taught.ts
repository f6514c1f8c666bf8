import { and, eq, gte, isNotNull, isNull, lt, lte, min, ne, or, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import type { Period } from './months.ts';
import { findTransfers } from './transfers.ts';

const { attendanceCheckins: checkins, attendanceSessions, groups, subscriptions } = schema;

/** From one enrolment of a student in a group to its end. */
export interface Stay {
  startDate: string;
  endDate: string | null;
  /** It ended with a move to another group. */
  transferred: boolean;
}

/** The students of a group who came and went on the same days. */
export interface Cohort {
  stays: Stay[];
  /** When each of them was first enrolled in the group, in milliseconds. */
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
  /** When each of them began, in milliseconds. */
  lessons: number[];
}

/** What every group did in the period: one round trip for the whole centre. */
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
  // A transfer that was undone: earlier versions left the enrolment its end date, though it runs again.
  const isBack = and(ne(status, 'cancelled'), transfers.left);
  const stays = db
    .select({
      groupId,
      studentId,
      startDate,
      endDate: sql<string | null>`case when ${isBack} then null else ${lastDay(db, ctx)} end`.as('last_day'),
      transferred: sql<boolean>`coalesce(${and(eq(status, 'cancelled'), transfers.ended)}, false)`.as(
        'transferred',
      ),
    })
    .from(subscriptions)
    .where(
      and(
        ofTenant(ctx, subscriptions),
        lte(startDate, periodEnd),
        or(isNull(endDate), gte(endDate, periodStart), isBack),
      ),
    )
    .as('stays');
  const stay = sql`jsonb_build_object(
    'startDate', ${stays.startDate}, 'endDate', ${stays.endDate}, 'transferred', ${stays.transferred})`;
  // Whoever comes back has an older enrolment, which may have ended before the period.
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
 * Of an enrolment. Earlier versions and other programs cancelled without a date: then the last lesson that the student
 * came to ends it, else its first month, and in any case his return.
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
  // By its day in UTC, so that every computer settles the same amount.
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
