import { type SQL, sql } from 'drizzle-orm';
import { fold } from '../../../common/search.ts';
import { getDb, schema } from '../../../db/client.ts';
import { inUse, ofTenant } from '../rows.ts';

const { grades, semesters, subjects, teachers } = schema;

const LEVEL = sql`coalesce(nullif(trim(${subjects.level}), ''), '—')`;

/** "Physics" and "Physics (Grade 10)": several grades can have a subject of the same name. */
export const NAMES_OF_SUBJECT = sql<
  string[]
>`array[${subjects.name}, ${subjects.name} || ' (' || ${LEVEL} || ')']`;

/**
 * The table, how much a row is in use (0 if it isn't), and what distinguishes rows of the same name: subjects have
 * different grades, and teachers are different people.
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

export async function loadNames(tenantId: string, source: NameSource) {
  const [table, use, distinctBy] = SOURCES[source];
  const centre = { user: { tenantId } };
  const rows = await getDb()
    .select({
      id: table.id,
      names: source === 'subjects' ? NAMES_OF_SUBJECT : sql<string[]>`array[${table.name}]`,
      use: sql<number>`${use}`,
      distinctBy: sql<string>`${distinctBy}`,
    })
    .from(table)
    .where('archivedForVerticalSwitchAt' in table ? inUse(centre, table) : ofTenant(centre, table))
    .orderBy(use, table.createdAt);
  const named = rows.flatMap(({ names, ...row }) => names.map(name => ({ ...row, name })));
  const byFold = Map.groupBy(named, ({ name }) => fold(name));

  /** Rows with exactly this name, and rows whose name is only spelt differently. */
  function alike(name: string) {
    const found = Map.groupBy(byFold.get(fold(name)) ?? [], one => keyOf(one.name) === keyOf(name));
    return { exact: found.get(true) ?? [], others: found.get(false) ?? [] };
  }

  /** أمل and آمل can be two teachers, but أحياء and احياء are the same subject. */
  const spellingCounts = source === 'teachers';

  return {
    /** All rows that the name can mean. Rows that aren't in use count only if no other row has the name. */
    find(name: string) {
      const { exact, others } = alike(name);
      if (exact.length === 0) return [];
      const all = spellingCounts ? exact : [...others, ...exact];
      const listed = all.filter(one => one.use > 0);
      return [...new Map((listed.length ? listed : all).map(one => [fold(one.distinctBy), one])).values()];
    },
    /** The stored name if it is exactly the same, else those that are only spelt differently. */
    spellingsOf(name: string) {
      const { exact, others } = alike(name);
      const names = new Map((exact.length ? exact : others).map(one => [keyOf(one.name), one.name]));
      return [...names.values()].slice(spellingCounts ? 0 : -1);
    },
  };
}
