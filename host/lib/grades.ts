import { and, type SQL } from 'drizzle-orm';
import { type Database, schema } from '../../db/client.ts';
import type { Caller } from './identity/tenant.ts';
import { ofTenant } from './rows.ts';

const { grades } = schema;

/** In the order in which the centre entered them. It also decides which grades are beside each other. */
export const listGrades = (db: Database, ctx: Caller, condition?: SQL) =>
  db
    .select()
    .from(grades)
    .where(and(ofTenant(ctx, grades), condition))
    .orderBy(grades.createdAt);
