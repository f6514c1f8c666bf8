import { isDeepStrictEqual } from 'node:util';
import { and, eq, getTableColumns, inArray, type SQL, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { ExamAttempt, ExamQuestion } from '../../../db/schema/index.ts';
import { examQuestionStore } from '../questions/store.ts';
import { refused } from '../reasons.ts';
import { keepShares, outcomeOf } from './grading.ts';

const { examAttempts, examQuestions, exams } = schema;

/** `sessionToken` is never read: with it, anybody could answer as the student. */
const { sessionToken: _, ...COLUMNS } = getTableColumns(examAttempts);

export const ATTEMPT = {
  ...COLUMNS,
  /** JSON's null can be stored if nothing was answered. */
  answers: sql<ExamAttempt['answers']>`coalesce(nullif(${examAttempts.answers}, 'null'), '{}')`,
};

/**
 * Papers to check when somebody looks at them: the portal marked them after the application last marked the exam
 * (`exams.updatedAt`) or after a teacher did, or they have more marks than possible. Other marks don't change just
 * because they are looked at: families may already know them.
 */
const mayBeOutdated = sql`(
  coalesce(${examAttempts.submittedAt}, ${examAttempts.startedAt}) + interval '1 minute' > ${exams.updatedAt}
  or ${examAttempts.needsManualGrading} and ${examAttempts.manualGrades} is not null
  or ${examAttempts.score} > ${examAttempts.totalMarks}
)`;

/** All that a paper's marks depend on. */
const PAPER = {
  examId: examAttempts.examId,
  startedAt: examAttempts.startedAt,
  status: examAttempts.status,
  score: examAttempts.score,
  totalMarks: examAttempts.totalMarks,
  needsManualGrading: examAttempts.needsManualGrading,
  manualGrades: examAttempts.manualGrades,
  /** Without the question ids, which would make the result ten times as long, but in their order. */
  answers: sql<(string | null)[]>`to_json(array(
    select case when ${examQuestions.questionType} <> 'essay' then ${ATTEMPT.answers} ->> ${examQuestions.id}::text end
    from ${examQuestions} where ${examQuestions.examId} = ${examAttempts.examId} order by ${examQuestions.id}
  ))`,
};
const KEY = {
  id: examQuestions.id,
  examId: examQuestions.examId,
  questionType: examQuestions.questionType,
  correctAnswer: examQuestions.correctAnswer,
  acceptableAnswers: examQuestions.acceptableAnswers,
  marks: examQuestions.marks,
  createdAt: examQuestions.createdAt,
};

type Attempt = Omit<ExamAttempt, 'sessionToken'>;

/** Only counts essays that still exist, and that were in the exam when the student began. */
export const awaitsMarks = sql<boolean>`(${examAttempts.needsManualGrading} and exists (
  select from ${examQuestions}
  where ${examQuestions.examId} = ${examAttempts.examId} and ${examQuestions.questionType} = 'essay'
    and date_trunc('milliseconds', ${examQuestions.createdAt}) <= ${examAttempts.startedAt}
    and (${examAttempts.manualGrades} -> ${examQuestions.id}::text) is null
))`;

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

/** Uses the exam's current questions. `gradesOf` returns a paper's essay marks. Lock the exam before calling this. */
export async function markPapers(
  db: Database,
  examId: string,
  gradesOf: (paper: Attempt, questions: ExamQuestion[], papers: Attempt[]) => ExamAttempt['manualGrades'],
) {
  const [questions, papers] = await Promise.all([
    examQuestionStore.list(db, examId),
    db.select(ATTEMPT).from(examAttempts).where(eq(examAttempts.examId, examId)).for('update'),
  ]);
  const marked = papers.map(paper => ({
    ...paper,
    ...outcomeOf(paper, questions, gradesOf(paper, questions, papers)),
  }));
  const changed = marked.filter((paper, i) => !isDeepStrictEqual(paper, papers[i]));
  if (changed.length > 0) await store(db, changed);
  await db.update(exams).set({ updatedAt: now() }).where(eq(exams.id, examId));
  return marked;
}

/**
 * The exams in which a paper has wrong marks. The portal can mark a paper by questions that it read before a
 * correction, and can overwrite a teacher's marks.
 */
export async function examsToMark(db: Database, papersWanted: SQL | undefined) {
  const ofExam = eq(exams.id, examAttempts.examId);
  const where = and(papersWanted, mayBeOutdated);
  const examIds = db.select({ id: exams.id }).from(examAttempts).innerJoin(exams, ofExam).where(where);
  const [papers, questions] = await Promise.all([
    db.select(PAPER).from(examAttempts).innerJoin(exams, ofExam).where(where),
    db
      .select(KEY)
      .from(examQuestions)
      .where(inArray(examQuestions.examId, examIds))
      .orderBy(examQuestions.id),
  ]);
  const questionsOf = Map.groupBy(questions, ({ examId }) => examId);
  const outdated = papers.filter(({ answers: inOrder, ...paper }) => {
    const own = questionsOf.get(paper.examId) ?? [];
    const answers = Object.fromEntries(own.map(({ id }, i) => [id, inOrder[i] ?? '']));
    const outcome = outcomeOf({ ...paper, answers }, own, keepShares(paper.manualGrades, [], own));
    return !isDeepStrictEqual({ ...paper, ...outcome }, paper);
  });
  return new Set(outdated.map(({ examId }) => examId));
}

/** Keeps the essay marks. `former` has the changed or deleted questions as they were before. */
export const markAnew = (db: Database, examId: string, former: ExamQuestion[] = []) =>
  markPapers(db, examId, ({ manualGrades }, questions) => keepShares(manualGrades, former, questions));

const store = (db: Database, papers: Attempt[]) =>
  db
    .update(examAttempts)
    .set({
      score: sql`paper.score`,
      totalMarks: sql`paper."totalMarks"`,
      manualGrades: sql`paper."manualGrades"`,
      needsManualGrading: sql`paper."needsManualGrading"`,
    })
    .from(
      sql`jsonb_to_recordset(${JSON.stringify(papers.map(({ answers, ...paper }) => paper))}) as paper
        (id uuid, score numeric, "totalMarks" int, "manualGrades" jsonb, "needsManualGrading" boolean)`,
    )
    .where(eq(examAttempts.id, sql`paper.id`));
