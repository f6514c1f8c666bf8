import { or, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { searchPattern } from '../../common/search.ts';

/** Matches rows by the same rules as `searcher` does in a list: one of the columns must contain the text. */
export function foundIn(search: string, ...columns: PgColumn[]) {
  const pattern = searchPattern(search);
  return or(...columns.map(column => sql`${column} ~* ${pattern}`));
}

/**
 * For `orderBy`: first the rows whose name begins with the text, and of these the shortest. Otherwise, many children
 * called محمد أحمد علي or محمد أحمد سعيد would hide the one who is called محمد أحمد.
 */
export const beginningFirst = (search: string, name: PgColumn) =>
  sql`${name} !~* ${`^${searchPattern(search)}`}, length(${name})`;
