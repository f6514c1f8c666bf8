import { and, eq, isNotNull, isNull, or, sql } from 'drizzle-orm';
import { normalizePhone } from '../../../common/phone.ts';
import { fold } from '../../../common/search.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { runningGroups } from '../enrolment/seats.ts';
import type { SessionContext } from '../identity/session.ts';
import { requireTenant } from '../identity/tenant.ts';
import { inUse, ofTenant } from '../rows.ts';
import { findKnownStudents, folded, isAmong, isSameChild } from '../students/same-child.ts';
import { findHidden, shownStudents } from '../students/shown.ts';
import { together } from '../together.ts';
import { loadNames, NAMES_OF_SUBJECT, type NameSource } from './names.ts';

/* Finds out, before an import, which rows of the sheet the centre already has. */

const { groups, semesters, students, subjects, subjectTeachers, teachers } = schema;

export type ImportMethod = 'students' | 'teachers' | 'subjects' | 'groups';

type Cells = Record<string, string>;

export interface Recognized {
  /** In the sheet's order, with names spelt as they are stored. */
  rows: {
    values: Cells;
    isKnown: boolean;
    /** Known, but hidden since the centre has switched between school and university: no search finds it. */
    isParked?: boolean;
    /** The stored person; if `isKnown` is false, those who may be the same person. */
    people?: Person[];
    /** The index of an earlier row that says the same. */
    repeats?: number;
  }[];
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
  const found = await findStored(getDb(), ctx, method, values, branchId);
  const repeats = findRepeats(method, values);
  return {
    rows: values.map((cells, i) => ({
      values: cells,
      isKnown: Boolean(found[i]?.known),
      isParked: found[i]?.known === 'parked',
      people: found[i]?.people,
      repeats: repeats[i],
    })),
    unknownLevels,
  };
}

/** For each row, the index of the first earlier one that has the same name and doesn't contradict it. */
function findRepeats(method: ImportMethod, rows: Cells[]) {
  const namesakes = Map.groupBy(rows.keys(), i => fold(rows[i]?.full_name ?? rows[i]?.name ?? ''));
  const repeats: (number | undefined)[] = [];
  for (const places of namesakes.values()) {
    for (const place of places) {
      repeats[place] = places.find(
        first =>
          first < place && repeats[first] === undefined && isRepeated(method, rows[first], rows[place]),
      );
    }
  }
  return repeats;
}

const childIn = ({ full_name: fullName = '', phone = '', parent_phone: parentPhone = '' }: Cells) => ({
  fullName,
  phone,
  parentPhone,
});

/** Children of the same name can be different ones. Other rows only differ if a column has two different values. */
const isRepeated = (method: ImportMethod, first: Cells = {}, row: Cells = {}) =>
  method === 'students'
    ? isSameChild(childIn(first), childIn(row))
    : Object.entries(row).every(
        ([column, cell]) => !cell || !first[column] || agrees(column, cell, first[column]),
      );

async function spellAsStored(tenantId: string, method: ImportMethod, rows: Cells[]) {
  const values = rows.map(row => ({ ...row }));
  const unknownLevels = new Set<string>();
  await Promise.all(
    Object.entries(NAMES[method]).map(async ([column, source]) => {
      const { spellingsOf } = await loadNames(tenantId, source);
      for (const cells of values) {
        const names = namesIn(column, cells[column]).map(name => {
          const spellings = spellingsOf(name);
          if (source === 'grades' && !spellings.length) unknownLevels.add(name);
          return spellings.length === 1 ? spellings[0] : name;
        });
        if (names.length) cells[column] = names.join(';');
      }
    }),
  );
  return { values, unknownLevels: [...unknownLevels] };
}

/** Only the column `teachers` can contain several names. */
const namesIn = (column: string, cell = '') =>
  (column === 'teachers' ? cell.split(';') : [cell]).map(name => name.trim()).filter(Boolean);

interface Found {
  known?: 'shown' | 'parked' | false;
  people?: Person[];
}

export async function findStored(
  db: Database,
  ctx: SessionContext,
  method: ImportMethod,
  rows: Cells[],
  branchId: string | null,
): Promise<Found[]> {
  if (method === 'students') return findStudents(db, ctx, rows.map(childIn));
  const stored = Map.groupBy(await STORED[method](db, ctx, branchId), ({ name }) => fold(name));
  const parkedEmails = method === 'teachers' ? await findParkedEmails(db, ctx) : new Set();
  return rows.map(row => {
    const namesakes = stored.get(fold(row.name ?? ''));
    const isShown = namesakes?.some(known =>
      Object.entries(row).every(
        ([column, cell]) =>
          !cell || [known[column]].flat().some(one => agrees(column, cell, String(one ?? ''))),
      ),
    );
    return {
      known: isShown ? 'shown' : parkedEmails.has(row.email?.trim().toLowerCase()) && 'parked',
      people: method === 'teachers' ? namesakes?.map(({ name, phone }) => ({ name, phone })) : undefined,
    };
  });
}

async function findStudents(db: Database, ctx: SessionContext, children: Child[]): Promise<Found[]> {
  const [recognized, namesakes] = await together(
    () => findKnownStudents(db, ctx, children),
    () =>
      db
        .select()
        .from(students)
        .where(
          and(
            shownStudents(db, ctx),
            isAmong(
              folded(students.fullName),
              children.map(({ fullName }) => fold(fullName)),
            ),
          ),
        ),
  );
  const hidden = await findHidden(
    db,
    ctx,
    recognized.flatMap(({ known }) => known.slice(0, 1)),
  );
  const byName = Map.groupBy(namesakes, ({ fullName }) => fold(fullName));
  return recognized.map(({ known: [known], inDoubt }, i) => {
    const child = children[i] as Child;
    // If only one of two namesakes has a phone, they may be the same child, whose phone was added to the list later.
    const unsure = byName.get(fold(child.fullName))?.filter(other => hasPhone(other) !== hasPhone(child));
    const people = known ? [known] : [...inDoubt, ...(unsure ?? [])];
    return {
      known: known && (hidden.has(known.id) ? 'parked' : 'shown'),
      people: people.map(({ fullName, grade, phone, parentPhone }) => ({
        name: fullName,
        grade,
        phone: parentPhone || phone,
      })),
    };
  });
}

type Child = ReturnType<typeof childIn>;

const hasPhone = ({ phone, parentPhone }: Pick<Student, 'phone' | 'parentPhone'>) =>
  Boolean(phone || parentPhone);

/** Only one of a centre's teachers can have an address, and he may be a hidden one. */
async function findParkedEmails(db: Database, ctx: SessionContext) {
  const { email, archivedForVerticalSwitchAt: parkedAt } = teachers;
  const found = await db
    .select({ email })
    .from(teachers)
    .where(and(ofTenant(ctx, teachers), isNotNull(parkedAt), isNotNull(email)));
  return new Set(found.map(row => row.email));
}

function agrees(column: string, cell: string, stored: string) {
  if (column === 'capacity' || column === 'commission') return Number(cell) === Number(stored);
  if (column === 'phone') return (normalizePhone(cell) ?? cell) === (normalizePhone(stored) ?? stored);
  const names = namesIn(column, stored).map(fold);
  return namesIn(column, cell).every(name => names.includes(fold(name)));
}

type Stored = { name: string; phone?: string | null; [column: string]: unknown };

/** Loads the stored rows, with the columns of the sheet. */
const STORED: Record<
  Exclude<ImportMethod, 'students'>,
  (db: Database, ctx: SessionContext, branchId: string | null) => Promise<Stored[]>
> = {
  teachers: (db, ctx) => db.select().from(teachers).where(inUse(ctx, teachers)),

  subjects: (db, ctx) =>
    db
      .select({
        name: subjects.name,
        level: subjects.level,
        status: subjects.status,
        teachers: sql<string | null>`string_agg(${teachers.name}, ';')`,
      })
      .from(subjects)
      .leftJoin(subjectTeachers, eq(subjectTeachers.subjectId, subjects.id))
      .leftJoin(teachers, eq(teachers.id, subjectTeachers.teacherId))
      .where(inUse(ctx, subjects))
      .groupBy(subjects.id),

  /** Only those of the branch: another can have groups of the same name. */
  groups: (db, ctx, branchId) =>
    db
      .select({
        name: groups.name,
        capacity: groups.capacity,
        subject: NAMES_OF_SUBJECT,
        teacher: teachers.name,
        semester: semesters.name,
        gender: groups.gender,
        // A full group is stored as inactive when a booking takes the last seat, but a sheet calls it active.
        status: sql<string>`case when ${runningGroups(db, ctx)} then 'active' else 'inactive' end`,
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
      ),
};
