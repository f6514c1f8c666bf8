import { and, or, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { searchPattern, wordPatterns } from '../../common/search.ts';

/** Matches rows by the same rules as `searcher` does in a list: one of the columns must contain all words. */
export function foundIn(search: string, ...columns: PgColumn[]) {
  const words = wordPatterns(search);
  return or(...columns.map(column => and(...words.map(word => sql`${column} ~* ${word}`))));
}

/** For `orderBy`: first the rows whose name contains the words side by side. */
export const togetherFirst = (search: string, name: PgColumn) => sql`${name} !~* ${searchPattern(search)}`;

/**
 * For `orderBy`: first the rows whose name begins with the text, and of these the shortest. Otherwise, many children
 * called محمد أحمد علي or محمد أحمد سعيد would hide the one who is called محمد أحمد.
 */
export const beginningFirst = (search: string, name: PgColumn) =>
  sql`${name} !~* ${`^${searchPattern(search)}`}, ${togetherFirst(search, name)}, length(${name})`;
