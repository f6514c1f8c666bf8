import { type SQL, sql } from 'drizzle-orm';
import { fold } from '../../../common/search.ts';
import { getDb, schema } from '../../../db/client.ts';
import { inUse, ofTenant } from '../rows.ts';

const { grades, semesters, subjects, teachers } = schema;

/**
 * Of several rows that share a name, the one that isn't archived is meant: these orders put it last. What is parked is
 * never meant, for no page shows what is linked to it.
 */
const SOURCES = {
  teachers: [teachers, sql`${teachers.active}`],
  subjects: [subjects, sql`${subjects.status} <> 'archived', ${subjects.status} = 'active'`],
  semesters: [semesters, sql`${semesters.status} = 'active'`],
  grades: [grades, sql`${grades.status} = 'active'`],
} satisfies Record<string, [unknown, SQL]>;

export type NameSource = keyof typeof SOURCES;

const keyOf = (name: string) => name.trim().toLowerCase();

/** Two grades often have a subject of the same name: with its grade, each has a name of its own. */
const LEVEL = {
  level: sql<string | null>`${subjects.level}`,
  isArchived: sql<boolean>`${subjects.status} = 'archived'`,
};
const NO_LEVEL = { level: sql<string | null>`null`, isArchived: sql<boolean>`false` };

interface Named {
  id: string;
  name: string;
  level: string | null;
  isArchived: boolean;
}

const levelOf = ({ level }: Named) => level?.trim() || '—';

/** Reads all of a centre's names once. */
export async function loadNames(tenantId: string, source: NameSource) {
  const [table, order] = SOURCES[source];
  const centre = { user: { tenantId } };
  const rows: Named[] = await getDb()
    .select({ id: table.id, name: table.name, ...(source === 'subjects' ? LEVEL : NO_LEVEL) })
    .from(table)
    .where('archivedForVerticalSwitchAt' in table ? inUse(centre, table) : ofTenant(centre, table))
    .orderBy(order, table.createdAt);
  const names = rows.flatMap(row => [
    { name: row.name, row },
    ...(source === 'subjects' ? [{ name: `${row.name} (${levelOf(row)})`, row }] : []),
  ]);
  const byKey = Map.groupBy(names, ({ name }) => keyOf(name));
  const spellings = [...byKey.values()].flatMap(alike => alike.at(-1)?.name ?? []);
  const byFold = Map.groupBy(spellings, fold);

  /** Of each grade the one in use. What lies in the archive is meant only where nothing else has the name. */
  function namedSo(name: string) {
    const all = byKey.get(keyOf(name))?.map(({ row }) => row) ?? [];
    const listed = all.filter(row => !row.isArchived);
    return [...new Map((listed.length ? listed : all).map(row => [keyOf(levelOf(row)), row])).values()];
  }

  return {
    idOf: (name: string) => namedSo(name).at(-1)?.id,
    /** The grades that have it. With several of them, the name alone doesn't say which row is meant. */
    levelsOf: (name: string) => namedSo(name).map(levelOf),
    /** The stored names that it may stand for: the very same one, else all that differ in spelling only. */
    meantBy(name: string) {
      const exact = byKey.get(keyOf(name))?.at(-1)?.name;
      return exact ? [exact] : (byFold.get(fold(name)) ?? []);
    },
  };
}
