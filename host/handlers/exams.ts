import { and, eq } from 'drizzle-orm';
import { sumOfMarks } from '../../common/questions.ts';
import { getDb, schema } from '../../db/client.ts';
import type { Exam } from '../../db/schema/index.ts';
import { selectExams } from '../lib/exams/lists.ts';
import { distributeMarksEvenly, repairTotalMarks } from '../lib/exams/marks.ts';
import { assertPapersSeen, countPapers, type SeenPapers, saveExam } from '../lib/exams/papers.ts';
import { assertPublishable } from '../lib/exams/publishing.ts';
import {
  assertOwnScope,
  assertValidExam,
  type ExamInput,
  examRows,
  generateUniqueSlug,
  toExamChanges,
  toNewExam,
} from '../lib/exams/record.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { assertTenantOwns, requireTenant } from '../lib/identity/tenant.ts';
import { copyOf } from '../lib/questions/content.ts';
import { deleteOrphanedImages } from '../lib/questions/images.ts';
import { examQuestionStore as store } from '../lib/questions/store.ts';
import { register } from '../lib/registry.ts';
import { ofTenant } from '../lib/rows.ts';

const { examQuestions, exams } = schema;

type ExamFilter = { status?: Exam['status']; subjectId?: string; groupId?: string };
export type ExamPatch = ExamInput & { totalMarks?: number | null };

export const examOperations = {
  async list(ctx: SessionContext, { status, subjectId, groupId }: ExamFilter) {
    const wanted = and(
      ofTenant(ctx, exams),
      status ? eq(exams.status, status) : undefined,
      subjectId ? eq(exams.subjectId, subjectId) : undefined,
      groupId ? eq(exams.groupId, groupId) : undefined,
    );
    return selectExams(getDb(), ctx, wanted);
  },

  async get(ctx: SessionContext, id: string) {
    const [[exam], questions, papers] = await Promise.all([
      selectExams(getDb(), ctx, eq(exams.id, id)),
      store.list(getDb(), id),
      countPapers(getDb(), id),
    ]);
    if (!exam) return null;
    assertTenantOwns(ctx, exam, 'Exam');
    const totalMarks = sumOfMarks(questions);
    if (totalMarks !== exam.totalMarks) await repairTotalMarks(getDb(), ctx, id);
    return { ...exam, totalMarks, questions, papers };
  },

  async create(ctx: SessionContext, input: ExamInput) {
    await requirePermission(ctx, 'exams.create');
    const tenantId = requireTenant(ctx);
    const fields = toNewExam(input);
    assertValidExam(fields);
    const [slug] = await Promise.all([
      fields.slug ?? generateUniqueSlug(getDb()),
      assertOwnScope(getDb(), ctx, fields),
    ]);
    const [exam] = await getDb()
      .insert(exams)
      .values({ ...fields, slug, tenantId, createdBy: ctx.user.id })
      .returning();
    return exam as Exam;
  },

  async update(
    ctx: SessionContext,
    { id, patch, seen }: { id: string; patch: ExamPatch; seen?: SeenPapers },
  ) {
    await requirePermission(ctx, 'exams.edit');
    const changes = toExamChanges(patch);
    return getDb().transaction(async db => {
      const exam = await examRows.lock(db, ctx, id);
      assertValidExam({ ...exam, ...changes });
      await assertOwnScope(db, ctx, changes);
      if (patch.totalMarks != null && Number(patch.totalMarks) !== exam.totalMarks) {
        await assertPapersSeen(db, id, seen);
        await distributeMarksEvenly(db, ctx, id, patch.totalMarks);
      }
      return saveExam(db, ctx, id, changes);
    });
  },

  async delete(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'exams.delete');
    const former = await getDb().transaction(async db => {
      await examRows.lock(db, ctx, id);
      const questions = await store.list(db, id);
      await examRows.remove(db, ctx, id);
      return questions;
    });
    await deleteOrphanedImages(ctx, former);
    return { ok: true };
  },

  async publish(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'exams.publish');
    return getDb().transaction(async db => {
      await examRows.lock(db, ctx, id);
      const questions = await store.list(db, id);
      assertPublishable(questions);
      return saveExam(db, ctx, id, { status: 'published', totalMarks: sumOfMarks(questions) });
    });
  },

  async close(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'exams.edit');
    return changeStatus(ctx, id, 'closed');
  },

  async archive(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'exams.edit');
    return changeStatus(ctx, id, 'archived');
  },

  async duplicate(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'exams.create');
    return getDb().transaction(async db => {
      const source = await examRows.lock(db, ctx, id);
      const questions = await store.list(db, id);
      const [copy] = (await db
        .insert(exams)
        .values({ ...draftCopyOf(source), slug: await generateUniqueSlug(db), createdBy: ctx.user.id })
        .returning()) as [Exam];
      const copies = questions.map(row => ({ ...copyOf(row), examId: copy.id, position: row.position }));
      if (copies.length > 0) await db.insert(examQuestions).values(copies);
      return copy;
    });
  },
};

export function registerExamsHandlers() {
  register('exams', examOperations);
}

const changeStatus = (ctx: SessionContext, id: string, status: Exam['status']) =>
  getDb().transaction(async db => {
    await examRows.lock(db, ctx, id);
    return saveExam(db, ctx, id, { status });
  });

/** The omitted columns take their defaults: the copy is a draft, and `get` adds up its marks. */
function draftCopyOf({ id, status, totalMarks, createdAt, updatedAt, title, titleAr, ...settings }: Exam) {
  return {
    ...settings,
    title: title ? `${title} (Copy)` : null,
    titleAr: titleAr ? `${titleAr} (نسخة)` : null,
  };
}
