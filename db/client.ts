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

/** Call this in every operation instead of keeping the result: `resetPool` replaces it. */
export function getDb() {
  refuseInsideTransaction(getPool());
  db ??= new Handle(getPool());
  return db;
}

/** Call this when `DATABASE_URL` has changed. Operations that have begun finish on their old connections. */
export function resetPool() {
  void pool?.end();
  pool = undefined;
  db = undefined;
}
