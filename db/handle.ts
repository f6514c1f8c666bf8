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
 * The way of one statement, from `db.select()…` to the server and back:
 *
 * 1. Drizzle writes it as SQL. Its columns check each value that they are given: `values.ts`.
 * 2. `Session`, below, refuses what must not be sent, and keeps a transaction's changes behind its `begin`.
 * 3. `Pool` picks the connection, or the transaction has its own: `pool.ts`. From there it goes out by `pg`.
 * 4. A failure comes back as one of three errors: refused, out of reach (`errors.ts`), or perhaps stored, though
 *    the answer is lost (`lost-answer.ts`).
 *
 * `Handle.transaction` is the one way to begin a transaction; inside it, `db.transaction` makes a savepoint.
 */

/** What a function that touches the database takes first: the query handle, or a transaction on it. */
export type Database = PgDatabase<NodePgQueryResultHKT, typeof schema>;

guardColumns(Object.values(schema));

export const dialect = new PgDialect({ casing: 'snake_case' });

const { tables, tableNamesMap } = extractTablesRelationalConfig<Tables>(schema, createTableRelationsHelpers);
const relations = { fullSchema: schema, schema: tables, tableNamesMap };

type Tables = Database['_']['schema'] & {};

/** The transaction in which the running code began. What it leaves running may outlast it. */
const surrounding = new AsyncLocalStorage<{ pool: Pool; open: boolean }>();

/** Five transactions that each ask for a sixth connection would wait for ever, though one alone gets by. */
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

/** Drizzle's session: of the pool, or of one transaction, whose `begin` is under way. */
class Session extends NodePgSession<typeof schema, Tables> {
  readonly #line: Pool | Line;
  readonly #begun: Promise<unknown> | undefined;
  #hasWritten = false;
  /** What a failed transaction leaves running must store nothing, nor reach whoever has the connection next. */
  hasEnded = false;

  constructor(line: Pool | Line, begun?: Promise<unknown>) {
    super(line as PoolClient, dialect, relations); // of which it only calls `query`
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
        // Without its transaction, a change would stay though the rest fails. Reading does no harm.
        if (this.#hasWritten) await this.#begun;
        if (this.hasEnded) throw new Error('The transaction has ended');
        return await execute(values);
      } catch (error) {
        throw plainError(error);
      }
    };
    return prepared;
  }
}

/** Drizzle's handle, whose transactions always give their connection back and never end half done unnoticed. */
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
    begun.catch(() => {}); // told below, or by the statements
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
      line.release(isBroken); // first: asking takes a connection
      if (isBroken && done && (await wasCommitted(this.#pool, done.id))) return done.result;
      throw plainError(error);
    }
  }
}

/**
 * Answers the transaction's id. Without values the statements travel as one message, and the work's first follows
 * at once. A computer that loses its line halfway soon gives its locks back.
 */
async function begin(line: Line) {
  const results = await line.query(`begin;
    set local idle_in_transaction_session_timeout = '10s';
    select pg_current_xact_id()::text as id`);
  return (results as unknown as QueryResult<{ id: string }>[])[2]?.rows[0]?.id as string;
}

/** A failed statement whose error was swallowed turns the commit into a rollback without an error. */
async function commit(line: Line) {
  const { command } = await line.query('commit');
  if (command !== 'COMMIT') throw new Error('The transaction was rolled back: a statement in it had failed');
}
