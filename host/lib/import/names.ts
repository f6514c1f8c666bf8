import { and, eq, isNull, type SQL, sql } from 'drizzle-orm';
import { fold } from '../../../common/search.ts';
import { getDb, schema } from '../../../db/client.ts';

const { grades, semesters, subjects, teachers } = schema;

/**
 * Of several rows that share a name, the one in use is meant: these orders put it last. One that is hidden with the
 * centre's other wording is never meant, for no page shows what is linked to it.
 */
const SOURCES = {
  teachers: [teachers, sql`${teachers.active}`, isNull(teachers.archivedForVerticalSwitchAt)],
  subjects: [
    subjects,
    sql`${subjects.status} <> 'archived', ${subjects.status} = 'active'`,
    isNull(subjects.archivedForVerticalSwitchAt),
  ],
  semesters: [semesters, sql`${semesters.status} = 'active'`, undefined],
  grades: [grades, sql`${grades.status} = 'active'`, undefined],
} satisfies Record<string, [unknown, SQL, SQL | undefined]>;

export type NameSource = keyof typeof SOURCES;

const keyOf = (name: string) => name.trim().toLowerCase();

/** Reads all of a centre's names once. */
export async function loadNames(tenantId: string, source: NameSource) {
  const [table, order, shown] = SOURCES[source];
  const rows = await getDb()
    .select({ id: table.id, name: table.name })
    .from(table)
    .where(and(eq(table.tenantId, tenantId), shown))
    .orderBy(order, table.createdAt);
  const byKey = new Map(rows.map(row => [keyOf(row.name), row]));
  const byFold = Map.groupBy(byKey.values(), ({ name }) => fold(name));
  return {
    idOf: (name: string) => byKey.get(keyOf(name))?.id,
    /** The stored names that it may stand for: the very same one, else all that differ in spelling only. */
    meantBy(name: string) {
      const exact = byKey.get(keyOf(name));
      return (exact ? [exact] : (byFold.get(fold(name)) ?? [])).map(row => row.name);
    },
  };
}
