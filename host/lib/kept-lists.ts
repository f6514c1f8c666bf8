import { and, type GetColumnData, inArray, type SQL, sql } from 'drizzle-orm';
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core';
import { getDb } from '../../db/client.ts';
import type { SessionContext } from './identity/session.ts';
import { byId, ofTenant } from './rows.ts';

/*
 * A large centre's lists take megabytes, and pages load them whole at every visit. So the host keeps them, in 256
 * portions. It asks the database for a checksum of each portion, and loads only those that have changed.
 */

/** Shorter lists aren't kept: they load as fast as their checksums. */
const LONG = 500;

type Columns = Record<string, PgColumn | SQL> & { id: PgColumn };
type RowOf<C> = {
  [K in keyof C]: C[K] extends PgColumn ? GetColumnData<C[K]> : C[K] extends SQL<infer T> ? T : never;
};

interface List<C extends Columns> {
  table: PgTable & { id: PgColumn; tenantId: PgColumn };
  /** Only of this table: changes in another wouldn't be noticed. */
  columns: C;
  where?: SQL;
  /** Sorted by these instants, the latest first. `tieBy` sorts rows of the same instant. */
  newest: (keyof C & string)[];
  tieBy?: keyof C & string;
}

interface Held {
  row: { id: string } & Record<string, unknown>;
  xmin: string;
}

interface Kept {
  held: Held[];
  checksums: Map<string, bigint>;
}

/** The lists of a session are dropped with it, when the user signs out. */
const keptBy = new WeakMap<SessionContext, Lists>();

class Lists extends Map<string, Kept> {
  /** The first loads under way, by the list's name. */
  readonly firstLoads = new Map<string, Promise<unknown>>();
  /** Names of lists that are too short to keep. Their callers don't wait for each other's loads. */
  readonly short = new Set<string>();
}

/** The centre's current rows. Don't change them: the next caller gets the same objects. */
export async function keepLongList<C extends Columns>(
  ctx: SessionContext,
  name: string,
  list: List<C>,
): Promise<RowOf<C>[]> {
  const lists = keptBy.get(ctx) ?? new Lists();
  keptBy.set(ctx, lists);
  // A user who leaves the page and comes back would otherwise load the whole list twice at once.
  const firstLoad = lists.firstLoads.get(name);
  if (firstLoad) await firstLoad;
  const keeping = keep(ctx, name, list, lists);
  if (!lists.has(name) && !lists.short.has(name)) {
    const ended = keeping.catch(() => {}).then(() => lists.firstLoads.delete(name));
    lists.firstLoads.set(name, ended);
  }
  return (await keeping).held.map(({ row }) => row as RowOf<C>);
}

async function keep<C extends Columns>(ctx: SessionContext, name: string, list: List<C>, lists: Lists) {
  const kept = await refresh(ctx, list, lists.get(name));
  if (kept.held.length >= LONG) lists.set(name, kept);
  else lists.short.add(name);
  return kept;
}

/** Names that a kept list's rows refer to. They are read each time, since they can change without the rows. */
export const readNames = (
  ctx: SessionContext,
  table: PgTable & { id: PgColumn; tenantId: PgColumn; name: PgColumn },
): Promise<Map<string, { id: string; name: string }>> =>
  getDb()
    .select({ id: table.id, name: table.name })
    .from(table as PgTable)
    .where(ofTenant(ctx, table))
    .then(rows => byId(rows as { id: string; name: string }[]));

async function refresh<C extends Columns>(ctx: SessionContext, list: List<C>, last?: Kept): Promise<Kept> {
  const changed = last && (await findChanged(ctx, list, last.checksums));
  if (last && !changed?.length) return last;
  const fresh = await load(ctx, list, changed);
  const others = last?.held.filter(({ row }) => !changed?.includes(portionOf(row))) ?? [];
  const held = [...others, ...fresh].sort(newestFirst(list));
  return { held, checksums: checksumsOf(held) };
}

async function load<C extends Columns>(
  ctx: SessionContext,
  { table, columns, where }: List<C>,
  portions?: string[],
): Promise<Held[]> {
  return getDb()
    .select({ row: columns, xmin: sql<string>`${table}.xmin::text` })
    .from(table as PgTable)
    .where(and(ofTenant(ctx, table), where, portions && inArray(sql`right(${table.id}::text, 2)`, portions)));
}

const newestFirst =
  <C extends Columns>({ newest, tieBy = 'id' }: List<C>) =>
  (a: Held, b: Held) => {
    for (const name of newest) {
      const apart = Number(b.row[name]) - Number(a.row[name]);
      if (apart) return apart;
    }
    return String(a.row[tieBy]) < String(b.row[tieBy]) ? -1 : 1;
  };

/*
 * A row gets a new `xmin` with every update, whichever program makes it. A portion's checksum is the sum of its
 * `xmin`s, each times a number from the row's id. That of the kept rows is calculated here: a second query could
 * already include later changes.
 */

const portionOf = ({ id }: { id: string }) => id.slice(-2);

function checksumsOf(held: Held[]) {
  const checksums = new Map<string, bigint>();
  for (const { row, xmin } of held) {
    const portion = portionOf(row);
    const factor = Number.parseInt(row.id.slice(-7), 16) + 1;
    checksums.set(portion, (checksums.get(portion) ?? 0n) + BigInt(xmin) * BigInt(factor));
  }
  return checksums;
}

async function findChanged<C extends Columns>(
  ctx: SessionContext,
  { table, where }: List<C>,
  checksums: Kept['checksums'],
) {
  const { rows } = await getDb().execute<{ portion: string; checksum: string }>(
    sql`select right(${table.id}::text, 2) as portion,
        sum(${table}.xmin::text::bigint * (('x' || right(${table.id}::text, 7))::bit(28)::int + 1)) as checksum
      from ${table} where ${and(ofTenant(ctx, table), where)} group by 1`,
  );
  const present = new Map(rows.map(({ portion, checksum }) => [portion, BigInt(checksum)]));
  return [...new Set([...checksums.keys(), ...present.keys()])].filter(
    portion => checksums.get(portion) !== present.get(portion),
  );
}
