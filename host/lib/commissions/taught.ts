import { and, count, gte, inArray, isNotNull, isNull, lt, lte, or, sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import type { Period } from './months.ts';

const { attendanceSessions, groups, subscriptions } = schema;

/** The enrolments of a group that began on one day and ended on one day, in the same way. */
export interface Cohort {
  startDate: string;
  endDate: string | null;
  transferred: boolean;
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
  const { id, groupId, startDate, endDate, transferReason, transferredFromSubscriptionId } = subscriptions;
  // A transfer's reason is optional, but its successor always names it, mostly from another teacher's group.
  const succeeded = db
    .select({ id: transferredFromSubscriptionId })
    .from(subscriptions)
    .where(and(ofTenant(ctx, subscriptions), isNotNull(transferredFromSubscriptionId)));
  const transferred = sql<boolean>`coalesce(${transferReason}, '') <> '' or ${inArray(id, succeeded)}`;
  return db
    .select({
      groupId,
      startDate: sql<string>`${startDate}::text`,
      endDate,
      transferred: transferred.as('transferred'),
      students: count(),
    })
    .from(subscriptions)
    .where(
      and(
        ofTenant(ctx, subscriptions),
        lte(startDate, periodEnd),
        or(isNull(endDate), gte(endDate, periodStart)),
      ),
    )
    .groupBy(groupId, startDate, endDate, sql`transferred`);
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
