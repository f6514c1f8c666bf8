/*
 * Walks the schema and inserts one row per table, following foreign keys depth first so that a
 * referenced row exists before the row that needs it. The map of stored rows is both the result
 * and the record of which tables are done.
 */
import { randomUUID } from 'node:crypto';
import { getTableConfig, type PgColumn, type PgTable } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../db/client.ts';

export type Row = Record<string, unknown>;

/** Makes one row in every table, linked to the others by all its foreign keys. */
export async function fillTables(db: Database) {
  const rows = new Map<PgTable, Row>();
  for (const table of Object.values(schema)) await fill(table);
  return rows;

  async function fill(table: PgTable): Promise<Row> {
    const { columns, foreignKeys } = getTableConfig(table);
    const row = rows.get(table) ?? Object.fromEntries(columns.filter(isRequired).map(sampleValue));
    if (rows.has(table)) return row;
    // A table is recorded only after its insert, so foreign keys must not form a cycle, or this
    // recursion wouldn't end.
    for (const key of foreignKeys) {
      const { columns, foreignTable, foreignColumns } = key.reference();
      const target = await fill(foreignTable);
      columns.forEach((column, i) => {
        row[column.name] = target[foreignColumns[i]?.name ?? ''];
      });
    }
    const [stored = {}] = await db.insert(table).values(row).returning();
    rows.set(table, stored);
    return stored;
  }
}

const isRequired = (column: PgColumn) => column.notNull && !column.hasDefault;

const SAMPLES = { date: '2026-09-01', integer: 1, numeric: '1', boolean: true, timestamp: new Date() };

function sampleValue(column: PgColumn) {
  // Keeps the first word of the SQL type: `numeric(10, 2)` becomes `numeric`. Types without a
  // sample get a random UUID, which also suits text columns.
  const [type = ''] = column.getSQLType().split(/\W/);
  return [column.name, SAMPLES[type as keyof typeof SAMPLES] ?? randomUUID()];
}
