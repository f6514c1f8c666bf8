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

/* What a centre already has of a sheet that is about to be imported. */

const { groups, semesters, students, subjects, subjectTeachers, teachers } = schema;

export type ImportMethod = 'students' | 'teachers' | 'subjects' | 'groups';

type Cells = Record<string, string>;

export interface Recognized {
  /** In their order, with names in the spelling in which they are stored. */
  rows: {
    values: Cells;
    isKnown: boolean;
    /** Known, but hidden with the centre's other wording: no search finds it. */
    isParked?: boolean;
    /** Who it is, or may be if it isn't known. */
    people?: Person[];
    /** The place of an earlier row that says the same. */
    repeats?: number;
  }[];
  unknownLevels: string[];
}

export interface Person {
  name: string;
  grade?: string | null;
  phone?: string | null;
}

/** The columns that name other rows. */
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

/** For each row, the first of the same name that doesn't contradict it. */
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

/** Two children may share a name; of anything else, what one row leaves out the other may add. */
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
      const { meantBy } = await loadNames(tenantId, source);
      for (const cells of values) {
        const names = namesIn(column, cells[column]).map(name => {
          const meant = meantBy(name);
          if (source === 'grades' && !meant.length) unknownLevels.add(name);
          return meant.length === 1 ? meant[0] : name;
        });
        if (names.length) cells[column] = names.join(';');
      }
    }),
  );
  return { values, unknownLevels: [...unknownLevels] };
}

/** Only a subject has several of a kind. */
const namesIn = (column: string, cell = '') =>
  (column === 'teachers' ? cell.split(';') : [cell]).map(name => name.trim()).filter(Boolean);

interface Found {
  known?: 'shown' | 'parked' | false;
  people?: Person[];
}

/** What the centre has already of each row. */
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
    // Where only one of two namesakes has a phone, they may be one: a list is imported again with its phones.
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

/** An e-mail belongs to one teacher, whichever wording he went with. */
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

/** The rows that are there, by the columns of their sheet. */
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

  /** Two branches may well have the same groups. */
  groups: (db, ctx, branchId) =>
    db
      .select({
        name: groups.name,
        capacity: groups.capacity,
        subject: NAMES_OF_SUBJECT,
        teacher: teachers.name,
        semester: semesters.name,
        gender: groups.gender,
        // The last seat's booking closes a group as well, which is no word of the sheet's.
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
