import { sql } from 'drizzle-orm';
import type { Database } from './handle.ts';

/** `columns` has the names by table. Returns those that the database doesn't have, as `table.column`. */
export async function findMissingColumns(db: Database, columns: Record<string, string[]>) {
  const names = Object.entries(columns).flatMap(([table, own]) => own.map(column => ({ table, column })));
  const { rows } = await db.execute<{ name: string }>(sql`
    select "table" || '.' || "column" as name
    from json_to_recordset(${JSON.stringify(names)}) as known ("table" text, "column" text)
    where not exists (
      select from pg_attribute
      where attrelid = to_regclass(quote_ident("table")) and attname = "column" and not attisdropped
    )
    order by name`);
  return rows.map(({ name }) => name);
}
