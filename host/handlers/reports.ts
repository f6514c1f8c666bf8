import { and, count, countDistinct, eq, gte, inArray, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { BookingStatus } from '../../db/schema/index.ts';
import { activeEnrolments, runningGroups } from '../lib/enrolment/seats.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { register } from '../lib/registry.ts';
import { type AsShown, countWhere, inUseAsShown, ofTenant, referredBy } from '../lib/rows.ts';
import { ofBranch } from '../lib/students/branch.ts';

const { attendanceCheckins: checkins, attendanceSessions: sessions, bookingRequests, groups } = schema;
const { branches, semesters, students, subjects, subjectTeachers, subscriptions, teachers } = schema;

/**
 * Without an id, a report covers all semesters or branches. `asShown` leaves out parked records, but no attendance and
 * no bookings.
 */
export interface ReportScope extends AsShown {
  semesterId?: string;
  branchId?: string;
}

type Answer<Name extends keyof typeof reportOperations> = Awaited<
  ReturnType<(typeof reportOperations)[Name]>
>;
export type ReportOverview = Answer<'overview'>;
export type SubjectReportRow = Answer<'bySubject'>[number];
export type TeacherReportRow = Answer<'byTeacher'>[number];
export type GroupReportRow = Answer<'byGroup'>[number];

export const reportOperations = {
  async overview(ctx: SessionContext, scope: ReportScope) {
    const groupIds = await resolveGroupIdsForBranch(getDb(), ctx, scope.branchId);
    // If the branch has no groups, all numbers are 0, even those of students and booking requests.
    const [{ sessions, checkins, ...totals }, bookings, trend] =
      groupIds?.length === 0
        ? [NO_TOTALS, NO_BOOKINGS, []]
        : await Promise.all([
            countTotals(ctx, scope, groupIds),
            countBookings(ctx),
            readTrend(ctx, groupIds),
          ]);
    const attendance = { sessions, checkins, avgPerSession: ratio(checkins, sessions) };
    return { totals, attendance, bookings, trend };
  },

  async bySubject(ctx: SessionContext, scope: ReportScope) {
    const [active, teachersOf, withLoad] = await Promise.all([
      getDb()
        .select({
          id: subjects.id,
          name: subjects.name,
          level: subjects.level,
          courseCode: subjects.courseCode,
        })
        .from(subjects)
        .where(and(inUseAsShown(ctx, subjects, scope), eq(subjects.status, 'active')))
        .orderBy(subjects.name),
      countLinks(ctx, subjectTeachers.subjectId, subjectTeachers.teacherId),
      readLoad(ctx, scope, groups.subjectId),
    ]);
    return withLoad(active.map(subject => ({ ...subject, teachers: teachersOf(subject.id) })));
  },

  async byTeacher(ctx: SessionContext, scope: ReportScope) {
    const [active, subjectsOf, withLoad] = await Promise.all([
      getDb()
        .select({ id: teachers.id, name: teachers.name, specialization: teachers.specialization })
        .from(teachers)
        .where(and(inUseAsShown(ctx, teachers, scope), eq(teachers.active, true)))
        .orderBy(teachers.name),
      countLinks(ctx, subjectTeachers.teacherId, subjectTeachers.subjectId),
      readLoad(ctx, scope, groups.teacherId),
    ]);
    return withLoad(active.map(teacher => ({ ...teacher, subjects: subjectsOf(teacher.id) })));
  },

  async byGroup(ctx: SessionContext, scope: ReportScope) {
    const perGroup = { id: sessions.groupId, count: count() };
    const [found, sessionsOf, checkinsOf] = await Promise.all([
      readGroups(ctx, scope),
      getDb().select(perGroup).from(sessions).where(ofTenant(ctx, sessions)).groupBy(perGroup.id).then(byId),
      getDb()
        .select(perGroup)
        .from(checkins)
        .innerJoin(sessions, referredBy(ctx, sessions, checkins.sessionId))
        .where(ofTenant(ctx, checkins))
        .groupBy(perGroup.id)
        .then(byId),
    ]);
    return found
      .map(({ deliveryMode, meetingProvider, ...group }) => ({
        ...group,
        utilization: ratio(group.enrolled, group.capacity),
        sessions: sessionsOf(group.id),
        checkins: checkinsOf(group.id),
        attendanceRate: ratio(ratio(checkinsOf(group.id), sessionsOf(group.id)), group.enrolled),
        deliveryMode: deliveryMode || 'offline',
        meetingProvider: meetingProvider || null,
      }))
      .sort((a, b) => b.enrolled - a.enrolled);
  },
};

export function registerReportsHandlers() {
  register('reports', reportOperations);
}

const ratio = (part: number, whole: number) => (whole > 0 ? part / whole : 0);

function byId(counted: { id: unknown; count: number }[]) {
  const counts = new Map(counted.map(row => [row.id, row.count]));
  return (id: string) => counts.get(id) ?? 0;
}

const groupsIn = (ctx: SessionContext, { semesterId, branchId, asShown }: ReportScope) =>
  and(
    inUseAsShown(ctx, groups, { asShown }),
    semesterId ? eq(groups.semesterId, semesterId) : undefined,
    branchId ? eq(groups.branchId, branchId) : undefined,
  );

const groupIdsIn = (db: Database, ctx: SessionContext, scope: ReportScope) =>
  db.select({ id: groups.id }).from(groups).where(groupsIn(ctx, scope));

async function resolveGroupIdsForBranch(db: Database, ctx: SessionContext, branchId?: string) {
  return branchId ? (await groupIdsIn(db, ctx, { branchId })).map(group => group.id) : undefined;
}

const NO_TOTALS = {
  students: 0,
  teachers: 0,
  subjects: 0,
  groups: 0,
  activeSubscriptions: 0,
  sessions: 0,
  checkins: 0,
};

/** The semester only limits the enrolments. */
async function countTotals(ctx: SessionContext, scope: ReportScope, groupIds?: string[]) {
  const db = getDb();
  const { branchId, asShown } = scope;
  const hasGroup = groupsIn(ctx, { branchId, asShown });
  const distinctInBranch = (column: PgColumn) =>
    sql`${db
      .select({ count: countDistinct(column) })
      .from(groups)
      .where(hasGroup)}`.mapWith(Number);
  const held = and(ofTenant(ctx, sessions), groupIds && inArray(sessions.groupId, groupIds));
  const heldIds = db.select({ id: sessions.id }).from(sessions).where(held);

  const [totals] = await db
    .select({
      students: db.$count(
        students,
        and(inUseAsShown(ctx, students, scope), ofBranch(db, ctx, branchId, scope)),
      ),
      teachers: branchId
        ? distinctInBranch(groups.teacherId)
        : db.$count(teachers, and(inUseAsShown(ctx, teachers, scope), eq(teachers.active, true))),
      subjects: branchId
        ? distinctInBranch(groups.subjectId)
        : db.$count(subjects, and(inUseAsShown(ctx, subjects, scope), eq(subjects.status, 'active'))),
      groups: db.$count(
        groups,
        and(hasGroup, asShown ? runningGroups(db, ctx) : eq(groups.status, 'active')),
      ),
      activeSubscriptions: db.$count(
        subscriptions,
        and(activeEnrolments(ctx), inArray(subscriptions.groupId, groupIdsIn(db, ctx, scope))),
      ),
      sessions: db.$count(sessions, held),
      checkins: db.$count(
        checkins,
        and(ofTenant(ctx, checkins), groupIds && inArray(checkins.sessionId, heldIds)),
      ),
    })
    .from(sql`(select) as one_row`);
  return totals ?? NO_TOTALS;
}

const NO_BOOKINGS = { total: 0, pending: 0, approved: 0, rejected: 0, cancelled: 0 };

/** Booking requests belong to no branch and no semester. */
async function countBookings(ctx: SessionContext) {
  const countOf = (status: BookingStatus) => countWhere(eq(bookingRequests.status, status));
  const [counts] = await getDb()
    .select({
      total: count(),
      pending: countOf('pending'),
      approved: countOf('approved'),
      rejected: countOf('rejected'),
      cancelled: countOf('cancelled'),
    })
    .from(bookingRequests)
    .where(ofTenant(ctx, bookingRequests));
  return counts ?? NO_BOOKINGS;
}

/** Enrolments of any status in the last six months. Months without any are missing. */
function readTrend(ctx: SessionContext, groupIds?: string[]) {
  const month = sql<string>`to_char(${subscriptions.createdAt}, 'YYYY-MM')`;
  return getDb()
    .select({ month, subscriptions: count() })
    .from(subscriptions)
    .where(
      and(
        ofTenant(ctx, subscriptions),
        gte(subscriptions.createdAt, sql`now() - interval '6 months'`),
        groupIds && inArray(subscriptions.groupId, groupIds),
      ),
    )
    .groupBy(month)
    .orderBy(month);
}

/** Counts the teachers of each subject, or the subjects of each teacher. */
function countLinks(ctx: SessionContext, per: PgColumn, counted: PgColumn) {
  return getDb()
    .select({ id: per, count: countDistinct(counted) })
    .from(subjectTeachers)
    .where(ofTenant(ctx, subjectTeachers))
    .groupBy(per)
    .then(byId);
}

/** Returns a function that adds the number of groups and students to subjects or teachers, most students first. */
async function readLoad(ctx: SessionContext, scope: ReportScope, per: PgColumn) {
  const counted = await getDb()
    .select({ id: per, groups: countDistinct(groups.id), students: count(subscriptions.id) })
    .from(groups)
    .leftJoin(subscriptions, and(eq(subscriptions.groupId, groups.id), activeEnrolments(ctx)))
    .where(groupsIn(ctx, scope))
    .groupBy(per);
  const loads = new Map<unknown, { groups: number; students: number }>(
    counted.map(({ id, ...load }) => [id, load]),
  );
  return <Row extends { id: string }>(rows: Row[]) =>
    rows
      .filter(({ id }) => !scope.branchId || loads.has(id))
      .map(row => ({ ...row, ...(loads.get(row.id) ?? { groups: 0, students: 0 }) }))
      .sort((a, b) => b.students - a.students);
}

function readGroups(ctx: SessionContext, scope: ReportScope) {
  const { id, name, status, capacity, deliveryMode, meetingProvider } = groups;
  const db = getDb();
  return db
    .select({
      ...{ id, name, status, capacity, deliveryMode, meetingProvider },
      running: sql<boolean>`${runningGroups(db, ctx)}`,
      subject: subjects.name,
      level: subjects.level,
      courseCode: subjects.courseCode,
      semester: semesters.name,
      teacher: teachers.name,
      branch: branches.name,
      enrolled: count(subscriptions.id),
    })
    .from(groups)
    .leftJoin(subjects, referredBy(ctx, subjects, groups.subjectId))
    .leftJoin(teachers, referredBy(ctx, teachers, groups.teacherId))
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .leftJoin(branches, referredBy(ctx, branches, groups.branchId))
    .leftJoin(subscriptions, and(eq(subscriptions.groupId, id), activeEnrolments(ctx)))
    .where(groupsIn(ctx, scope))
    .groupBy(id, subjects.id, teachers.id, semesters.id, branches.id)
    .orderBy(name);
}
