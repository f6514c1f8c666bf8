import { isDeepStrictEqual } from 'node:util';
import { and, eq, getTableColumns, inArray, type SQL, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { ExamAttempt, ExamQuestion } from '../../../db/schema/index.ts';
import { examQuestionStore } from '../questions/store.ts';
import { refused } from '../reasons.ts';
import { keepShares, outcomeOf } from './grading.ts';

const { examAttempts, examQuestions, exams } = schema;

/** The portal's token lets its holder answer as the student: it never leaves the database. */
const { sessionToken: _, ...COLUMNS } = getTableColumns(examAttempts);

export const ATTEMPT = {
  ...COLUMNS,
  /** Where nothing was answered, JSON's null may be stored. */
  answers: sql<ExamAttempt['answers']>`coalesce(nullif(${examAttempts.answers}, 'null'), '{}')`,
};

/**
 * The marks of a paper are the portal's if it was handed in since the application last marked the exam's papers, which
 * is `exams.updatedAt`, or after its teacher had marked it. Other marks stay when papers are only looked at, unless they
 * are more than the whole paper carries: families may have been told of them.
 */
const isOfPortal = sql`(
  coalesce(${examAttempts.submittedAt}, ${examAttempts.startedAt}) + interval '1 minute' > ${exams.updatedAt}
  or ${examAttempts.needsManualGrading} and ${examAttempts.manualGrades} is not null
  or ${examAttempts.score} > ${examAttempts.totalMarks}
)`;

/** What a paper's marks follow from. */
const PAPER = {
  examId: examAttempts.examId,
  startedAt: examAttempts.startedAt,
  status: examAttempts.status,
  score: examAttempts.score,
  totalMarks: examAttempts.totalMarks,
  needsManualGrading: examAttempts.needsManualGrading,
  manualGrades: examAttempts.manualGrades,
  /** In the order of its exam's questions: with their ids, a class's papers are ten times as long. Essays aren't read. */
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

/** A paper can't wait for the marks of an essay that is gone, or that it never had. */
export const awaitsMarks = sql<boolean>`(${examAttempts.needsManualGrading} and exists (
  select from ${examQuestions}
  where ${examQuestions.examId} = ${examAttempts.examId} and ${examQuestions.questionType} = 'essay'
    and date_trunc('milliseconds', ${examQuestions.createdAt}) <= ${examAttempts.startedAt}
    and (${examAttempts.manualGrades} -> ${examQuestions.id}::text) is null
))`;

/** What a screen knew of an exam when it changed what papers are marked by. */
export interface SeenPapers {
  papers?: number;
}

export const countPapers = (db: Database, examId: string) =>
  db.$count(
    examAttempts,
    and(eq(examAttempts.examId, examId), inArray(examAttempts.status, ['submitted', 'expired'])),
  );

/** Whoever changes what papers are marked by has been told how many there are. */
export async function assertPapersSeen(db: Database, examId: string, { papers }: SeenPapers = {}) {
  if (papers === undefined) return;
  const count = await countPapers(db, examId);
  if (count > papers) throw refused('papers_came', 'Papers have been handed in meanwhile', { count });
}

/**
 * Marks all papers of an exam by its questions as they are now, and by the marks that `gradesOf` gives for a paper's
 * essays. The caller holds the exam's lock.
 */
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
 * The exams of these papers that have one with other marks than its questions and its teacher give it. The portal marks
 * what is handed in by the questions that it has read, perhaps before a key was corrected, and over a teacher's marks.
 */
export async function examsToMark(db: Database, papersWanted: SQL | undefined) {
  const ofExam = eq(exams.id, examAttempts.examId);
  const where = and(papersWanted, isOfPortal);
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

/** The same with the essays' marks as they are. `former` are questions that were changed or deleted, as they were. */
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
