import { and, count, gte, inArray, isNotNull, isNull, lt, lte, or, sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import type { Period } from './months.ts';

const { attendanceSessions, groups, subscriptions } = schema;

/** From one enrolment of a student in a group to its end. */
export interface Stay {
  startDate: string;
  endDate: string | null;
  /** It ended with a move to another group. */
  transferred: boolean;
}

/** The students of a group who came and went on the same days. */
export interface Cohort {
  /** The earliest first. */
  stays: Stay[];
  students: number;
}

export interface TaughtGroup {
  id: string;
  name: string;
  monthlyFeeEgp: number | null;
  archivedAt: Date | null;
  archivedForVerticalSwitchAt: Date | null;
  cohorts: Cohort[];
  sessionCount: number;
}

/** What every group did in the period, by the id of its present teacher: one round trip for the whole centre. */
export async function readTaughtGroups(db: Database, ctx: Caller, period: Period) {
  const { id, name, teacherId, monthlyFeeEgp, archivedAt, archivedForVerticalSwitchAt } = groups;
  const [rows, cohorts, sessions] = await Promise.all([
    db
      .select({ id, name, teacherId, monthlyFeeEgp, archivedAt, archivedForVerticalSwitchAt })
      .from(groups)
      .where(ofTenant(ctx, groups))
      .orderBy(name),
    readCohorts(db, ctx, period),
    countSessions(db, ctx, period),
  ]);
  const cohortsOf = Map.groupBy(cohorts, cohort => cohort.groupId);
  const sessionsOf = new Map(sessions.map(row => [row.groupId, row.count]));
  const taught = rows.map(group => ({
    ...group,
    cohorts: cohortsOf.get(group.id) ?? [],
    sessionCount: sessionsOf.get(group.id) ?? 0,
  }));
  return Map.groupBy(taught, group => group.teacherId);
}

function readCohorts(db: Database, ctx: Caller, { periodStart, periodEnd }: Period) {
  const { id, groupId, studentId, startDate, endDate, transferReason, transferredFromSubscriptionId } =
    subscriptions;
  // A transfer's reason is optional, but its successor always names it, mostly from another teacher's group.
  const succeeded = db
    .select({ id: transferredFromSubscriptionId })
    .from(subscriptions)
    .where(and(ofTenant(ctx, subscriptions), isNotNull(transferredFromSubscriptionId)));
  const transferred = sql`coalesce(${transferReason}, '') <> '' or ${inArray(id, succeeded)}`;
  const stay = sql`jsonb_build_object(
    'startDate', ${startDate}, 'endDate', ${endDate}, 'transferred', ${transferred})`;
  const perStudent = db
    .select({
      groupId,
      stays: sql<Stay[]>`jsonb_agg(${stay} order by ${startDate}, ${endDate})`.as('stays'),
    })
    .from(subscriptions)
    .where(
      and(
        ofTenant(ctx, subscriptions),
        lte(startDate, periodEnd),
        or(isNull(endDate), gte(endDate, periodStart)),
      ),
    )
    .groupBy(groupId, studentId)
    .as('per_student');
  return db
    .select({ groupId: perStudent.groupId, stays: perStudent.stays, students: count() })
    .from(perStudent)
    .groupBy(perStudent.groupId, perStudent.stays);
}

/** A lesson belongs to its day in UTC, so that every computer settles the same amount. */
function countSessions(db: Database, ctx: Caller, { periodStart, periodEnd }: Period) {
  const { groupId, startedAt, archivedAt } = attendanceSessions;
  return db
    .select({ groupId, count: count() })
    .from(attendanceSessions)
    .where(
      and(
        ofTenant(ctx, attendanceSessions),
        isNull(archivedAt),
        gte(startedAt, sql`${periodStart}::date::timestamp at time zone 'UTC'`),
        lt(startedAt, sql`(${periodEnd}::date + 1)::timestamp at time zone 'UTC'`),
      ),
    )
    .groupBy(groupId);
}
