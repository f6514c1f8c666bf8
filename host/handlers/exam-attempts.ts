import { and, eq, getTableColumns } from 'drizzle-orm';
import { nonEmpty } from '../../common/questions.ts';
import { getDb, schema } from '../../db/client.ts';
import { gradeAttempt } from '../lib/exams/grading.ts';
import { attemptsAtExam, attemptsOfStudent, examsOfGroup } from '../lib/exams/lists.ts';
import { examRows } from '../lib/exams/record.ts';
import { register } from '../lib/handlers.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { assertTenantOwns } from '../lib/identity/tenant.ts';
import { examQuestionStore } from '../lib/questions/store.ts';
import { refused } from '../lib/reasons.ts';
import { ownedRows, referredBy } from '../lib/rows.ts';

const { examAttempts, exams, groups, students } = schema;

/** The portal's token lets its holder answer as the student: it never leaves the database. */
const { sessionToken: _, ...ATTEMPT } = getTableColumns(examAttempts);

/* The exam portal makes, fills and first marks attempts; here they are read, marked anew and deleted. */
export const examAttemptOperations = {
  async listAttempts(ctx: SessionContext, examId: string) {
    const [, attempts] = await Promise.all([
      examRows.find(getDb(), ctx, examId),
      attemptsAtExam(getDb(), ctx, examId),
    ]);
    return attempts;
  },

  async getAttempt(ctx: SessionContext, id: string) {
    const found = await findAttempt(ctx, id);
    if (!found) return null;
    const { attempt, student } = found;
    return { ...attempt, student, questions: await examQuestionStore.list(getDb(), attempt.examId) };
  },

  async gradeEssays(
    ctx: SessionContext,
    { attemptId, grades }: { attemptId: string; grades: Record<string, number> },
  ) {
    await requirePermission(ctx, 'exams.grade');
    if (!nonEmpty(attemptId)) throw refused('invalid_value', 'attemptId is required');
    if (!grades || typeof grades !== 'object') throw refused('invalid_value', 'grades object is required');
    const { attempt } = (await findAttempt(ctx, attemptId)) ?? attemptMissing();
    const questions = await examQuestionStore.list(getDb(), attempt.examId);
    const [graded] = await getDb()
      .update(examAttempts)
      .set(gradeAttempt(questions, attempt.answers, grades))
      .where(isAttempt(attempt))
      .returning(ATTEMPT);
    return graded ?? attemptMissing();
  },

  /** A student has one attempt at an exam: without it he can sit it again. */
  async resetAttempt(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'exams.edit');
    const found = await findAttempt(ctx, id);
    if (found) await getDb().delete(examAttempts).where(isAttempt(found.attempt));
    return { ok: true };
  },

  async listForGroup(ctx: SessionContext, groupId: string) {
    const group = await ownedRows(groups, 'Group').get(getDb(), ctx, groupId);
    return group ? examsOfGroup(getDb(), ctx, group) : [];
  },

  async listForStudent(ctx: SessionContext, studentId: string) {
    const [, attempts] = await Promise.all([
      ownedRows(students, 'Student').get(getDb(), ctx, studentId),
      attemptsOfStudent(getDb(), ctx, studentId),
    ]);
    return attempts;
  },
};

export function registerExamAttemptsHandlers() {
  register('exams', examAttemptOperations);
}

/** An attempt belongs to the centre of its exam. */
async function findAttempt(ctx: SessionContext, id: string) {
  const [found] = await getDb()
    .select({
      attempt: ATTEMPT,
      student: { id: students.id, fullName: students.fullName, email: students.email },
      tenantId: exams.tenantId,
    })
    .from(examAttempts)
    .innerJoin(exams, eq(exams.id, examAttempts.examId))
    .leftJoin(students, referredBy(ctx, students, examAttempts.studentId))
    .where(eq(examAttempts.id, id));
  if (found) assertTenantOwns(ctx, found, 'Exam');
  return found;
}

const isAttempt = ({ id, examId }: { id: string; examId: string }) =>
  and(eq(examAttempts.id, id), eq(examAttempts.examId, examId));

function attemptMissing(): never {
  throw refused('gone', 'Attempt not found');
}
