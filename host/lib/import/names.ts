import { type SQL, sql } from 'drizzle-orm';
import { fold } from '../../../common/search.ts';
import { getDb, schema } from '../../../db/client.ts';
import { inUse, ofTenant } from '../rows.ts';

const { grades, semesters, subjects, teachers } = schema;

const LEVEL = sql`coalesce(nullif(trim(${subjects.level}), ''), '—')`;

/** Two grades often have a subject of the same name: with its grade, each has a name of its own. */
export const NAMES_OF_SUBJECT = sql<
  string[]
>`array[${subjects.name}, ${subjects.name} || ' (' || ${LEVEL} || ')']`;

/**
 * How much each row is in use, and what makes two of one name different things: a subject's grade, and a teacher is
 * always another one. What is parked is never meant, for no page shows what is linked to it.
 */
const SOURCES = {
  teachers: [teachers, sql`${teachers.active}::int`, sql`${teachers.id}`],
  subjects: [
    subjects,
    sql`array_position(array['archived', 'inactive', 'active'], ${subjects.status}) - 1`,
    LEVEL,
  ],
  semesters: [semesters, sql`(${semesters.status} = 'active')::int`, sql`''`],
  grades: [grades, sql`(${grades.status} = 'active')::int`, sql`''`],
} satisfies Record<string, [unknown, SQL, SQL]>;

export type NameSource = keyof typeof SOURCES;

export type Names = Awaited<ReturnType<typeof loadNames>>;

const keyOf = (name: string) => name.trim().toLowerCase();

/** Reads all of a centre's names once. */
export async function loadNames(tenantId: string, source: NameSource) {
  const [table, use, apart] = SOURCES[source];
  const centre = { user: { tenantId } };
  const rows = await getDb()
    .select({
      id: table.id,
      names: source === 'subjects' ? NAMES_OF_SUBJECT : sql<string[]>`array[${table.name}]`,
      use: sql<number>`${use}`,
      apart: sql<string>`${apart}`,
    })
    .from(table)
    .where('archivedForVerticalSwitchAt' in table ? inUse(centre, table) : ofTenant(centre, table))
    .orderBy(use, table.createdAt);
  const named = rows.flatMap(({ names, ...row }) => names.map(name => ({ ...row, name })));
  const byFold = Map.groupBy(named, ({ name }) => fold(name));

  /** The rows of exactly this name, and those that are spelt otherwise. */
  function alike(name: string) {
    const found = Map.groupBy(byFold.get(fold(name)) ?? [], one => keyOf(one.name) === keyOf(name));
    return { exact: found.get(true) ?? [], others: found.get(false) ?? [] };
  }

  /** Two teachers may well be أمل and آمل, but one grade's أحياء is another's احياء. */
  const spellingCounts = source === 'teachers';

  return {
    /** What the name may mean: several, if it doesn't say which. What is out of use only where nothing else has it. */
    find(name: string) {
      const { exact, others } = alike(name);
      if (exact.length === 0) return [];
      const all = spellingCounts ? exact : [...others, ...exact];
      const listed = all.filter(one => one.use > 0);
      return [...new Map((listed.length ? listed : all).map(one => [fold(one.apart), one])).values()];
    },
    /** The stored names that it may stand for: the very same one, else those that differ in spelling only. */
    meantBy(name: string) {
      const { exact, others } = alike(name);
      const names = new Map((exact.length ? exact : others).map(one => [keyOf(one.name), one.name]));
      return [...names.values()].slice(spellingCounts ? 0 : -1);
    },
  };
}
