import { and, count, desc, eq, gte, inArray, lt, lte, type SQLWrapper, sql } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { todayUtc } from '../../common/day.ts';
import { percentOf } from '../../common/percent.ts';
import { sumOf } from '../../common/sum.ts';
import { getDb, schema } from '../../db/client.ts';
import { branchOfGroup } from '../lib/branches.ts';
import { bookableGroups, runningGroups } from '../lib/enrolment/seats.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { register } from '../lib/registry.ts';
import { type AsShown, countWhere, inUse, ofTenant, referredBy } from '../lib/rows.ts';

const { bookingRequests, branches, groups, semesters, students, subjects, subscriptions, teachers } = schema;

export type DashboardSummary = Awaited<ReturnType<typeof dashboardOperations.summary>>;
type ActiveGroup = Awaited<ReturnType<typeof readActiveGroups>>[number];

export const dashboardOperations = {
  async summary(ctx: SessionContext, only?: AsShown) {
    const [headcounts, active, growthData, recentBookings, semesterStats, pending] = await Promise.all([
      countHeads(ctx, only),
      readActiveGroups(ctx, only),
      readGrowth(ctx),
      readRecentBookings(ctx, only),
      readSemesterStats(ctx, only),
      readPendingRequests(ctx),
    ]);
    const [top] = rankBy(active, group => group.subjectId);
    return {
      ...headcounts,
      // Without archived groups: their enrolments are never ended, and their seats aren't offered.
      ...(only?.asShown && { confirmedCount: sumOf(active, 'filled') }),
      totalCapacity: sumOf(active, 'capacity'),
      topSubject: top ? { name: top.first.subjectName ?? '—', ...top.load } : null,
      growthData,
      teacherPerf: rankBy(active, group => group.teacherId)
        .slice(0, 6)
        .map(({ first, load }) => ({
          teacher: first.teacherName ?? 'Unknown',
          subject: first.subjectName ?? '—',
          ...load,
        })),
      recentBookings,
      semesterStats,
      capacityInsights: fullest(active, only),
      ...(only?.asShown && { runningPcts: pctsOfRunning(active) }),
      ...pending,
    };
  },
};

export function registerDashboardHandlers() {
  register('dashboard', dashboardOperations);
}

/** With `asShown`, without enrolments in parked groups. */
function enrolments(ctx: SessionContext, only?: AsShown) {
  const inUseIds = getDb().select({ id: groups.id }).from(groups).where(inUse(ctx, groups));
  return and(ofTenant(ctx, subscriptions), only?.asShown && inArray(subscriptions.groupId, inUseIds));
}

/** Other programs store `confirmed` in place of `active`. */
const isActive = (ctx: SessionContext, only?: AsShown) =>
  and(enrolments(ctx, only), sql`${subscriptions.status} in ('active', 'confirmed')`);

const activeSemesters = (ctx: SessionContext) =>
  and(ofTenant(ctx, semesters), eq(semesters.status, 'active'));
const midnightUtc = (day: SQLWrapper) => sql`(${day}::timestamp at time zone 'UTC')`;

async function countHeads(ctx: SessionContext, only?: AsShown) {
  const db = getDb();
  const listed = inUse(ctx, students);
  const latestStart = sql`(select max(${semesters.startDate}) from ${semesters} where ${activeSemesters(ctx)})`;
  const perStudent = db
    .select({ enrolments: count().as('enrolments') })
    .from(subscriptions)
    .where(isActive(ctx, only))
    .groupBy(subscriptions.studentId)
    .as('per_student');
  const [counts] = await db
    .select({
      totalStudents: db.$count(students, listed),
      totalStudentsPrev: db.$count(students, and(listed, lt(students.createdAt, midnightUtc(latestStart)))),
      confirmedCount: sql`coalesce(sum(${perStudent.enrolments}), 0)`.mapWith(Number),
      returningCount: countWhere(sql`${perStudent.enrolments} > 1`),
      newCount: countWhere(sql`${perStudent.enrolments} = 1`),
    })
    .from(perStudent);
  return counts as NonNullable<typeof counts>;
}

function readActiveGroups(ctx: SessionContext, only?: AsShown) {
  const db = getDb();
  return db
    .select({
      groupId: groups.id,
      groupName: groups.name,
      branch: branches.name,
      subjectId: groups.subjectId,
      subjectName: subjects.name,
      teacherId: groups.teacherId,
      teacherName: teachers.name,
      filled: count(subscriptions.id),
      capacity: groups.capacity,
      isOver: sql<boolean | null>`${semesters.endDate} < ${todayUtc()}`,
    })
    .from(groups)
    .leftJoin(teachers, referredBy(ctx, teachers, groups.teacherId))
    .leftJoin(subjects, referredBy(ctx, subjects, groups.subjectId))
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .leftJoin(branches, branchOfGroup(db, ctx))
    .leftJoin(subscriptions, and(eq(subscriptions.groupId, groups.id), isActive(ctx)))
    .where(only?.asShown ? runningGroups(db, ctx) : bookableGroups(ctx))
    .groupBy(groups.id, teachers.id, subjects.id, semesters.id, branches.id)
    .orderBy(groups.name);
}

/** Adds up the groups of each teacher or subject, most students first. */
function rankBy(active: ActiveGroup[], keyOf: (group: ActiveGroup) => string | null) {
  return Array.from(Map.groupBy(active, keyOf).values(), own => {
    const students = sumOf(own, 'filled');
    const load = { students, groups: own.length, occupancy: percentOf(students, sumOf(own, 'capacity')) };
    return { first: own[0] as ActiveGroup, load };
  }).sort((a, b) => b.load.students - a.load.students);
}

const pctOf = ({ filled, capacity }: Pick<ActiveGroup, 'filled' | 'capacity'>) => (filled * 100) / capacity;

/** Of all groups with a capacity whose semester isn't over, to count the full ones: `fullest` has only four. */
const pctsOfRunning = (active: ActiveGroup[]) =>
  active.filter(({ isOver, capacity }) => !isOver && capacity > 0).map(pctOf);

/** With `asShown`, groups that don't fill up any more come last: they would hide those with a seat left. */
function fullest(active: ActiveGroup[], only?: AsShown) {
  const isLast = (group: ActiveGroup) => Boolean(only?.asShown && (group.isOver || pctOf(group) >= 100));
  return active
    .filter(group => group.capacity > 0)
    .sort((a, b) => Number(isLast(a)) - Number(isLast(b)) || pctOf(b) - pctOf(a))
    .slice(0, 4)
    .map(({ subjectId, teacherId, isOver, ...group }) => ({ ...group, pct: pctOf(group) }));
}

/** Enrolments of any status in this month and the five before it, in the application's time zone. */
async function readGrowth(ctx: SessionContext) {
  const today = now();
  const firstOf = (offset: number) => new Date(today.getFullYear(), today.getMonth() + offset, 1);
  const months = [-5, -4, -3, -2, -1, 0].map(offset => {
    const label = firstOf(offset).toLocaleDateString('en-US', { month: 'short', year: '2-digit' });
    const { createdAt } = subscriptions;
    return [
      label,
      countWhere(and(gte(createdAt, firstOf(offset)), lt(createdAt, firstOf(offset + 1)))),
    ] as const;
  });
  const [counts] = await getDb()
    .select(Object.fromEntries(months))
    .from(subscriptions)
    .where(ofTenant(ctx, subscriptions));
  return months.map(([month]) => ({ month, students: counts?.[month] ?? 0 }));
}

function readRecentBookings(ctx: SessionContext, only?: AsShown) {
  const orDash = (name: SQLWrapper) => sql<string>`coalesce(${name}, '—')`;
  return getDb()
    .select({
      studentName: orDash(students.fullName),
      subject: orDash(subjects.name),
      group: orDash(groups.name),
    })
    .from(subscriptions)
    .leftJoin(students, referredBy(ctx, students, subscriptions.studentId))
    .leftJoin(groups, referredBy(ctx, groups, subscriptions.groupId))
    .leftJoin(subjects, referredBy(ctx, subjects, groups.subjectId))
    .where(enrolments(ctx, only))
    .orderBy(desc(subscriptions.createdAt))
    .limit(5);
}

async function readSemesterStats(ctx: SessionContext, only?: AsShown) {
  const { name: semester, startDate, endDate } = semesters;
  const madeWithin = and(
    gte(subscriptions.createdAt, midnightUtc(startDate)),
    lte(subscriptions.createdAt, midnightUtc(endDate)),
  );
  const latest = await getDb()
    .select({ semester, startDate, endDate, count: count(subscriptions.id) })
    .from(semesters)
    .leftJoin(subscriptions, and(isActive(ctx, only), madeWithin))
    .where(activeSemesters(ctx))
    .groupBy(semesters.id)
    .orderBy(desc(startDate))
    .limit(6);
  return latest.map(({ startDate, endDate, ...row }, i) => {
    const before = latest[i + 1]?.count ?? 0;
    // Enrolments that are still to come are no fall.
    const isOpen = only?.asShown ? endDate >= todayUtc() : startDate > todayUtc();
    return { ...row, changePct: isOpen ? 0 : percentOf(row.count - before, before) };
  });
}

async function readPendingRequests(ctx: SessionContext) {
  const { id, studentName, paymentMethod, createdAt } = bookingRequests;
  const newest = await getDb()
    .select({
      ...{ id, studentName, paymentMethod, createdAt },
      subjectName: subjects.name,
      groupName: groups.name,
      total: sql`count(*) over ()`.mapWith(Number),
    })
    .from(bookingRequests)
    .leftJoin(subjects, referredBy(ctx, subjects, bookingRequests.subjectId))
    .leftJoin(groups, referredBy(ctx, groups, bookingRequests.requestedGroupId))
    .where(and(ofTenant(ctx, bookingRequests), eq(bookingRequests.status, 'pending')))
    .orderBy(desc(createdAt))
    .limit(4);
  return {
    pendingRequests: newest.map(({ total, ...request }) => request),
    pendingRequestsTotal: newest[0]?.total ?? 0,
  };
}
