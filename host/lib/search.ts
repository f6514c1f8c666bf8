import { or, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { searchPattern } from '../../common/search.ts';
import type { AsShown } from './rows.ts';

/** A search comes as its bare text, or in a record that says how it is meant. */
export type Search = string | ({ query: string } & AsShown);

export const readSearch = (input?: Search): { query?: string } & AsShown =>
  input instanceof Object && 'query' in input ? input : { query: input };

/** The rows that a search finds: one of the columns holds the text, as `searcher` finds it in a list. */
export function holds(search: string, ...columns: PgColumn[]) {
  const pattern = searchPattern(search);
  return or(...columns.map(column => sql`${column} ~* ${pattern}`));
}
