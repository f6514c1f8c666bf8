import { and, eq, inArray, isNull, type SQL, sql } from 'drizzle-orm';
import type { PgColumn, PgTable, PgUpdateSetSource } from 'drizzle-orm/pg-core';
import { now } from '../../common/clock.ts';
import { isRecord } from '../../common/input.ts';
import type { Database } from '../../db/client.ts';
import { assertTenantOwns, type Caller, tenantIdFor } from './identity/tenant.ts';
import { invalidValue } from './input.ts';
import { refused } from './reasons.ts';

/** Keeps a statement inside the caller's centre. Without a centre it finds nothing, never everything. */
export function ofTenant(ctx: Caller, table: { tenantId: PgColumn }): SQL {
  const tenantId = tenantIdFor(ctx);
  return tenantId ? eq(table.tenantId, tenantId) : sql`false`;
}

type ParkableTable = { tenantId: PgColumn; archivedForVerticalSwitchAt: PgColumn };

/** The same, without what a change of the centre's wording has parked. */
export const inUse = (ctx: Caller, table: ParkableTable) =>
  and(ofTenant(ctx, table), isNull(table.archivedForVerticalSwitchAt));

/** How the screens ask for a list: as people should see it. Other callers rely on what a plain call answers. */
export interface AsShown {
  asShown?: true;
}

/** For lists that hold what is parked too, unless they are asked for as shown. */
export const inUseAsShown = (ctx: Caller, table: ParkableTable, only?: AsShown) =>
  (only?.asShown ? inUse : ofTenant)(ctx, table);

type TenantTable = PgTable & { id: PgColumn; tenantId: PgColumn };

/**
 * Reaches single rows of a table by an id that came from the screens, which may be another centre's. `missing`
 * makes the refusal of a row that isn't there, where "<label> not found" won't do.
 */
export function ownedRows<T extends TenantTable>(table: T, label: string, missing?: () => Error) {
  type Row = T['$inferSelect'];

  const byId = (db: Database, id: string) =>
    db
      .select()
      .from(table as PgTable)
      .where(eq(table.id, id));

  function owned(ctx: Caller, [row]: Row[]): Row {
    if (!row && missing) throw missing();
    assertTenantOwns(ctx, row as { tenantId: string } | undefined, label);
    return row as Row;
  }

  /** The row, or null when there is none. */
  async function get(db: Database, ctx: Caller, id: string): Promise<Row | null> {
    const found = await byId(db, id);
    return found.length ? owned(ctx, found) : null;
  }

  /** The row; a missing one is refused. */
  async function find(db: Database, ctx: Caller, id: string): Promise<Row> {
    return owned(ctx, await byId(db, id));
  }

  /** The same, and nobody changes it, deletes it or links to it until the transaction ends. */
  async function lock(transaction: Database, ctx: Caller, id: string): Promise<Row> {
    return owned(ctx, await byId(transaction, id).for('update'));
  }

  /** Changes the row and answers it as it is now. */
  async function update(db: Database, ctx: Caller, id: string, changes: PgUpdateSetSource<T>): Promise<Row> {
    const values = { ...('updatedAt' in table && { updatedAt: now() }), ...changes };
    if (Object.values(values).every(value => value === undefined)) return find(db, ctx, id);
    const [row] = await db
      .update(table as PgTable)
      .set(values)
      .where(and(eq(table.id, id), ofTenant(ctx, table)))
      .returning();
    return row ?? find(db, ctx, id); // which says why there was none to change
  }

  async function remove(db: Database, ctx: Caller, id: string) {
    const { rowCount } = await db.delete(table).where(and(eq(table.id, id), ofTenant(ctx, table)));
    if (!rowCount) await find(db, ctx, id); // which says why there was none to delete
  }

  return { get, find, lock, update, remove };
}

const MOST_LOOKS = 3;

/**
 * The row that `find` answers, or else the one that `add` inserts. `add` answers none where another desk was quicker:
 * the next look finds that desk's row. A row in the way that no look finds can't be this centre's, and is refused.
 */
export async function findOrAdd<Row>(find: () => PromiseLike<Row[]>, add: () => PromiseLike<Row[]>) {
  for (let looks = 0; looks < MOST_LOOKS; looks++) {
    const [row] = await find();
    if (row) return row;
    const [added] = await add();
    if (added) return added;
  }
  throw refused('still_in_the_way', 'A row that cannot be seen is in the way');
}

type Id = string | null | undefined;

/**
 * Refuses unless every id that a record refers to is a row of the caller's centre: a foreign key accepts another
 * centre's too. One round trip; empty ids are passed over. The keys label the refusals:
 * `{ Teacher: [teachers, teacherId], Subject: [subjects, subjectIds] }`.
 */
export async function assertOwnReferences(
  db: Database,
  ctx: Caller,
  references: Record<string, [table: TenantTable, ids: Id | readonly Id[]]>,
) {
  const wanted = Object.entries(references)
    .map(([label, [table, ids]]) => ({ label, table, ids: [ids].flat().filter(id => !!id) as string[] }))
    .filter(({ ids }) => ids.length > 0);
  if (wanted.length === 0) return;

  const selects = wanted.map(
    ({ label, table, ids }) =>
      sql`select ${label}::text || lower(${table.id}::text) as key, ${table.tenantId} as "tenantId"
        from ${table} where ${inArray(table.id, ids)}`,
  );
  const { rows } = await db.execute<{ key: string; tenantId: string }>(sql.join(selects, sql` union all `));
  const found = new Map(rows.map(row => [row.key, row]));
  for (const { label, ids } of wanted) {
    for (const id of ids) assertTenantOwns(ctx, found.get(label + id.toLowerCase()), label);
  }
}

/**
 * The fields of a record that mirrors a table's row. Callers may write them in snake_case too; that spelling wins
 * unless it is empty, except for the fields in `camelFirst`, where it is the other way round.
 */
export function fieldsOf<T extends object, K extends keyof T & string>(
  record: T,
  names: readonly K[],
  { camelFirst = [] }: { camelFirst?: readonly NoInfer<K>[] } = {},
): Pick<T, K> {
  const sent: unknown = record;
  if (!isRecord(sent)) throw invalidValue('A record was expected');
  const fields: Record<string, unknown> = {};
  for (const name of names) {
    const column = name.replace(/[A-Z]/g, letter => `_${letter.toLowerCase()}`);
    const [first, second] = camelFirst.includes(name) ? [name, column] : [column, name];
    if (first in sent || second in sent) fields[name] = sent[first] ?? sent[second] ?? null;
  }
  return fields as Pick<T, K>;
}

/** Joins the row that a column refers to. Another centre's row counts as missing. */
export const referredBy = (ctx: Caller, table: TenantTable, column: PgColumn) =>
  and(eq(table.id, column), ofTenant(ctx, table));

export const countWhere = (condition?: SQL) => sql`count(*) filter (where ${condition})`.mapWith(Number);

export const byId = <Row extends { id: string }>(rows: Row[]) => new Map(rows.map(row => [row.id, row]));
