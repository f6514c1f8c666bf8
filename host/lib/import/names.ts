import { eq, type SQL, sql } from 'drizzle-orm';
import { getDb, schema } from '../../../db/client.ts';

const { semesters, subjects, teachers } = schema;

/** Of several rows that share a name, the one in use is meant: these orders put it last. */
const SOURCES = {
  teachers: [teachers, sql`${teachers.archivedForVerticalSwitchAt} is null, ${teachers.active}`],
  subjects: [
    subjects,
    sql`${subjects.archivedForVerticalSwitchAt} is null, ${subjects.status} <> 'archived', ${subjects.status} = 'active'`,
  ],
  semesters: [semesters, sql`${semesters.status} = 'active'`],
} satisfies Record<string, [unknown, SQL]>;

const keyOf = (name: string) => name.trim().toLowerCase();

/** Reads all of a centre's names once, and answers the look-up from a name to its row's id. */
export async function loadNames(tenantId: string, source: keyof typeof SOURCES) {
  const [table, order] = SOURCES[source];
  const rows = await getDb()
    .select({ id: table.id, name: table.name })
    .from(table)
    .where(eq(table.tenantId, tenantId))
    .orderBy(order, table.createdAt);
  const ids = new Map(rows.map(({ id, name }) => [keyOf(name), id]));
  return (name: string) => ids.get(keyOf(name));
}
