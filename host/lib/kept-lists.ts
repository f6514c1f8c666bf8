import { sql } from 'drizzle-orm';
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core';
import { getDb } from '../../db/client.ts';
import type { SessionContext } from './identity/session.ts';
import { ofTenant } from './rows.ts';

/*
 * A large centre's lists weigh megabytes, and pages load them whole at every visit. The host keeps the last answer,
 * and asks the database only whether it still holds.
 */

/** A shorter one is there as soon as the answer whether it has changed. */
const LONG = 500;

/** Of all the kept lists together: some fifty megabytes. */
const MOST_ROWS = 50_000;

type Kept = { isLong: false } | { isLong: true; mark: string; rows: unknown[] };

/** They go with their session: at the latest when its user signs out. */
const keptBy = new WeakMap<SessionContext, Map<string, Kept>>();

/** What `load` answers, or answered before if no row of the centre in `tables` has changed: name all that it reads. */
export async function keepLongList<Row>(
  ctx: SessionContext,
  name: string,
  tables: (PgTable & { tenantId: PgColumn })[],
  load: () => PromiseLike<Row[]>,
): Promise<Row[]> {
  const lists = keptBy.get(ctx) ?? new Map<string, Kept>();
  keptBy.set(ctx, lists);
  const last = lists.get(name);
  if (last?.isLong === false) {
    const rows = await load();
    if (rows.length >= LONG) lists.delete(name);
    return rows;
  }

  const mark = await readMark(ctx, tables); // before the rows: what changes in between shows at the next visit
  const rows = last?.mark === mark ? (last.rows as Row[]) : await load();
  lists.delete(name); // the last one used goes last
  lists.set(name, rows.length < LONG ? { isLong: false } : { isLong: true, mark, rows });
  dropOldest(lists);
  return rows;
}

/** Any program's change gives a row a new `xmin`. */
async function readMark(ctx: SessionContext, tables: (PgTable & { tenantId: PgColumn })[]) {
  const marks = tables.map(
    table => sql`(select concat(count(*), ' ', sum(hashtextextended(concat(id, xmin), 0)))
      from ${table} where ${ofTenant(ctx, table)})`,
  );
  const { rows } = await getDb().execute<{ mark: string }>(
    sql`select concat_ws(' ', ${sql.join(marks, sql`, `)}) as mark`,
  );
  return rows[0]?.mark ?? '';
}

function dropOldest(lists: Map<string, Kept>) {
  const sizes = [...lists].map(([name, kept]) => ({ name, size: kept.isLong ? kept.rows.length : 0 }));
  let total = sizes.reduce((sum, { size }) => sum + size, 0);
  for (const { name, size } of sizes) {
    if (total <= MOST_ROWS) return;
    lists.delete(name);
    total -= size;
  }
}
