import { and, eq, ne } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { getDb, schema } from '../../db/client.ts';
import { runningGroups } from '../lib/enrolment/seats.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { asText } from '../lib/input.ts';
import { register } from '../lib/registry.ts';
import { inUse } from '../lib/rows.ts';
import { beginningFirst, foundIn } from '../lib/search.ts';

const PER_KIND = 5;

export const searchOperations = {
  async global(ctx: SessionContext, query: string) {
    const text = asText(query).trim();
    if (text.length < 2) return { students: [], teachers: [], subjects: [], groups: [] };

    const matches: Matches = (table, ...columns) => and(inUse(ctx, table), foundIn(text, ...columns));
    const [students, teachers, subjects, groups] = await Promise.all([
      findStudents(text, matches),
      findTeachers(text, matches),
      findSubjects(text, matches),
      findGroups(ctx, text, matches),
    ]);
    return { students, teachers, subjects, groups };
  },
};

export function registerSearchHandlers() {
  register('search', searchOperations);
}

type Matches = (table: Parameters<typeof inUse>[1], ...columns: PgColumn[]) => ReturnType<typeof and>;

function findStudents(text: string, matches: Matches) {
  const { id, fullName, phone, parentPhone, grade } = schema.students;
  return getDb()
    .select({ id, fullName, phone, parentPhone, grade })
    .from(schema.students)
    .where(matches(schema.students, fullName, phone, parentPhone, grade))
    .orderBy(beginningFirst(text, fullName))
    .limit(PER_KIND);
}

function findTeachers(text: string, matches: Matches) {
  const { id, name, specialization, email, active } = schema.teachers;
  return getDb()
    .select({ id, name, specialization })
    .from(schema.teachers)
    .where(and(matches(schema.teachers, name, specialization, email), eq(active, true)))
    .orderBy(beginningFirst(text, name))
    .limit(PER_KIND);
}

function findSubjects(text: string, matches: Matches) {
  const { id, name, level, status } = schema.subjects;
  return getDb()
    .select({ id, name, level })
    .from(schema.subjects)
    .where(and(matches(schema.subjects, name, level), ne(status, 'archived')))
    .orderBy(beginningFirst(text, name))
    .limit(PER_KIND);
}

function findGroups(ctx: SessionContext, text: string, matches: Matches) {
  const db = getDb();
  const { id, name } = schema.groups;
  return db
    .select({ id, name })
    .from(schema.groups)
    .where(and(matches(schema.groups, name), runningGroups(db, ctx)))
    .orderBy(beginningFirst(text, name))
    .limit(PER_KIND);
}
