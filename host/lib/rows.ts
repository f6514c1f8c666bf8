import { and, eq, inArray, isNull, type SQL, sql } from 'drizzle-orm';
import type { PgColumn, PgTable, PgUpdateSetSource } from 'drizzle-orm/pg-core';
import { now } from '../../common/clock.ts';
import { isRecord } from '../../common/input.ts';
import type { Database } from '../../db/client.ts';
import { assertTenantOwns, type Caller, tenantIdFor } from './identity/tenant.ts';
import { invalidValue } from './input.ts';

/** Limits a statement to the rows of the caller's centre. Without a centre, no row matches. */
export function ofTenant(ctx: Caller, table: { tenantId: PgColumn }): SQL {
  const tenantId = tenantIdFor(ctx);
  return tenantId ? eq(table.tenantId, tenantId) : sql`false`;
}

type ParkableTable = { tenantId: PgColumn; archivedForVerticalSwitchAt: PgColumn };

/** Like `ofTenant`, without the rows that are hidden since the centre has switched between school and university. */
export const inUse = (ctx: Caller, table: ParkableTable) =>
  and(ofTenant(ctx, table), isNull(table.archivedForVerticalSwitchAt));

/** Set by the screens, to get a list as people should see it. Other callers rely on the result without it. */
export interface AsShown {
  asShown?: true;
}

/** For lists that include hidden rows if they are called without `asShown`. */
export const inUseAsShown = (ctx: Caller, table: ParkableTable, only?: AsShown) =>
  (only?.asShown ? inUse : ofTenant)(ctx, table);

type TenantTable = PgTable & { id: PgColumn; tenantId: PgColumn };

/**
 * Finds and changes single rows by ids from the screens, and refuses those of other centres. `missing` makes the error
 * for a row that doesn't exist; without it, that says "<label> not found".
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

  /** Null if there is no such row. */
  async function get(db: Database, ctx: Caller, id: string): Promise<Row | null> {
    const found = await byId(db, id);
    return found.length ? owned(ctx, found) : null;
  }

  /** Refuses if there is no such row. */
  async function find(db: Database, ctx: Caller, id: string): Promise<Row> {
    return owned(ctx, await byId(db, id));
  }

  /** Until the transaction ends, nobody else can change the row, delete it or refer to it. */
  async function lock(transaction: Database, ctx: Caller, id: string): Promise<Row> {
    return owned(ctx, await byId(transaction, id).for('update'));
  }

  async function update(db: Database, ctx: Caller, id: string, changes: PgUpdateSetSource<T>): Promise<Row> {
    const values = { ...('updatedAt' in table && { updatedAt: now() }), ...changes };
    if (Object.values(values).every(value => value === undefined)) return find(db, ctx, id);
    const [row] = await db
      .update(table as PgTable)
      .set(values)
      .where(and(eq(table.id, id), ofTenant(ctx, table)))
      .returning();
    return row ?? find(db, ctx, id); // throws the error that says why
  }

  async function remove(db: Database, ctx: Caller, id: string) {
    const { rowCount } = await db.delete(table).where(and(eq(table.id, id), ofTenant(ctx, table)));
    if (!rowCount) await find(db, ctx, id); // throws the error that says why
  }

  return { get, find, lock, update, remove };
}

type Id = string | null | undefined;

/**
 * Refuses ids of other centres' rows, which a foreign key would accept. Empty ids are skipped. The keys are for the
 * error messages: `{ Teacher: [teachers, teacherId], Subject: [subjects, subjectIds] }`.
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
 * Callers may also send the fields in snake_case. If a record has both spellings, snake_case wins unless it is empty,
 * except for the fields in `camelFirst`.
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

/** The condition to join the row that a column refers to. Another centre's row isn't joined. */
export const referredBy = (ctx: Caller, table: TenantTable, column: PgColumn) =>
  and(eq(table.id, column), ofTenant(ctx, table));

export const countWhere = (condition?: SQL) => sql`count(*) filter (where ${condition})`.mapWith(Number);

export const byId = <Row extends { id: string }>(rows: Row[]) => new Map(rows.map(row => [row.id, row]));
