import { and, eq, getTableColumns, gt, inArray, lt, type SQL, sql } from 'drizzle-orm';
import type { PgUpdateSetSource } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import type { ExamAttempt, ExamQuestion } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { examQuestionStore } from '../questions/store.ts';
import { refused } from '../reasons.ts';
import { keepShares, outcomeOf } from './grading.ts';
import { examRows } from './record.ts';

const { examAttempts, exams } = schema;

/** `sessionToken` is never read: with it, anybody could answer as the student. */
const { sessionToken: _, ...COLUMNS } = getTableColumns(examAttempts);

export const ATTEMPT = {
  ...COLUMNS,
  /** JSON's null can be stored if nothing was answered. */
  answers: sql<ExamAttempt['answers']>`coalesce(nullif(${examAttempts.answers}, 'null'), '{}')`,
};

/** How many papers the user was told of before a change that affects their marks. */
export interface SeenPapers {
  papers?: number;
}

export const countPapers = (db: Database, examId: string) =>
  db.$count(
    examAttempts,
    and(eq(examAttempts.examId, examId), inArray(examAttempts.status, ['submitted', 'expired'])),
  );

/** Refuses if more papers have been handed in since the user was told their number. */
export async function assertPapersSeen(db: Database, examId: string, { papers }: SeenPapers = {}) {
  if (papers === undefined) return;
  const count = await countPapers(db, examId);
  if (count > papers) throw refused('papers_came', 'Papers have been handed in meanwhile', { count });
}

/**
 * Handed in after the last change of the exam, but begun before it: the portal may have marked the paper by the former
 * answers.
 */
const isOutdated = and(
  lt(examAttempts.startedAt, exams.updatedAt),
  gt(examAttempts.submittedAt, exams.updatedAt),
);

const ofExam = eq(exams.id, examAttempts.examId);

/** The exams to mark anew before these papers are shown. */
export const examsToMark = (db: Database, papers: SQL | undefined) =>
  db
    .selectDistinct({ id: exams.id })
    .from(examAttempts)
    .innerJoin(exams, ofExam)
    .where(and(papers, isOutdated));

/**
 * Every change of an exam or its questions ends here, after `lock`, except for their order and pictures. Outdated papers
 * are marked anew first, because they can't be told from the others once `updatedAt` has changed. So are all papers if
 * the change affects their marks: `former` are the changed or deleted questions as they were before.
 */
export async function saveExam(
  db: Database,
  ctx: Caller,
  id: string,
  changes: PgUpdateSetSource<typeof exams> = {},
  former: ExamQuestion[] = [],
) {
  await markAnew(db, id, former);
  return examRows.update(db, ctx, id, changes);
}

/** Marks papers by the exam's current questions, and keeps the essay marks. */
async function markAnew(db: Database, examId: string, former: ExamQuestion[]) {
  const [questions, papers] = await Promise.all([
    examQuestionStore.list(db, examId),
    db
      .select(ATTEMPT)
      .from(examAttempts)
      .innerJoin(exams, ofExam)
      .where(and(eq(exams.id, examId), former.length > 0 ? undefined : isOutdated))
      .for('update', { of: examAttempts }),
  ]);
  if (papers.length === 0) return;
  const marked = papers.map(paper => ({
    id: paper.id,
    ...outcomeOf(paper, questions, keepShares(paper.manualGrades, former, questions)),
  }));
  await db
    .update(examAttempts)
    .set({
      score: sql`paper.score`,
      totalMarks: sql`paper."totalMarks"`,
      manualGrades: sql`paper."manualGrades"`,
      needsManualGrading: sql`paper."needsManualGrading"`,
    })
    .from(
      sql`jsonb_to_recordset(${JSON.stringify(marked)}) as paper
        (id uuid, score numeric, "totalMarks" int, "manualGrades" jsonb, "needsManualGrading" boolean)`,
    )
    .where(eq(examAttempts.id, sql`paper.id`));
}
