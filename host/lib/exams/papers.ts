import { and, eq, getTableColumns, isNotNull, or, sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { ExamAttempt, ExamQuestion } from '../../../db/schema/index.ts';
import { examQuestionStore } from '../questions/store.ts';
import { hasOtherKey, markAnew } from './grading.ts';

const { examAttempts, examQuestions } = schema;

/** The portal's token lets its holder answer as the student: it never leaves the database. */
const { sessionToken: _, ...COLUMNS } = getTableColumns(examAttempts);

export const ATTEMPT = {
  ...COLUMNS,
  /** Where nothing was answered, JSON's null may be stored. */
  answers: sql<ExamAttempt['answers']>`coalesce(nullif(${examAttempts.answers}, 'null'), '{}')`,
};

/** A paper can't wait for the marks of an essay that is gone, or that it never had. */
export const awaitsMarks = sql<boolean>`(${examAttempts.needsManualGrading} and exists (
  select from ${examQuestions}
  where ${examQuestions.examId} = ${examAttempts.examId} and ${examQuestions.questionType} = 'essay'
    and (${examAttempts.submittedAt} is null or ${examQuestions.createdAt} <= ${examAttempts.submittedAt})
    and (${examAttempts.manualGrades} -> ${examQuestions.id}::text) is null
))`;

/**
 * The questions that a paper is marked by. An essay that carries less by now still gives what it gave to another paper
 * of this total.
 */
export async function questionsOf(
  db: Database,
  { examId, totalMarks }: Pick<ExamAttempt, 'examId' | 'totalMarks'>,
) {
  const grades = sql`jsonb_each_text(case jsonb_typeof(${examAttempts.manualGrades})
    when 'object' then ${examAttempts.manualGrades} end)`;
  const [questions, given] = await Promise.all([
    examQuestionStore.list(db, examId),
    db
      .select({ id: sql<string>`grade.key`, marks: sql`ceil(max(grade.value::numeric))`.mapWith(Number) })
      .from(examAttempts)
      .crossJoin(sql`${grades} as grade`)
      .where(and(eq(examAttempts.examId, examId), eq(examAttempts.totalMarks, totalMarks)))
      .groupBy(sql`grade.key`),
  ]);
  const most = new Map(given.map(({ id, marks }) => [id, marks]));
  return questions.map(row => ({ ...row, marks: Math.max(row.marks, most.get(row.id) ?? 0) }));
}

/**
 * The papers that were handed in before a question got another key, or was deleted, get the difference that it makes
 * to them. The caller holds the exam's lock.
 */
export async function followQuestion(db: Database, before: ExamQuestion, after?: ExamQuestion) {
  if (!hasOtherKey(before, after)) return;
  const [questions, papers] = await Promise.all([
    examQuestionStore.list(db, before.examId),
    db
      .select(ATTEMPT)
      .from(examAttempts)
      .where(
        and(
          eq(examAttempts.examId, before.examId),
          or(isNotNull(examAttempts.score), examAttempts.needsManualGrading),
        ),
      )
      .for('update'),
  ]);
  if (papers.length === 0) return;
  const marked = papers.map(paper => ({ id: paper.id, ...markAnew(paper, questions, before, after) }));
  await db
    .update(examAttempts)
    .set({
      score: sql`paper.score`,
      manualGrades: sql`paper."manualGrades"`,
      needsManualGrading: sql`paper."needsManualGrading"`,
    })
    .from(
      sql`jsonb_to_recordset(${JSON.stringify(marked)}) as paper
        (id uuid, score numeric, "manualGrades" jsonb, "needsManualGrading" boolean)`,
    )
    .where(eq(examAttempts.id, sql`paper.id`));
}
