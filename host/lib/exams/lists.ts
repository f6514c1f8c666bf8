import { and, type Column, count, desc, eq, getTableColumns, isNull, or, type SQL, sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import { branchOfGroup } from '../branches.ts';
import type { Caller } from '../identity/tenant.ts';
import { countWhere, ofTenant, referredBy } from '../rows.ts';

const { branches, examAttempts, examQuestions, exams, groups, students, subjects, teachers, user } = schema;

export const selectExams = (db: Database, ctx: Caller, where: SQL | undefined) =>
  db
    .select({
      ...getTableColumns(exams),
      subjectName: subjects.name,
      courseCode: subjects.courseCode,
      groupName: groups.name,
      branchName: branches.name,
      /** Of the group. For an exam for all groups, whoever wrote it. */
      teacherName: sql<
        string | null
      >`case when ${groups.id} is null then ${user.name} else ${teachers.name} end`,
      questionCount: db.$count(examQuestions, eq(examQuestions.examId, exams.id)),
      attemptCount: db.$count(examAttempts, eq(examAttempts.examId, exams.id)),
    })
    .from(exams)
    .leftJoin(subjects, referredBy(ctx, subjects, exams.subjectId))
    .leftJoin(groups, referredBy(ctx, groups, exams.groupId))
    .leftJoin(branches, branchOfGroup(db, ctx))
    .leftJoin(teachers, referredBy(ctx, teachers, groups.teacherId))
    .leftJoin(user, referredBy(ctx, user, exams.createdBy))
    .where(where)
    .orderBy(desc(exams.createdAt));

/** Includes the exams for all groups of its subject. */
export async function examsOfGroup(
  db: Database,
  ctx: Caller,
  group: { id: string; subjectId: string | null },
) {
  const subjectWide = group.subjectId
    ? and(isNull(exams.groupId), eq(exams.subjectId, group.subjectId))
    : undefined;
  const isSubmitted = sql`${examAttempts.status} = 'submitted'`;
  const isMarked = sql`${isSubmitted} and not ${examAttempts.needsManualGrading}`;
  const averageOf = (marks: SQL | Column) =>
    sql<number | null>`(avg(${marks}) filter (where ${isMarked}))::float8`;
  const rows = await db
    .select({
      id: exams.id,
      slug: exams.slug,
      title: exams.title,
      titleAr: exams.titleAr,
      examType: exams.examType,
      status: exams.status,
      openAt: exams.openAt,
      closeAt: exams.closeAt,
      totalMarks: exams.totalMarks,
      durationMinutes: exams.durationMinutes,
      groupId: exams.groupId,
      subjectId: exams.subjectId,
      attempts: count(examAttempts.id),
      submitted: countWhere(isSubmitted),
      avgScore: averageOf(sql`coalesce(${examAttempts.score}, 0)`),
      avgTotal: averageOf(examAttempts.totalMarks),
    })
    .from(exams)
    .leftJoin(examAttempts, eq(examAttempts.examId, exams.id))
    .where(and(ofTenant(ctx, exams), or(eq(exams.groupId, group.id), subjectWide)))
    .groupBy(exams.id)
    .orderBy(desc(exams.openAt));
  return rows.map(exam => ({
    ...exam,
    openAt: exam.openAt.toISOString(),
    closeAt: exam.closeAt.toISOString(),
    isSubjectWide: exam.groupId === null,
  }));
}

const ATTEMPT_OUTCOME = {
  examId: examAttempts.examId,
  startedAt: examAttempts.startedAt,
  submittedAt: examAttempts.submittedAt,
  score: examAttempts.score,
  totalMarks: examAttempts.totalMarks,
  needsManualGrading: examAttempts.needsManualGrading,
};

/** Papers under way come first, since they have no `submittedAt`. */
export const attemptsAtExam = (db: Database, ctx: Caller, examId: string) =>
  db
    .select({
      ...ATTEMPT_OUTCOME,
      id: examAttempts.id,
      studentId: examAttempts.studentId,
      studentName: students.fullName,
      phone: students.phone,
      parentPhone: students.parentPhone,
      status: examAttempts.status,
    })
    .from(examAttempts)
    .innerJoin(exams, referredBy(ctx, exams, examAttempts.examId))
    .leftJoin(students, referredBy(ctx, students, examAttempts.studentId))
    .where(eq(examAttempts.examId, examId))
    .orderBy(desc(examAttempts.submittedAt), examAttempts.id);

export const attemptsOfStudent = (db: Database, ctx: Caller, studentId: string) =>
  db
    .select({
      ...ATTEMPT_OUTCOME,
      attemptId: examAttempts.id,
      attemptStatus: examAttempts.status,
      examSlug: exams.slug,
      examTitle: exams.title,
      examTitleAr: exams.titleAr,
      examType: exams.examType,
      examStatus: exams.status,
      subjectName: subjects.name,
      groupName: groups.name,
    })
    .from(examAttempts)
    .innerJoin(exams, referredBy(ctx, exams, examAttempts.examId))
    .leftJoin(subjects, referredBy(ctx, subjects, exams.subjectId))
    .leftJoin(groups, referredBy(ctx, groups, exams.groupId))
    .where(eq(examAttempts.studentId, studentId))
    .orderBy(desc(examAttempts.startedAt));
