import { isDeepStrictEqual } from 'node:util';
import { and, eq, type SQL } from 'drizzle-orm';
import { questionsOnPaper } from '../../common/papers.ts';
import { nonEmpty } from '../../common/questions.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { ExamAttempt } from '../../db/schema/index.ts';
import { outcomeOf, readGrades } from '../lib/exams/grading.ts';
import { attemptsAtExam, attemptsOfStudent, examsOfGroup } from '../lib/exams/lists.ts';
import { ATTEMPT, examsToMark, saveExam } from '../lib/exams/papers.ts';
import { examRows } from '../lib/exams/record.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { assertTenantOwns } from '../lib/identity/tenant.ts';
import { examQuestionStore as store } from '../lib/questions/store.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ofTenant, ownedRows, referredBy } from '../lib/rows.ts';

const { examAttempts, exams, groups, students } = schema;

/** The values on the screen: the call is refused if they differ now. */
type Seen = Partial<Pick<ExamAttempt, 'status' | 'score' | 'manualGrades' | 'totalMarks'>>;

/* The exam portal creates the attempts and marks them first. */
export const examAttemptOperations = {
  async listAttempts(ctx: SessionContext, examId: string) {
    const [, attempts] = await Promise.all([
      examRows.find(getDb(), ctx, examId),
      listMarked(ctx, eq(examAttempts.examId, examId), () => attemptsAtExam(getDb(), ctx, examId)),
    ]);
    return attempts;
  },

  async getAttempt(ctx: SessionContext, id: string) {
    const found = await findAttempt(getDb(), ctx, id);
    if (!found) return null;
    const { attempt, student } = found;
    return { ...attempt, student, questions: await store.list(getDb(), attempt.examId) };
  },

  async gradeEssays(
    ctx: SessionContext,
    { attemptId, grades, seen }: { attemptId: string; grades: Record<string, number>; seen?: Seen },
  ) {
    await requirePermission(ctx, 'exams.grade');
    if (!nonEmpty(attemptId)) throw refused('invalid_value', 'attemptId is required');
    if (!grades || typeof grades !== 'object') throw refused('invalid_value', 'grades object is required');
    return getDb().transaction(async db => {
      const attempt = await lockAttempt(db, ctx, attemptId);
      if (!attempt) throw refused('gone', 'Attempt not found');
      const questions = await store.list(db, attempt.examId);
      const manualGrades = readGrades(questionsOnPaper(attempt, questions), grades);
      // The same marks are stored already if the answer was lost and the screen sent them again.
      if (!isDeepStrictEqual(attempt.manualGrades, manualGrades)) assertUnchanged(attempt, seen);
      const outcome = outcomeOf(attempt, questions, manualGrades);
      await db.update(examAttempts).set(outcome).where(eq(examAttempts.id, attempt.id));
      return { ...attempt, ...outcome };
    });
  },

  /** Deletes the attempt, so that the student can sit the exam again. */
  async resetAttempt(ctx: SessionContext, input: string | { id: string; seen?: Seen }) {
    await requirePermission(ctx, 'exams.edit');
    const { id, seen } = typeof input === 'string' ? { id: input } : input;
    return getDb().transaction(async db => {
      const attempt = await lockAttempt(db, ctx, id);
      if (attempt) {
        assertUnchanged(attempt, seen);
        await db.delete(examAttempts).where(eq(examAttempts.id, id));
      }
      return { ok: true };
    });
  },

  async listForGroup(ctx: SessionContext, groupId: string) {
    const group = await ownedRows(groups, 'Group').get(getDb(), ctx, groupId);
    return group ? examsOfGroup(getDb(), ctx, group) : [];
  },

  async listForStudent(ctx: SessionContext, studentId: string) {
    const [, attempts] = await Promise.all([
      ownedRows(students, 'Student').get(getDb(), ctx, studentId),
      listMarked(ctx, eq(examAttempts.studentId, studentId), () =>
        attemptsOfStudent(getDb(), ctx, studentId),
      ),
    ]);
    return attempts;
  },
};

export function registerExamAttemptsHandlers() {
  register('exams', examAttemptOperations);
}

async function listMarked<T>(ctx: SessionContext, papers: SQL, list: () => Promise<T>) {
  const [listed, outdated] = await Promise.all([
    list(),
    examsToMark(getDb(), and(papers, ofTenant(ctx, exams))),
  ]);
  for (const { id } of outdated) {
    await getDb().transaction(async db => {
      await examRows.lock(db, ctx, id);
      await saveExam(db, ctx, id);
    });
  }
  return outdated.length > 0 ? list() : listed;
}

/** Attempts have no `tenantId`, but their exam has. */
async function findAttempt(db: Database, ctx: SessionContext, id: string) {
  const [found] = await db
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

/** Also locks the exam, so that its questions don't change before the transaction ends. */
async function lockAttempt(transaction: Database, ctx: SessionContext, id: string) {
  const found = await findAttempt(transaction, ctx, id);
  if (!found) return undefined;
  await examRows.lock(transaction, ctx, found.attempt.examId);
  const [attempt] = await transaction
    .select(ATTEMPT)
    .from(examAttempts)
    .where(eq(examAttempts.id, id))
    .for('update');
  return attempt;
}

function assertUnchanged(attempt: Seen, seen?: Seen) {
  const isOld = Object.entries(seen ?? {}).some(
    ([name, value]) => !isDeepStrictEqual(attempt[name as keyof Seen], value),
  );
  if (isOld) throw refused('paper_changed', 'The attempt was changed meanwhile');
}
