import { and, gte, lte } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';

/** Includes both ends. A missing end is no limit. */
export interface TimeSpan {
  from?: Date | string | null;
  to?: Date | string | null;
}

export const within = (instant: PgColumn, { from, to }: TimeSpan) =>
  and(from ? gte(instant, new Date(from)) : undefined, to ? lte(instant, new Date(to)) : undefined);
