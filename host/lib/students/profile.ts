import { and, desc, eq, sql } from 'drizzle-orm';
import { CHECKINS_SHOWN } from '../../../common/students.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { branchOfGroup } from '../branches.ts';
import { activeEnrolments, countSeated, runningGroups } from '../enrolment/seats.ts';
import type { Caller } from '../identity/tenant.ts';
import { type AsShown, ofTenant, referredBy } from '../rows.ts';

const { attendanceCheckins: checkins, attendanceSessions: sessions } = schema;
const { branches, groups, semesters, subjects, subscriptions, teachers } = schema;

export type StudentProfile = Awaited<ReturnType<typeof readProfile>>;
export type ActiveEnrolment = {
  groupId: string;
  groupName: string;
  branch: string | null;
  subjectName: string | null;
  semester?: { startDate: string; endDate: string } | null;
};

export async function readProfile(db: Database, ctx: Caller, student: Student) {
  const [enrolments, attendance] = await Promise.all([
    readEnrolments(db, ctx, student.id),
    readCheckins(db, ctx, student.id),
  ]);
  const entries = bySubject(enrolments);
  const stats = {
    totalSubjects: entries.length,
    activeSubjects: entries.filter(({ hasActive }) => hasActive).length,
    totalEnrollments: enrolments.length,
    attendanceCount: attendance.length,
  };
  return { student, subjects: entries, attendance, stats };
}

/** Students without an active enrolment have no key. `asShown` leaves out archived groups, and adds the terms. */
export async function readActiveEnrolments(db: Database, ctx: Caller, studentIds: string[], only: AsShown) {
  const { studentId } = subscriptions;
  const found = await db
    .select({
      studentId,
      groupId: groups.id,
      groupName: groups.name,
      branch: branches.name,
      subjectName: subjects.name,
      ...(only.asShown && { semester: { startDate: semesters.startDate, endDate: semesters.endDate } }),
    })
    .from(subscriptions)
    .innerJoin(groups, referredBy(ctx, groups, subscriptions.groupId))
    .leftJoin(subjects, referredBy(ctx, subjects, groups.subjectId))
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .leftJoin(branches, branchOfGroup(db, ctx))
    .where(
      and(
        activeEnrolments(ctx),
        only.asShown && runningGroups(db, ctx),
        sql`${studentId} = any(${sql.param(studentIds)}::uuid[])`, // one parameter for thousands of ids
      ),
    )
    .orderBy(subscriptions.createdAt);
  const byStudent: Record<string, ActiveEnrolment[]> = {};
  for (const { studentId, ...enrolment } of found) {
    byStudent[studentId] = [...(byStudent[studentId] ?? []), enrolment];
  }
  return byStudent;
}

function readEnrolments(db: Database, ctx: Caller, studentId: string) {
  const { id: subscriptionId, status, startDate, endDate, createdAt, attendanceCode } = subscriptions;
  return db
    .select({
      subscriptionId,
      status,
      startDate,
      endDate,
      createdAt,
      attendanceCode,
      group: {
        id: groups.id,
        name: groups.name,
        branch: branches.name,
        status: groups.status,
        archivedAt: groups.archivedAt,
        capacity: groups.capacity,
        archivedForVerticalSwitchAt: groups.archivedForVerticalSwitchAt,
        occupancyCount: countSeated(db, ctx, groups.id),
      },
      semester: { startDate: semesters.startDate, endDate: semesters.endDate },
      teacher: { id: teachers.id, name: teachers.name, commissionType: teachers.commissionType },
      subject: { id: subjects.id, name: subjects.name },
    })
    .from(subscriptions)
    .innerJoin(groups, referredBy(ctx, groups, subscriptions.groupId))
    .leftJoin(subjects, referredBy(ctx, subjects, groups.subjectId))
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .leftJoin(teachers, referredBy(ctx, teachers, groups.teacherId))
    .leftJoin(branches, branchOfGroup(db, ctx))
    .where(and(ofTenant(ctx, subscriptions), eq(subscriptions.studentId, studentId)))
    .orderBy(desc(createdAt));
}

/** Subjects with an active enrolment come first. Groups without a subject share one entry. */
function bySubject(enrolments: Awaited<ReturnType<typeof readEnrolments>>) {
  return [...Map.groupBy(enrolments, ({ subject }) => subject?.id ?? null)]
    .map(([id, gathered]) => ({
      id,
      name: gathered[0]?.subject?.name || 'Unknown',
      hasActive: gathered.some(({ status }) => status === 'active'),
      enrollments: gathered.map(({ subject: _, ...enrolment }) => enrolment),
    }))
    .sort((a, b) => Number(b.hasActive) - Number(a.hasActive) || a.name.localeCompare(b.name, 'ar'));
}

function readCheckins(db: Database, ctx: Caller, studentId: string) {
  const { id, checkedInAt, method, sessionId } = checkins;
  return db
    .select({
      id,
      checkedInAt,
      method,
      sessionId,
      startedAt: sessions.startedAt,
      groupId: groups.id,
      groupName: groups.name,
      subjectName: subjects.name,
    })
    .from(checkins)
    .innerJoin(sessions, referredBy(ctx, sessions, sessionId))
    .innerJoin(groups, referredBy(ctx, groups, sessions.groupId))
    .leftJoin(subjects, referredBy(ctx, subjects, groups.subjectId))
    .where(and(ofTenant(ctx, checkins), eq(checkins.studentId, studentId)))
    .orderBy(desc(sessions.startedAt), desc(checkedInAt))
    .limit(CHECKINS_SHOWN);
}
