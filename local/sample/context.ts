/*
 * Provides what the steps of the sample share: the database, the centre, its staff, the sizes and
 * a memory of the rows added so far. Rows are remembered as the database returned them, so later
 * steps can use generated ids and defaults without a query. The staff are read once, when the
 * context is created.
 */
import { eq } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';
import { today } from '../../common/day.ts';
import { type Database, schema } from '../../db/client.ts';
import { createRandom } from './random.ts';

const SIZES = {
  ordinary: {
    teachers: 12,
    groups: 32,
    students: 240,
    enrolments: 560,
    checkins: 5000,
    sales: 300,
    bookingRequests: 40,
    exams: 8,
  },
  large: {
    teachers: 60,
    groups: 300,
    students: 5000,
    enrolments: 12_000,
    checkins: 200_000,
    sales: 20_000,
    bookingRequests: 3000,
    exams: 200,
  },
};

export type Size = keyof typeof SIZES;
export type Sample = Awaited<ReturnType<typeof createContext>>;
/**
 * The tenant is left out, because add sets it on every row.
 */
export type NewRow<T extends PgTable> = Omit<T['$inferInsert'], 'tenantId'>;

/** PostgreSQL accepts at most 65,535 values in a statement. */
const ROWS_AT_ONCE = 1000;

export async function createContext(db: Database, tenantId: string, size: Size) {
  const made = new Map<PgTable, unknown[]>();
  // Knows only rows that were added through this context; for other tables the list is empty.
  const rows = <T extends PgTable>(table: T) => (made.get(table) ?? []) as T['$inferSelect'][];

  return {
    db,
    tenantId,
    sizes: SIZES[size],
    today: today(),
    random: createRandom(''),
    staff: await db
      .select()
      .from(schema.user)
      .where(eq(schema.user.tenantId, tenantId))
      .orderBy(schema.user.email),
    /** The rows that were added to this table so far. */
    rows,
    // Inserts in portions: 1000 rows with 65 columns are 65,000 values, just below the limit. An
    // empty list sends no statement.
    async add<T extends PgTable>(table: T, values: NewRow<T>[]) {
      const stored: unknown[] = [];
      for (let i = 0; i < values.length; i += ROWS_AT_ONCE) {
        const portion = values.slice(i, i + ROWS_AT_ONCE).map(row => ({ ...row, tenantId }));
        stored.push(
          ...(await db
            .insert(table as PgTable)
            .values(portion)
            .returning()),
        );
      }
      // Appends to the earlier rows, so several calls for one table add up.
      made.set(table, rows(table).concat(stored as T['$inferSelect'][]));
      return stored as T['$inferSelect'][];
    },
  };
}

/** In this computer's time zone; the current time if the instant is in the future. */
export const instantOn = (day: string, time = '12:00') =>
  new Date(Math.min(new Date(`${day}T${time}`).getTime(), Date.now()));
