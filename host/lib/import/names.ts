import { type SQL, sql } from 'drizzle-orm';
import { fold } from '../../../common/search.ts';
import { getDb, schema } from '../../../db/client.ts';
import { inUse, ofTenant } from '../rows.ts';

const { grades, semesters, subjects, teachers } = schema;

const LEVEL = sql`coalesce(nullif(trim(${subjects.level}), ''), '—')`;
const CODE = sql`nullif(trim(${subjects.courseCode}), '')`;
const LEVEL_AND_CODE = sql`${LEVEL} || ' · ' || coalesce(${CODE}, '—')`;
const inBrackets = (text: SQL) => sql`${subjects.name} || ' (' || ${text} || ')'`;

/**
 * "Physics", "Physics (Grade 10)", "Physics (PHYS101)" and "Physics (Grade 10 · PHYS101)": several subjects can have the
 * same name.
 */
export const NAMES_OF_SUBJECT = sql<string[]>`array_remove(
  array[${subjects.name}, ${inBrackets(LEVEL)}, ${inBrackets(CODE)}, ${inBrackets(LEVEL_AND_CODE)}], null)`;

/**
 * The table, whether a row is in use, and what distinguishes rows of the same name: subjects have different grades or
 * codes, and teachers are different people.
 */
const SOURCES = {
  teachers: [teachers, sql`${teachers.active}`, sql`${teachers.id}`],
  subjects: [subjects, sql`${subjects.status} <> 'archived'`, LEVEL_AND_CODE],
  semesters: [semesters, sql`${semesters.status} = 'active'`, sql`''`],
  grades: [grades, sql`${grades.status} = 'active'`, sql`''`],
} satisfies Record<string, [unknown, SQL, SQL]>;

export type NameSource = keyof typeof SOURCES;

export type Names = Awaited<ReturnType<typeof loadNames>>;

const keyOf = (name: string) => name.trim().toLowerCase();

export async function loadNames(tenantId: string, source: NameSource) {
  const [table, isUsed, distinctBy] = SOURCES[source];
  const centre = { user: { tenantId } };
  const rows = await getDb()
    .select({
      id: table.id,
      names: source === 'subjects' ? NAMES_OF_SUBJECT : sql<string[]>`array[${table.name}]`,
      isUsed: sql<boolean>`${isUsed}`,
      distinctBy: sql<string>`${distinctBy}`,
    })
    .from(table)
    .where('archivedForVerticalSwitchAt' in table ? inUse(centre, table) : ofTenant(centre, table))
    .orderBy(table.createdAt);
  const named = rows.flatMap(row => row.names.map(name => ({ ...row, name })));
  const byName = Map.groupBy(named, ({ name }) => keyOf(name));
  const spellings = Map.groupBy(new Set(named.map(({ name }) => name)), fold);

  return {
    /** All rows that the name can mean. Rows that aren't in use count only if no other row has the name. */
    find(name: string) {
      const all = byName.get(keyOf(name)) ?? [];
      const used = all.filter(one => one.isUsed);
      return [...new Map((used.length ? used : all).map(one => [keyOf(one.distinctBy), one])).values()];
    },
    /** The name as it is stored, unless several names are spelt alike. */
    spell(name: string) {
      const [found = name, ...others] = spellings.get(fold(name)) ?? [];
      return others.length ? name : found;
    },
    isStored: (name: string) => spellings.has(fold(name)),
  };
}
