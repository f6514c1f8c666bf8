import { and, eq, type SQL, sql } from 'drizzle-orm';
import type { PgColumn, PgTable, PgUpdateSetSource } from 'drizzle-orm/pg-core';
import type { Database } from '../../db/client.ts';
import type { SessionContext } from './identity/session.ts';
import { assertTenantOwns, tenantIdFor } from './identity/tenant.ts';

/** Keeps a statement inside the caller's centre. Without a centre it finds nothing, never everything. */
export function ofTenant(ctx: SessionContext, table: { tenantId: PgColumn }): SQL {
  const tenantId = tenantIdFor(ctx);
  return tenantId ? eq(table.tenantId, tenantId) : sql`false`;
}

/** Reaches single rows of a table by an id that came from the screens, which may be another centre's. */
export function ownedRows<T extends PgTable & { id: PgColumn; tenantId: PgColumn }>(table: T, label: string) {
  type Row = T['$inferSelect'];

  const byId = (db: Database, id: string) =>
    db
      .select()
      .from(table as PgTable)
      .where(eq(table.id, id));

  function owned(ctx: SessionContext, [row]: Row[]): Row {
    assertTenantOwns(ctx, row as { tenantId: string } | undefined, label);
    return row as Row;
  }

  /** The row, or null when there is none. */
  async function get(db: Database, ctx: SessionContext, id: string): Promise<Row | null> {
    const found = await byId(db, id);
    return found.length ? owned(ctx, found) : null;
  }

  /** The row; a missing one is refused. */
  async function find(db: Database, ctx: SessionContext, id: string): Promise<Row> {
    return owned(ctx, await byId(db, id));
  }

  /** The same, and nobody changes it, deletes it or links to it until the transaction ends. */
  async function lock(transaction: Database, ctx: SessionContext, id: string): Promise<Row> {
    return owned(ctx, await byId(transaction, id).for('update'));
  }

  /** Changes the row and answers it as it is now. */
  async function update(
    db: Database,
    ctx: SessionContext,
    id: string,
    changes: PgUpdateSetSource<T>,
  ): Promise<Row> {
    const touched = 'updatedAt' in table ? { updatedAt: new Date() } : {};
    const [row] = await db
      .update(table as PgTable)
      .set({ ...touched, ...changes })
      .where(and(eq(table.id, id), ofTenant(ctx, table)))
      .returning();
    return row ?? find(db, ctx, id); // which says why there was none to change
  }

  return { get, find, lock, update };
}

/**
 * The fields of a record that mirrors a table's row. Callers may write them in snake_case too; that spelling wins,
 * unless it is empty.
 */
export function fieldsOf<T extends object, K extends keyof T & string>(
  record: T,
  names: readonly K[],
): Pick<T, K> {
  const sent = record as Record<string, unknown>;
  const fields: Record<string, unknown> = {};
  for (const name of names) {
    const column = name.replace(/[A-Z]/g, letter => `_${letter.toLowerCase()}`);
    if (column in sent || name in sent) fields[name] = sent[column] ?? sent[name] ?? null;
  }
  return fields as Pick<T, K>;
}
