import { and, eq, gt, inArray, type SQL, sql } from 'drizzle-orm';
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../../db/client.ts';
import { assertTenantOwns, type Caller } from '../identity/tenant.ts';
import { refused } from '../reasons.ts';

type QuestionTable = typeof schema.examQuestions | typeof schema.bankQuestions;

interface Home<T> {
  questions: T;
  parents: typeof schema.exams | typeof schema.questionBanks;
  parentKey: keyof T & ('examId' | 'bankId');
  label: string;
}

/**
 * The ordered questions of an exam or a bank. Only this parent has a `tenantId`. Lock it before changing positions or
 * marks, with `lock` from here or from its `ownedRows`.
 */
function questionStore<T extends QuestionTable>({ questions, parents, parentKey, label }: Home<T>) {
  type Row = T['$inferSelect'];
  type NewRow = Omit<T['$inferInsert'], 'examId' | 'bankId' | 'position'>;
  const table = questions as PgTable;
  const parentColumn = questions[parentKey] as PgColumn;
  const { position } = questions;

  const parentOf = (question: Row) => (question as Record<string, unknown>)[parentKey] as string;
  const within = (parentId: string) => eq(parentColumn, parentId);
  const highest = (parentId: string) =>
    sql`(select coalesce(max(${position}), 0) from ${table} where ${within(parentId)})`;

  const select = async (db: Database, where: SQL) =>
    (await db.select().from(table).where(where).orderBy(position)) as Row[];

  const parentQuery = (db: Database, questionId: string) =>
    db
      .select({ tenantId: parents.tenantId })
      .from(parents)
      .where(
        inArray(parents.id, db.select({ id: parentColumn }).from(table).where(eq(questions.id, questionId))),
      );

  async function owned(db: Database, ctx: Caller, id: string, [parent]: { tenantId: string }[]) {
    if (!parent) return undefined;
    assertTenantOwns(ctx, parent, label);
    const [question] = await select(db, eq(questions.id, id));
    return question;
  }

  /** Undefined if there is none; throws if it is another centre's. */
  const get = async (db: Database, ctx: Caller, id: string) => owned(db, ctx, id, await parentQuery(db, id));

  /** Like `get`, but locks the question's parent first. */
  const lock = async (transaction: Database, ctx: Caller, id: string) =>
    owned(transaction, ctx, id, await parentQuery(transaction, id).for('update'));

  async function lockExisting(transaction: Database, ctx: Caller, id: string) {
    const question = await lock(transaction, ctx, id);
    if (!question) throw refused('gone', 'Question not found');
    return question;
  }

  async function append(db: Database, parentId: string, rows: NewRow[]) {
    if (rows.length === 0) return [];
    const values = rows.map((row, i) => ({
      ...row,
      [parentKey]: parentId,
      position: sql`${highest(parentId)} + ${i + 1}`,
    }));
    return (await db.insert(table).values(values).returning()) as Row[];
  }

  async function update(db: Database, question: Row, changes: Partial<NewRow>) {
    if (Object.keys(changes).length === 0) return question;
    const [updated] = await db.update(table).set(changes).where(eq(questions.id, question.id)).returning();
    if (!updated) throw refused('gone', 'Question not found');
    return updated as Row;
  }

  /**
   * The unique index on positions is checked row by row, so the rows first move above the highest position, and from
   * there to their places.
   */
  async function move(db: Database, parentId: string, moved: SQL | undefined, to: (parkedBy: number) => SQL) {
    const { rows } = await db.execute<{ top: number }>(sql`select ${highest(parentId)} as top`);
    const parkedBy = rows[0]?.top ?? 0;
    const where = and(within(parentId), moved);
    for (const target of [sql`${position} + ${parkedBy}`, to(parkedBy)]) {
      await db.update(table).set({ position: target }).where(where);
    }
  }

  /** Puts the copy right after its source. */
  async function duplicate(db: Database, source: Row) {
    const later = gt(position, source.position);
    await move(db, parentOf(source), later, parkedBy => sql`${position} - ${parkedBy} + 1`);
    const fresh = { id: undefined, createdAt: undefined, updatedAt: undefined };
    const [copy] = await db
      .insert(table)
      .values({ ...source, ...fresh, position: source.position + 1 })
      .returning();
    return copy as Row;
  }

  const list = (db: Database, parentId: string) => select(db, within(parentId));

  /** Questions missing in `orderedIds`, such as a colleague's newest, come last. */
  async function reorder(db: Database, parentId: string, orderedIds: string[]) {
    const present = new Set<string>((await list(db, parentId)).map(({ id }) => id));
    const order = [...new Set([...orderedIds.filter(id => present.has(id)), ...present])];
    await move(
      db,
      parentId,
      undefined,
      () => sql`array_position(${sql.param(order)}::uuid[], ${questions.id})`,
    );
  }

  async function remove(db: Database, question: Row) {
    await db.delete(table).where(eq(questions.id, question.id));
  }

  return { list, get, lock, lockExisting, append, update, duplicate, reorder, remove };
}

export const examQuestionStore = questionStore({
  questions: schema.examQuestions,
  parents: schema.exams,
  parentKey: 'examId',
  label: 'Exam',
});

export const bankQuestionStore = questionStore({
  questions: schema.bankQuestions,
  parents: schema.questionBanks,
  parentKey: 'bankId',
  label: 'Question bank',
});

export type QuestionStore = ReturnType<typeof questionStore<QuestionTable>>;
