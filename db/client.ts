import { openPool } from './connection.ts';
import { ConnectionLostError } from './errors.ts';
import { type Database, Handle, refuseInsideTransaction } from './handle.ts';
import type { Pool } from './pool.ts';

export { connectionOptions } from './connection.ts';
export { ConnectionLostError, StatementError } from './errors.ts';
export type { Database } from './handle.ts';
export { OutcomeUnknownError } from './lost-answer.ts';
export * as schema from './schema/index.ts';

let pool: Pool | undefined;
let db: Database | undefined;

export function getPool() {
  if (pool) return pool;
  if (!process.env.DATABASE_URL) throw new ConnectionLostError(new Error('DATABASE_URL is not set'));
  pool = openPool(process.env.DATABASE_URL);
  return pool;
}

/** Ask for it anew in every operation: the connection string behind it can change. */
export function getDb() {
  refuseInsideTransaction(getPool());
  db ??= new Handle(getPool());
  return db;
}

/** The next operation connects with what `DATABASE_URL` holds by then; what has begun finishes as it was. */
export function resetPool() {
  void pool?.end();
  pool = undefined;
  db = undefined;
}
