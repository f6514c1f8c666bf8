import { or, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { searchPattern } from '../../common/search.ts';

/** The rows that a search finds: one of the columns holds the text, as `searcher` finds it in a list. */
export function holds(search: string, ...columns: PgColumn[]) {
  const pattern = searchPattern(search);
  return or(...columns.map(column => sql`${column} ~* ${pattern}`));
}
