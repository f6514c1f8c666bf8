import { desc, getTableColumns } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import type { QuestionInput, QuestionPatch } from '../../common/questions.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { BankQuestion, QuestionBank } from '../../db/schema/index.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { invalidValue, optionalText } from '../lib/input.ts';
import { toChanges, toContent } from '../lib/questions/content.ts';
import { deleteOrphanedImages } from '../lib/questions/images.ts';
import { bankQuestionStore as store } from '../lib/questions/store.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { assertOwnReferences, inUse, ownedRows, referredBy } from '../lib/rows.ts';

const { questionBanks, subjects } = schema;
const banks = ownedRows(questionBanks, 'Question bank');

type BankInput = Partial<Pick<QuestionBank, 'name' | 'nameAr' | 'description' | 'subjectId'>>;
type BankPatch = BankInput & { status?: QuestionBank['status'] };

export const questionBankOperations = {
  async list(ctx: SessionContext) {
    const { tenantId, archivedForVerticalSwitchAt, ...summary } = getTableColumns(questionBanks);
    return getDb()
      .select({ ...summary, subjectName: subjects.name })
      .from(questionBanks)
      .leftJoin(subjects, referredBy(ctx, subjects, questionBanks.subjectId))
      .where(inUse(ctx, questionBanks))
      .orderBy(desc(questionBanks.updatedAt));
  },

  get: (ctx: SessionContext, id: string) => banks.get(getDb(), ctx, id),

  async create(ctx: SessionContext, input: BankInput) {
    await requirePermission(ctx, 'banks.create');
    const tenantId = requireTenant(ctx);
    const fields = toBankFields(input);
    const name = fields.name ?? fields.nameAr;
    if (!name) throw refused('name_required', 'Bank name is required (English or Arabic)');
    await assertOwnReferences(getDb(), ctx, { Subject: [subjects, fields.subjectId] });
    const [bank] = await getDb()
      .insert(questionBanks)
      .values({ ...fields, name, tenantId })
      .returning();
    return bank as QuestionBank;
  },

  async update(ctx: SessionContext, { id, patch }: { id: string; patch: BankPatch }) {
    await requirePermission(ctx, 'banks.edit');
    requireTenant(ctx);
    await assertOwnReferences(getDb(), ctx, { Subject: [subjects, patch.subjectId] });
    return banks.update(getDb(), ctx, id, { ...toBankFields(patch), status: patch.status });
  },

  async delete(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'banks.delete');
    requireTenant(ctx);
    const former = await getDb().transaction(async db => {
      if (!(await banks.get(db, ctx, id))) return [];
      const questions = await store.list(db, id);
      await banks.remove(db, ctx, id);
      return questions;
    });
    await deleteOrphanedImages(ctx, former);
    return { ok: true };
  },
};

export const bankQuestionOperations = {
  async list(ctx: SessionContext, bankId: string) {
    const [, questions] = await Promise.all([banks.get(getDb(), ctx, bankId), store.list(getDb(), bankId)]);
    return questions;
  },

  async create(ctx: SessionContext, { bankId, question }: { bankId: string; question: QuestionInput }) {
    const [added] = await addQuestions(ctx, bankId, [question]);
    return added as BankQuestion;
  },

  async bulkCreate(
    ctx: SessionContext,
    { bankId, questions }: { bankId: string; questions: QuestionInput[] },
  ) {
    const added = await addQuestions(ctx, bankId, Array.isArray(questions) ? questions : []);
    return { inserted: added.length, ids: added.map(({ id }) => id) };
  },

  update: (ctx: SessionContext, { id, patch }: { id: string; patch: QuestionPatch }) =>
    editing(ctx, async db => {
      const stored = await store.lockExisting(db, ctx, id);
      // Edited texts are stored exactly as they are sent.
      const { questionText, questionTextAr, explanation, tags } = patch;
      return store.update(db, stored, {
        ...toChanges(stored, patch),
        questionText,
        questionTextAr,
        explanation,
        tags: tags === undefined ? undefined : toTags(tags),
        updatedAt: now(),
      });
    }),

  duplicate: (ctx: SessionContext, id: string) =>
    editing(ctx, async db => store.duplicate(db, await store.lockExisting(db, ctx, id))),

  reorder: (ctx: SessionContext, { bankId, orderedIds }: { bankId: string; orderedIds: string[] }) =>
    editing(ctx, async db => {
      await banks.lock(db, ctx, bankId);
      await store.reorder(db, bankId, orderedIds);
      return { ok: true };
    }),

  async delete(ctx: SessionContext, id: string) {
    const former = await editing(ctx, async db => {
      const question = await store.lock(db, ctx, id);
      if (question) await store.remove(db, question);
      return question;
    });
    if (former) await deleteOrphanedImages(ctx, [former], 'bank question image');
    return { ok: true };
  },
};

export function registerQuestionBanksHandlers() {
  register('questionBanks', questionBankOperations);
  register('bankQuestions', bankQuestionOperations);
}

/** Missing fields stay undefined, so that they aren't changed. So does a blank name, since a bank must have one. */
function toBankFields({ name, nameAr, description, subjectId }: BankInput) {
  const stored = (text: string | null | undefined) => (text === undefined ? undefined : optionalText(text));
  return {
    name: optionalText(name) ?? undefined,
    nameAr: stored(nameAr),
    description: stored(description),
    subjectId: stored(subjectId),
  };
}

function toTags(tags: unknown): string[] {
  if (!Array.isArray(tags)) return [];
  if (tags.some(tag => typeof tag !== 'string')) throw invalidValue('A tag must be a text');
  return tags;
}

async function editing<T>(ctx: SessionContext, work: (db: Database) => Promise<T>) {
  await requirePermission(ctx, 'banks.edit');
  requireTenant(ctx);
  return getDb().transaction(work);
}

const addQuestions = (ctx: SessionContext, bankId: string, questions: QuestionInput[]) =>
  editing(ctx, async db => {
    await banks.lock(db, ctx, bankId);
    const rows = questions.map(question => ({ ...toContent(question), tags: toTags(question.tags) }));
    return store.append(db, bankId, rows);
  });
