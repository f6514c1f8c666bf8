import { AsyncLocalStorage } from 'node:async_hooks';
import { createTableRelationsHelpers, extractTablesRelationalConfig, sql } from 'drizzle-orm';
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
import { Pool, type PoolClient } from 'pg';
import { plainError } from './errors.ts';
import { wasCommitted } from './lost-answer.ts';
import * as schema from './schema/index.ts';
import { assertAcceptable, guardColumns } from './values.ts';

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

/** Drizzle's session, whose errors are the database's own. */
class Session extends NodePgSession<typeof schema, Tables> {
  readonly #client: Pool | PoolClient;
  #last: Promise<unknown> = Promise.resolve();

  constructor(client: Pool | PoolClient) {
    super(client, dialect, relations);
    this.#client = client;
  }

  override prepareQuery<T extends PreparedQueryConfig>(
    ...query: Parameters<NodePgSession<typeof schema, Tables>['prepareQuery']>
  ) {
    const prepared = super.prepareQuery<T>(...query);
    const execute = prepared.execute.bind(prepared);
    prepared.execute = async values => {
      if (this.#client instanceof Pool) refuseInsideTransaction(this.#client);
      assertAcceptable(query[0].params);
      try {
        return await this.#inTurn(() => execute(values));
      } catch (error) {
        throw plainError(error);
      }
    };
    return prepared;
  }

  /** A transaction has one connection, and the driver wants its statements one after the other. */
  #inTurn<T>(run: () => Promise<T>) {
    if (this.#client instanceof Pool) return run();
    const result = this.#last.then(run, run);
    this.#last = result;
    return result;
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
    const connection = await this.#pool.connect().catch(error => {
      throw plainError(error);
    });
    const db = new NodePgTransaction<typeof schema, Tables>(dialect, new Session(connection), relations);
    let done: { id: string; result: T } | undefined;
    try {
      const id = await begin(db);
      done = { id, result: await runInsideTransaction(this.#pool, async () => work(db)) };
      await commit(db);
      connection.release();
      return done.result;
    } catch (error) {
      const isBroken = await db.execute(sql`rollback`).then(
        () => false,
        () => true,
      );
      connection.release(isBroken); // first: asking takes a connection
      if (isBroken && done && (await wasCommitted(this.#pool, done.id))) return done.result;
      throw error;
    }
  }
}

/** Answers the transaction's id. Without values the two statements travel as one message. */
async function begin(db: Database) {
  const results = await db.execute(sql`begin; select pg_current_xact_id()::text as id`);
  const [, { rows }] = results as unknown as [unknown, { rows: [{ id: string }] }];
  return rows[0].id;
}

/** A failed statement whose error was swallowed turns the commit into a rollback without an error. */
async function commit(db: Database) {
  const { command } = await db.execute(sql`commit`);
  if (command !== 'COMMIT') throw new Error('The transaction was rolled back: a statement in it had failed');
}
