import { and, eq, ilike, isNull, ne, or, type SQL } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { getDb, schema } from '../../db/client.ts';
import { authedHandler } from '../lib/handlers.ts';
import { ofTenant } from '../lib/rows.ts';
import type { SessionContext } from '../lib/session.ts';

const { groups, students, subjects, teachers } = schema;
const PER_KIND = 5;

export const searchOperations = {
  /** Finds the centre's own records by any part of their names and numbers. */
  async global(ctx: SessionContext, input: string) {
    const text = String(input ?? '').trim();
    if (text.length < 2) return { students: [], teachers: [], subjects: [], groups: [] };

    const pattern = `%${text.replace(/[\\%_]/g, '\\$&')}%`;
    const matching = (
      table: { tenantId: PgColumn; archivedForVerticalSwitchAt: PgColumn },
      columns: PgColumn[],
      condition?: SQL,
    ) =>
      and(
        ofTenant(ctx, table),
        isNull(table.archivedForVerticalSwitchAt),
        condition,
        or(...columns.map(column => ilike(column, pattern))),
      );

    const db = getDb();
    const [foundStudents, foundTeachers, foundSubjects, foundGroups] = await Promise.all([
      db
        .select({
          id: students.id,
          fullName: students.fullName,
          phone: students.phone,
          parentPhone: students.parentPhone,
          grade: students.grade,
        })
        .from(students)
        .where(matching(students, [students.fullName, students.phone, students.parentPhone, students.grade]))
        .limit(PER_KIND),
      db
        .select({ id: teachers.id, name: teachers.name, specialization: teachers.specialization })
        .from(teachers)
        .where(
          matching(
            teachers,
            [teachers.name, teachers.specialization, teachers.email],
            eq(teachers.active, true),
          ),
        )
        .limit(PER_KIND),
      db
        .select({ id: subjects.id, name: subjects.name, level: subjects.level })
        .from(subjects)
        .where(matching(subjects, [subjects.name, subjects.level], ne(subjects.status, 'archived')))
        .limit(PER_KIND),
      db
        .select({ id: groups.id, name: groups.name })
        .from(groups)
        .where(matching(groups, [groups.name], eq(groups.status, 'active')))
        .limit(PER_KIND),
    ]);
    return { students: foundStudents, teachers: foundTeachers, subjects: foundSubjects, groups: foundGroups };
  },
};

export function registerSearchHandlers() {
  authedHandler('search.global', searchOperations.global);
}
