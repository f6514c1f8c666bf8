import { and, eq, isNull, or } from 'drizzle-orm';
import { areASlipApart } from '../../../common/letters.ts';
import { foldName } from '../../../common/names.ts';
import { digitsOnly, type Phones } from '../../../common/phone.ts';
import { fold } from '../../../common/search.ts';
import { getDb, schema } from '../../../db/client.ts';
import type { SessionContext } from '../identity/session.ts';
import { requireTenant } from '../identity/tenant.ts';
import { inUse } from '../rows.ts';
import { findKnownStudents, findRepeatedChildren, folded, isAmong } from '../students/same-child.ts';
import { together } from '../together.ts';
import { loadNames, NAMES_OF_SUBJECT, type NameSource } from './names.ts';

/* Finds out, before an import, which rows of the sheet the centre already has. */

const { groups, semesters, students, subjects, teachers } = schema;

export type ImportMethod = 'students' | 'teachers' | 'subjects' | 'groups';

type Cells = Record<string, string>;

interface Found {
  isKnown?: boolean;
  /** The stored person; if `isKnown` is false, those who may be the same person. */
  people?: Person[];
}

export interface Recognized {
  /** In the sheet's order, with names spelt as they are stored. */
  rows: (Found & {
    values: Cells;
    /** The index of an earlier row that says the same, or may be the same child. */
    repeats?: number;
  })[];
  unknownLevels: string[];
}

export interface Person {
  name: string;
  grade?: string | null;
  phone?: string | null;
}

/** The columns that refer to other tables by name. */
const NAMES: Record<ImportMethod, Record<string, NameSource>> = {
  students: { grade: 'grades' },
  teachers: {},
  subjects: { level: 'grades', teachers: 'teachers' },
  groups: { subject: 'subjects', teacher: 'teachers', semester: 'semesters' },
};

export async function recognizeRows(
  ctx: SessionContext,
  method: ImportMethod,
  rows: Cells[],
  branchId: string | null,
): Promise<Recognized> {
  const { values, unknownLevels } = await spellAsStored(requireTenant(ctx), method, rows);
  const found = await FIND[method](ctx, values, branchId);
  const repeats = findRepeats(method, values);
  return {
    rows: values.map((cells, i) => ({ ...found[i], values: cells, repeats: repeats[i] })),
    unknownLevels,
  };
}

/** For each row, the index of the first earlier one that says the same. */
function findRepeats(method: ImportMethod, rows: Cells[]) {
  if (method === 'students') return findRepeatedChildren(rows.map(childIn));
  const alike = Map.groupBy(rows.keys(), i => identityOf(method, rows[i]));
  return rows.map((row, place) => alike.get(identityOf(method, row))?.find(first => first < place));
}

const childIn = ({
  full_name: fullName = '',
  phone = '',
  parent_phone: parentPhone = '',
  grade = '',
}: Cells) => ({
  fullName,
  phone,
  parentPhone,
  grade,
});

/** The columns that rows must have in common to be the same. */
const IDENTITY: Record<Exclude<ImportMethod, 'students'>, string[]> = {
  teachers: ['name'],
  subjects: ['name', 'level'],
  groups: ['name', 'subject', 'teacher', 'semester'],
};

const identityOf = (method: keyof typeof IDENTITY, row: Record<string, string | null> = {}) =>
  IDENTITY[method].map(column => fold(row[column] ?? '')).join('\n');

async function spellAsStored(tenantId: string, method: ImportMethod, rows: Cells[]) {
  const values = rows.map(row => ({ ...row }));
  const unknownLevels = new Set<string>();
  await Promise.all(
    Object.entries(NAMES[method]).map(async ([column, source]) => {
      const { isStored, spell } = await loadNames(tenantId, source);
      for (const cells of values) {
        const names = namesIn(column, cells[column]).map(spell);
        if (source === 'grades') for (const name of names) if (!isStored(name)) unknownLevels.add(name);
        if (names.length) cells[column] = names.join(';');
      }
    }),
  );
  return { values, unknownLevels: [...unknownLevels] };
}

/** Only the column `teachers` can contain several names. */
const namesIn = (column: string, cell = '') =>
  (column === 'teachers' ? cell.split(';') : [cell]).map(name => name.trim()).filter(Boolean);

/** Finds the stored rows. One result for each row of the sheet. */
const FIND: Record<
  ImportMethod,
  (ctx: SessionContext, rows: Cells[], branchId: string | null) => Promise<Found[]>
> = {
  students: (ctx, rows) => findStudents(ctx, rows.map(childIn)),

  async teachers(ctx, rows) {
    const { name, phone } = teachers;
    const stored = await getDb().select({ name, phone }).from(teachers).where(inUse(ctx, teachers));
    const byName = Map.groupBy(stored, teacher => fold(teacher.name));
    return rows.map(row => ({ people: byName.get(fold(row.name ?? '')) }));
  },

  async subjects(ctx, rows) {
    const { name, level } = subjects;
    const stored = await getDb().select({ name, level }).from(subjects).where(inUse(ctx, subjects));
    const known = new Set(stored.map(subject => identityOf('subjects', subject)));
    return rows.map(row => ({ isKnown: known.has(identityOf('subjects', row)) }));
  },

  /** Only those of the branch: another can have groups of the same name. */
  async groups(ctx, rows, branchId) {
    const stored = await getDb()
      .select({
        name: groups.name,
        subjectNames: NAMES_OF_SUBJECT,
        teacher: teachers.name,
        semester: semesters.name,
      })
      .from(groups)
      .leftJoin(subjects, eq(subjects.id, groups.subjectId))
      .leftJoin(teachers, eq(teachers.id, groups.teacherId))
      .leftJoin(semesters, eq(semesters.id, groups.semesterId))
      .where(
        and(
          inUse(ctx, groups),
          branchId ? or(eq(groups.branchId, branchId), isNull(groups.branchId)) : undefined,
        ),
      );
    const known = new Set(
      stored.flatMap(({ subjectNames, ...group }) =>
        subjectNames.map(subject => identityOf('groups', { ...group, subject })),
      ),
    );
    return rows.map(row => ({ isKnown: known.has(identityOf('groups', row)) }));
  },
};

async function findStudents(ctx: SessionContext, children: Child[]): Promise<Found[]> {
  const db = getDb();
  const [recognized, namesakes] = await together(
    () => findKnownStudents(db, ctx, children),
    () =>
      db
        .select()
        .from(students)
        .where(
          and(
            inUse(ctx, students),
            isAmong(
              folded(students.fullName),
              children.map(({ fullName }) => foldName(fullName)),
            ),
          ),
        ),
  );
  const byName = Map.groupBy(namesakes, ({ fullName }) => foldName(fullName));
  return recognized.map(({ known: [known], inDoubt }, i) => {
    const child = children[i] as Child;
    const unsure = byName
      .get(foldName(child.fullName))
      ?.filter(other => isCorrected(other, child) && !inDoubt.some(({ id }) => id === other.id));
    const people = known ? [known] : [...inDoubt, ...(unsure ?? [])];
    return {
      isKnown: known !== undefined,
      people: people.map(({ fullName, grade, phone, parentPhone }) => ({
        name: fullName,
        grade,
        phone: parentPhone || phone,
      })),
    };
  });
}

type Child = ReturnType<typeof childIn>;

/** Whether a phone was added to the list later, or a slip in one was mended. */
function isCorrected(stored: Phones, listed: Phones) {
  const [before, after] = [digitsOf(stored), digitsOf(listed)];
  if (!before.length || !after.length) return before.length !== after.length;
  return before.some(number => after.some(other => areASlipApart(number, other)));
}

/** Without country code and leading zero. */
const digitsOf = ({ phone, parentPhone }: Phones) =>
  [phone, parentPhone].flatMap(typed => (typed ? digitsOnly(typed).replace(/^(0|20)+/, '') : []));
