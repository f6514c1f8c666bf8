import { eq, getTableColumns, inArray } from 'drizzle-orm';
import { isMarkedOtherwise } from '../../common/papers.ts';
import type { QuestionInput, QuestionPatch } from '../../common/questions.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { ExamQuestion } from '../../db/schema/index.ts';
import { syncTotalMarks } from '../lib/exams/marks.ts';
import { assertPapersSeen, type SeenPapers } from '../lib/exams/papers.ts';
import { examRows } from '../lib/exams/record.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { assertTenantOwns, requireTenant } from '../lib/identity/tenant.ts';
import { validateCompleteForExam } from '../lib/questions/checks.ts';
import { copyOf, toChanges, toContent } from '../lib/questions/content.ts';
import { deleteOrphanedImages } from '../lib/questions/images.ts';
import { examQuestionStore as store } from '../lib/questions/store.ts';
import { register } from '../lib/registry.ts';
import { byId } from '../lib/rows.ts';

const { bankQuestions, questionBanks } = schema;

export const examQuestionOperations = {
  async addQuestion(ctx: SessionContext, { examId, question }: { examId: string; question: QuestionInput }) {
    await requirePermission(ctx, 'exams.edit');
    return getDb().transaction(async db => {
      await examRows.lock(db, ctx, examId);
      const [added] = await store.append(db, examId, [toContent(question)]);
      await syncTotalMarks(db, ctx, examId);
      return added as ExamQuestion;
    });
  },

  updateQuestion: (
    ctx: SessionContext,
    { questionId, patch, seen }: { questionId: string; patch: QuestionPatch; seen?: SeenPapers },
  ) =>
    changeQuestion(ctx, questionId, async (db, stored) => {
      const question = await store.update(db, stored, toChanges(stored, patch));
      if (isMarkedOtherwise(stored, question)) await assertPapersSeen(db, stored.examId, seen);
      return question;
    }),

  duplicateQuestion: (ctx: SessionContext, id: string) => changeQuestion(ctx, id, store.duplicate),

  async deleteQuestion(ctx: SessionContext, input: string | { id: string; seen?: SeenPapers }) {
    await requirePermission(ctx, 'exams.edit');
    const { id, seen } = typeof input === 'string' ? { id: input } : input;
    const former = await getDb().transaction(async db => {
      const question = await store.lock(db, ctx, id);
      if (!question) return [];
      await assertPapersSeen(db, question.examId, seen);
      await store.remove(db, question);
      await syncTotalMarks(db, ctx, question.examId, [question]);
      return [question];
    });
    await deleteOrphanedImages(ctx, former, 'exam question image');
    return { ok: true };
  },

  async reorderQuestions(
    ctx: SessionContext,
    { examId, orderedIds }: { examId: string; orderedIds: string[] },
  ) {
    await requirePermission(ctx, 'exams.edit');
    return getDb().transaction(async db => {
      await examRows.lock(db, ctx, examId);
      await store.reorder(db, examId, orderedIds);
      return { ok: true };
    });
  },

  /** Copies the questions: later changes in the bank don't change the exam. */
  async addQuestionsFromBank(
    ctx: SessionContext,
    { examId, bankQuestionIds }: { examId: string; bankQuestionIds: string[] },
  ) {
    await requirePermission(ctx, 'exams.edit');
    requireTenant(ctx);
    return getDb().transaction(async db => {
      await examRows.lock(db, ctx, examId);
      const pulled = await readForPull(db, ctx, Array.isArray(bankQuestionIds) ? bankQuestionIds : []);
      const copies = pulled.map(source => ({ ...copyOf(source), sourceBankQuestionId: source.id }));
      await store.append(db, examId, copies);
      if (copies.length > 0) await syncTotalMarks(db, ctx, examId);
      return { inserted: copies.length };
    });
  },
};

export function registerExamQuestionsHandlers() {
  register('exams', examQuestionOperations);
}

async function changeQuestion(
  ctx: SessionContext,
  id: string,
  change: (db: Database, stored: ExamQuestion) => Promise<ExamQuestion>,
) {
  await requirePermission(ctx, 'exams.edit');
  return getDb().transaction(async db => {
    const stored = await store.lockExisting(db, ctx, id);
    const question = await change(db, stored);
    await syncTotalMarks(db, ctx, stored.examId, isMarkedOtherwise(stored, question) ? [stored] : []);
    return question;
  });
}

/** In the order of `ids`. Throws if one of the questions is incomplete or another centre's. */
async function readForPull(db: Database, ctx: SessionContext, ids: string[]) {
  const found = await db
    .select({ ...getTableColumns(bankQuestions), tenantId: questionBanks.tenantId })
    .from(bankQuestions)
    .innerJoin(questionBanks, eq(questionBanks.id, bankQuestions.bankId))
    .where(inArray(bankQuestions.id, ids));
  for (const question of found) assertTenantOwns(ctx, question, 'Question bank');

  const foundById = byId(found);
  const ordered = ids.flatMap(id => foundById.get(id) ?? []);
  for (const [i, question] of ordered.entries()) validateCompleteForExam(question, i + 1);
  return ordered;
}
