import { eq, sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { ExamQuestion } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { examQuestionStore } from '../questions/store.ts';
import { refused } from '../reasons.ts';
import { saveExam } from './papers.ts';
import { examRows } from './record.ts';

const { examAttempts, examQuestions, exams } = schema;

const recomputeTotalMarks = (examId: string) =>
  sql`(select coalesce(sum(${examQuestions.marks}), 0) from ${examQuestions}
    where ${eq(examQuestions.examId, examId)})`;

/** After a change of the exam's questions. For `former`, see `saveExam`. */
export const syncTotalMarks = (db: Database, ctx: Caller, examId: string, former?: ExamQuestion[]) =>
  saveExam(db, ctx, examId, { totalMarks: recomputeTotalMarks(examId) }, former);

/** Reading an exam doesn't change it, so `updatedAt` stays. */
export const repairTotalMarks = (db: Database, ctx: Caller, examId: string) =>
  examRows.update(db, ctx, examId, {
    totalMarks: recomputeTotalMarks(examId),
    updatedAt: sql`${exams.updatedAt}`,
  });

/** The last questions get the remainder, one mark each: 30 marks for four questions are 7, 7, 8, 8. */
export async function distributeMarksEvenly(db: Database, ctx: Caller, examId: string, total: number) {
  const target = Math.floor(Number(total));
  const questions = target > 0 ? await examQuestionStore.list(db, examId) : [];
  if (questions.length === 0) return;
  if (target < questions.length) await assertNoPapers(db, examId, questions.length);

  const base = Math.floor(target / questions.length);
  const lastPlain = questions[questions.length - (target % questions.length) - 1];
  await db
    .update(examQuestions)
    .set({ marks: sql`${base} + (${examQuestions.position} > ${lastPlain?.position})::int` })
    .where(eq(examQuestions.examId, examId));
  await syncTotalMarks(db, ctx, examId, questions);
}

/** With so few marks, some questions would get 0, and essay marks that were already given would be lost. */
async function assertNoPapers(db: Database, examId: string, least: number) {
  if ((await db.$count(examAttempts, eq(examAttempts.examId, examId))) > 0)
    throw refused('total_below_questions', 'Every question of an exam with attempts carries a mark', {
      least,
    });
}
