import { drizzle, type NodePgDatabase } from 'drizzle-orm/node-postgres';
import { Pool } from 'pg';
import * as schema from './schema/index.ts';

export { schema };

/** The query handle, or a transaction on it. */
export type Database = Pick<
  NodePgDatabase<typeof schema>,
  | 'select'
  | 'selectDistinct'
  | 'selectDistinctOn'
  | 'insert'
  | 'update'
  | 'delete'
  | 'execute'
  | 'transaction'
  | 'query'
  | '$count'
  | 'with'
  | '$with'
>;

let pool: Pool | undefined;
let db: NodePgDatabase<typeof schema> | undefined;

export function getPool() {
  if (pool) return pool;
  const connectionString = process.env.DATABASE_URL;
  if (!connectionString) throw new Error('DATABASE_URL is not set');
  pool = new Pool({ connectionString, max: 5 });
  return pool;
}

export function getDb() {
  db ??= drizzle(getPool(), { schema, casing: 'snake_case' });
  return db;
}

export function resetPool() {
  const old = pool;
  pool = undefined;
  db = undefined;
  old?.end().catch(() => {});
}
