import { and, eq, isNull, ne } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { getDb, schema } from '../../db/client.ts';
import { runningGroups } from '../lib/enrolment/seats.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { asText } from '../lib/input.ts';
import { register } from '../lib/registry.ts';
import { ofTenant } from '../lib/rows.ts';
import { holds } from '../lib/search.ts';
import { shown, type WithStrays } from '../lib/students/shown.ts';

const PER_KIND = 5;

export const searchOperations = {
  /** Finds the centre's own records by any part of their names and numbers. */
  async global(ctx: SessionContext, input: string | ({ query: string } & WithStrays)) {
    const { query, strays } =
      input instanceof Object && 'query' in input ? input : { query: input, strays: undefined };
    const text = asText(query).trim();
    if (text.length < 2) return { students: [], teachers: [], subjects: [], groups: [] };

    const matches = (table: Searchable, ...columns: PgColumn[]) =>
      and(ofTenant(ctx, table), isNull(table.archivedForVerticalSwitchAt), holds(text, ...columns));
    const [students, teachers, subjects, groups] = await Promise.all([
      findStudents(ctx, text, { strays }),
      findTeachers(matches),
      findSubjects(matches),
      findGroups(ctx, matches),
    ]);
    return { students, teachers, subjects, groups };
  },
};

export function registerSearchHandlers() {
  register('search', searchOperations);
}

type Searchable = { tenantId: PgColumn; archivedForVerticalSwitchAt: PgColumn };
type Matches = (table: Searchable, ...columns: PgColumn[]) => ReturnType<typeof and>;

function findStudents(ctx: SessionContext, text: string, which: WithStrays) {
  const db = getDb();
  const { students } = schema;
  const { id, fullName, phone, parentPhone, grade } = students;
  return db
    .select({ id, fullName, phone, parentPhone, grade })
    .from(students)
    .where(
      and(ofTenant(ctx, students), shown(db, ctx, which), holds(text, fullName, phone, parentPhone, grade)),
    )
    .limit(PER_KIND);
}

function findTeachers(matches: Matches) {
  const { id, name, specialization, email, active } = schema.teachers;
  return getDb()
    .select({ id, name, specialization })
    .from(schema.teachers)
    .where(and(matches(schema.teachers, name, specialization, email), eq(active, true)))
    .limit(PER_KIND);
}

function findSubjects(matches: Matches) {
  const { id, name, level, status } = schema.subjects;
  return getDb()
    .select({ id, name, level })
    .from(schema.subjects)
    .where(and(matches(schema.subjects, name, level), ne(status, 'archived')))
    .limit(PER_KIND);
}

function findGroups(ctx: SessionContext, matches: Matches) {
  const db = getDb();
  const { id, name } = schema.groups;
  return db
    .select({ id, name })
    .from(schema.groups)
    .where(and(matches(schema.groups, name), runningGroups(db, ctx)))
    .limit(PER_KIND);
}
