import { type Database, getDb, OutcomeUnknownError, StatementError } from '../../../db/client.ts';
import { type ErrorReply, serializeError } from '../errors.ts';
import { type Details, type Reason, reasonOf, refused } from '../reasons.ts';
import { takeTurn } from '../turns.ts';

/** One row of a sheet: its cells by column key. */
export type SheetRow = Record<string, unknown>;

export interface ImportResult {
  successCount: number;
  /** `rowNum` starts at 2, since the first row of the sheet has the headers. */
  failures: RowFailure[];
}

export type RowFailure = ErrorReply & { rowNum: number };

export interface Importer<V> {
  /** Returns the values to store, or `reject`s the row. */
  read(row: SheetRow): V;
  /** Stores all rows or fails. It can also skip rows, and returns an error for each of them. */
  insert(db: Database, values: V[]): Promise<Map<V, Error> | undefined>;
}

export function reject(message: string, reason: Reason = 'invalid_value', details?: Details): never {
  throw refused(reason, message, details);
}

type Queued<V> = { rowNum: number; values: V };

const PORTION = 500;

/** Refuses single rows, and commits the others together. */
export async function importRows<V>(
  tenantId: string,
  rows: SheetRow[],
  { read, insert }: Importer<V>,
): Promise<ImportResult> {
  const failures: RowFailure[] = [];
  const fail = (rowNum: number, error: unknown) => failures.push({ rowNum, ...serializeError(error) });

  const queue: Queued<V>[] = [];
  for (const [index, row] of rows.entries()) {
    try {
      queue.push({ rowNum: index + 2, values: read(row ?? {}) });
    } catch (error) {
      if (!reasonOf(error)) throw error;
      fail(index + 2, error);
    }
  }
  if (!queue[0]) return { successCount: 0, failures };

  /** Splits a portion only if it fails: a savepoint for each row would take minutes on a distant database. */
  async function store(db: Database, queued: Queued<V>[], size: number) {
    for (let start = 0; start < queued.length; start += size) {
      const portion = queued.slice(start, start + size);
      try {
        const passedOver = await db.transaction(savepoint =>
          insert(
            savepoint,
            portion.map(row => row.values),
          ),
        );
        for (const { rowNum, values } of portion) {
          const refusal = passedOver?.get(values);
          if (refusal) fail(rowNum, refusal);
        }
      } catch (error) {
        if (!(error instanceof StatementError)) throw error;
        if (portion.length > 1) await store(db, portion, Math.ceil(portion.length / 10));
        else for (const { rowNum } of portion) fail(rowNum, error);
      }
    }
  }

  try {
    await getDb().transaction(async db => {
      // One import at a time: two desks with the same long list would block each other at every portion.
      await takeTurn(db, tenantId, 'import');
      await store(db, queue, PORTION);
    });
    return { successCount: rows.length - failures.length, failures };
  } catch (error) {
    if (error instanceof OutcomeUnknownError) throw error; // the rows may have been stored
    fail(queue[0].rowNum, error);
    return { successCount: 0, failures };
  }
}
