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
    refuseInsideTransaction(this.#pool);
    const connection = await this.#pool.connect().catch(error => {
      throw plainError(error);
    });
    const db = new NodePgTransaction<typeof schema, Tables>(dialect, new Session(connection), relations);
    let broken = false;
    try {
      await db.execute(sql`begin`);
      if (config) await db.setTransaction(config);
      const result = await runInsideTransaction(this.#pool, async () => work(db));
      // A failed statement whose error was swallowed turns the commit into a rollback without an error.
      const { command } = await db.execute(sql`commit`);
      if (command !== 'COMMIT')
        throw new Error('The transaction was rolled back: a statement in it had failed');
      return result;
    } catch (error) {
      await db.execute(sql`rollback`).catch(() => {
        broken = true;
      });
      throw error;
    } finally {
      connection.release(broken);
    }
  }
}
