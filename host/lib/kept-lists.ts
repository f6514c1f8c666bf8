import { and, type GetColumnData, inArray, type SQL, sql } from 'drizzle-orm';
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core';
import { getDb } from '../../db/client.ts';
import type { SessionContext } from './identity/session.ts';
import { byId, ofTenant } from './rows.ts';

/*
 * A large centre's lists weigh megabytes, and pages load them whole at every visit. The host keeps the last answer,
 * asks the database for a mark of each of its 256 portions, and loads only those whose mark is another by now.
 */

/** A shorter one is there as soon as the marks would be. */
const LONG = 500;

/** Of all the kept lists together: some hundred and fifty megabytes. */
const MOST_ROWS = 150_000;

type Columns = Record<string, PgColumn | SQL> & { id: PgColumn };
type RowOf<C> = {
  [K in keyof C]: C[K] extends PgColumn ? GetColumnData<C[K]> : C[K] extends SQL<infer T> ? T : never;
};

interface List<C extends Columns> {
  table: PgTable & { id: PgColumn; tenantId: PgColumn };
  /** Of this table alone: another's rows change without these. */
  columns: C;
  where?: SQL;
  /** The instants by which the newest comes first, and what decides between rows of the same instant. */
  newest: (keyof C & string)[];
  tieBy?: keyof C & string;
}

interface Held {
  row: { id: string } & Record<string, unknown>;
  xmin: string;
  /** What a `Date` leaves out of the instants that make the order. */
  micros: number[];
}

interface Kept {
  held: Held[];
  marks: Map<string, bigint>;
}

/** They go with their session: at the latest when its user signs out. */
const keptBy = new WeakMap<SessionContext, Lists>();

class Lists extends Map<string, Kept> {
  /** Each ends once all rows of a list have come for the first time, or can't. */
  readonly firstLoads = new Map<string, Promise<unknown>>();
  /** Those of few rows are not kept, so nobody gains by waiting for them. */
  readonly short = new Set<string>();
}

/** The centre's rows as the database has them now. The next caller gets the same ones: change none. */
export async function keepLongList<C extends Columns>(
  ctx: SessionContext,
  name: string,
  list: List<C>,
): Promise<RowOf<C>[]> {
  const lists = keptBy.get(ctx) ?? new Lists();
  keptBy.set(ctx, lists);
  // Whoever left the page and comes back would load all of it anew, and both would take twice as long.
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
  lists.delete(name); // the last one used goes last
  if (kept.held.length >= LONG) lists.set(name, kept);
  else lists.short.add(name);
  dropOldest(lists);
  return kept;
}

/** For the names that a kept list's rows refer to. They change without the rows, so they are read each time. */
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
  const changed = last && (await findChanged(ctx, list, last.marks));
  if (last && !changed?.length) return last;
  const fresh = await load(ctx, list, changed);
  const others = last?.held.filter(({ row }) => !changed?.includes(portionOf(row))) ?? [];
  const held = [...others, ...fresh].sort(newestFirst(list));
  return { held, marks: marksOf(held) };
}

async function load<C extends Columns>(
  ctx: SessionContext,
  { table, columns, where, newest }: List<C>,
  portions?: string[],
): Promise<Held[]> {
  const micros = newest.map(name => sql`extract(microseconds from ${columns[name]})::int % 1000`);
  return getDb()
    .select({
      row: columns,
      xmin: sql<string>`${table}.xmin::text`,
      micros: sql<number[]>`array[${sql.join(micros, sql`, `)}]`,
    })
    .from(table as PgTable)
    .where(and(ofTenant(ctx, table), where, portions && inArray(sql`right(${table.id}::text, 2)`, portions)));
}

const newestFirst =
  <C extends Columns>({ newest, tieBy = 'id' }: List<C>) =>
  (a: Held, b: Held) => {
    for (let i = 0; i < newest.length; i++) {
      const name = newest[i] as string;
      const apart = Number(b.row[name]) - Number(a.row[name]) || (b.micros[i] ?? 0) - (a.micros[i] ?? 0);
      if (apart) return apart;
    }
    return String(a.row[tieBy]) < String(b.row[tieBy]) ? -1 : 1;
  };

/*
 * Any program's change gives a row a new `xmin`. A portion's mark is the sum of them, each times a number from the
 * row's id. Ours comes from the rows themselves, so that it never speaks of an earlier or later moment than they do.
 */

const portionOf = ({ id }: { id: string }) => id.slice(-2);

function marksOf(held: Held[]) {
  const marks = new Map<string, bigint>();
  for (const { row, xmin } of held) {
    const portion = portionOf(row);
    const factor = Number.parseInt(row.id.slice(-7), 16) + 1;
    marks.set(portion, (marks.get(portion) ?? 0n) + BigInt(xmin) * BigInt(factor));
  }
  return marks;
}

async function findChanged<C extends Columns>(
  ctx: SessionContext,
  { table, where }: List<C>,
  marks: Kept['marks'],
) {
  const { rows } = await getDb().execute<{ portion: string; mark: string }>(
    sql`select right(${table.id}::text, 2) as portion,
        sum(${table}.xmin::text::bigint * (('x' || right(${table.id}::text, 7))::bit(28)::int + 1)) as mark
      from ${table} where ${and(ofTenant(ctx, table), where)} group by 1`,
  );
  const present = new Map(rows.map(({ portion, mark }) => [portion, BigInt(mark)]));
  return [...new Set([...marks.keys(), ...present.keys()])].filter(
    portion => marks.get(portion) !== present.get(portion),
  );
}

function dropOldest(lists: Map<string, Kept>) {
  let total = [...lists.values()].reduce((sum, { held }) => sum + held.length, 0);
  for (const [name, { held }] of lists) {
    if (total <= MOST_ROWS) return;
    lists.delete(name);
    total -= held.length;
  }
}
