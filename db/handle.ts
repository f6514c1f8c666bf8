import { AsyncLocalStorage } from 'node:async_hooks';
import { createTableRelationsHelpers, extractTablesRelationalConfig } from 'drizzle-orm';
import {
  NodePgDatabase,
  type NodePgQueryResultHKT,
  NodePgSession,
  NodePgTransaction,
} from 'drizzle-orm/node-postgres';
import {
  type PgDatabase,
  PgDialect,
  type PgTransactionConfig,
  type PreparedQueryConfig,
} from 'drizzle-orm/pg-core';
import type { PoolClient, QueryResult } from 'pg';
import { plainError } from './errors.ts';
import { isRead, wasCommitted } from './lost-answer.ts';
import { type Line, Pool } from './pool.ts';
import * as schema from './schema/index.ts';
import { assertAcceptable, guardColumns } from './values.ts';

/*
 * How a statement such as `db.select()…` reaches the database:
 *
 * 1. Drizzle writes the SQL, and the columns check their values (`values.ts`).
 * 2. `Session` refuses wrong values, and holds a transaction's changes back until its `begin` has succeeded.
 * 3. `Pool` chooses a connection (`pool.ts`). A transaction has its own.
 * 4. Errors are a `StatementError` if the database refuses, a `ConnectionLostError` if it can't be reached
 *    (`errors.ts`), and an `OutcomeUnknownError` if a change may have been stored (`lost-answer.ts`).
 */

/** The first parameter of functions that use the database: what `getDb()` returns, or a transaction. */
export type Database = PgDatabase<NodePgQueryResultHKT, typeof schema>;

guardColumns(Object.values(schema));

export const dialect = new PgDialect({ casing: 'snake_case' });

const { tables, tableNamesMap } = extractTablesRelationalConfig<Tables>(schema, createTableRelationsHelpers);
const relations = { fullSchema: schema, schema: tables, tableNamesMap };

type Tables = Database['_']['schema'] & {};

/** The transaction in which the running code was started. It may have ended, if it didn't wait for that code. */
const surrounding = new AsyncLocalStorage<{ pool: Pool; open: boolean }>();

/** Transactions that need a second connection could take all of them, and then wait for each other for ever. */
export function refuseInsideTransaction(pool: Pool) {
  const transaction = surrounding.getStore();
  if (transaction?.open && transaction.pool === pool) {
    throw new Error('getDb() inside a transaction: use the transaction’s own db, or wait until it has ended');
  }
}

async function runInsideTransaction<T>(pool: Pool, work: () => Promise<T>) {
  const transaction = { pool, open: true };
  try {
    return await surrounding.run(transaction, work);
  } finally {
    transaction.open = false;
  }
}

/** For the pool, or for one transaction: then `begun` is the promise of its `begin`. */
class Session extends NodePgSession<typeof schema, Tables> {
  readonly #line: Pool | Line;
  readonly #begun: Promise<unknown> | undefined;
  #hasWritten = false;
  /** Later statements of the transaction are refused: another one may have the connection by now. */
  hasEnded = false;

  constructor(line: Pool | Line, begun?: Promise<unknown>) {
    super(line as PoolClient, dialect, relations); // it only calls `query`
    this.#line = line;
    this.#begun = begun;
  }

  override prepareQuery<T extends PreparedQueryConfig>(
    ...query: Parameters<NodePgSession<typeof schema, Tables>['prepareQuery']>
  ) {
    const prepared = super.prepareQuery<T>(...query);
    const execute = prepared.execute.bind(prepared);
    prepared.execute = async values => {
      if (this.#line instanceof Pool) refuseInsideTransaction(this.#line);
      assertAcceptable(query[0].params);
      this.#hasWritten ||= !isRead(query[0].sql);
      try {
        // If `begin` fails, a change would be stored outside the transaction. Reads needn't wait.
        if (this.#hasWritten) await this.#begun;
        if (this.hasEnded) throw new Error('The transaction has ended');
        return await execute(values);
      } catch (error) {
        await this.#begun; // if it was refused, a read after it only says that the transaction is aborted
        throw plainError(error);
      }
    };
    return prepared;
  }
}

/** Begin every transaction with `getDb().transaction`. Inside it, `db.transaction` makes a savepoint. */
export class Handle extends NodePgDatabase<typeof schema> {
  readonly #pool: Pool;

  constructor(pool: Pool) {
    super(dialect, new Session(pool), relations);
    this.#pool = pool;
  }

  override async transaction<T>(
    work: (db: NodePgTransaction<typeof schema, Tables>) => Promise<T>,
    config?: PgTransactionConfig,
  ) {
    if (config) throw new Error('A transaction takes no settings: it has begun with a query');
    refuseInsideTransaction(this.#pool);
    const line = await this.#pool.take().catch(error => {
      throw plainError(error);
    });
    const begun = begin(line);
    begun.catch(() => {}); // thrown below, or by the statements
    const session = new Session(line, begun);
    const db = new NodePgTransaction<typeof schema, Tables>(dialect, session, relations);
    let done: { id: string; result: T } | undefined;
    try {
      const result = await runInsideTransaction(this.#pool, async () => work(db));
      session.hasEnded = true;
      done = { id: await begun, result };
      await commit(line);
      line.release(false);
      return result;
    } catch (error) {
      session.hasEnded = true;
      const isBroken = await line.query('rollback').then(
        () => false,
        () => true,
      );
      line.release(isBroken); // first, since `wasCommitted` needs a connection
      if (isBroken && done && (await wasCommitted(this.#pool, done.id))) return done.result;
      throw plainError(error);
    }
  }
}

/**
 * Returns the transaction's id. The timeout releases the locks of a computer that has lost its connection. Without
 * parameters, the three statements are sent as one message.
 */
async function begin(line: Line) {
  const results = await line.query(`begin;
    set local idle_in_transaction_session_timeout = '10s';
    select pg_current_xact_id()::text as id`);
  return (results as unknown as QueryResult<{ id: string }>[])[2]?.rows[0]?.id as string;
}

/** If a statement has failed and its error was caught, PostgreSQL rolls back here without an error. */
async function commit(line: Line) {
  const { command } = await line.query('commit');
  if (command !== 'COMMIT') throw new Error('The transaction was rolled back: a statement in it had failed');
}
