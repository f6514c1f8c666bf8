import { and, eq, getTableColumns, isNull, ne, or, type SQL, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import {
  areSpelledAlike,
  compareNames,
  firstNames,
  foldName,
  LIST_NUMBER,
  type Likeness,
} from '../../../common/names.ts';
import { normalizePhone } from '../../../common/phone.ts';
import { FOLDING } from '../../../common/search.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { seatedIn } from '../enrolment/seats.ts';
import { listGrades } from '../grades.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import { together } from '../together.ts';

/* Decides whether two records are the same child, for bookings, approvals, cancellations and imports. */

const { students, subscriptions } = schema;
const ENDING = 8;
/** A phone that more children have than this was made up to fill the field, and doesn't make them a family. */
export const LARGEST_FAMILY = 20;

export type Identity = Pick<Student, 'fullName'> &
  Partial<Pick<Student, 'phone' | 'parentPhone' | 'grade' | 'gender'>>;

/**
 * The same child has a phone in common, and the same name or a short form of it. The phone may be the parent's in one
 * record and the child's in the other, because mothers give their own for each child.
 */
export const isSameChild = (a: Identity, b: Identity) => likeness(compared(a), compared(b)) === 'same';

/** Whether the two have the same name and phones, as only one student of a centre may. */
export function haveSameIdentity(a: Identity, b: Identity) {
  const [one, other] = [compared(a), compared(b)];
  return one.name === other.name && String(one.phones) === String(other.phones);
}

export interface Recognized {
  /** The child's records: first the one with the same phones, then the oldest that isn't parked. */
  known: Student[];
  /** Students who may be this child. Empty if he is known. */
  inDoubt: Student[];
}

/** `groupId` is the group that the child books. Whoever may be this child and is in it already is in doubt too. */
export async function findKnownStudent(
  db: Database,
  ctx: Caller,
  child: Identity,
  groupId?: string | null,
): Promise<Recognized> {
  const [[found], seated, namesakes] = await together(
    () => findKnownStudents(db, ctx, [child]),
    () => (groupId ? findLookalikes(db, ctx, child, groupId) : []),
    () => findNamesakes(db, ctx, child),
  );
  const { known, inDoubt } = found as Recognized;
  if (known.length) return { known, inDoubt };
  const people = new Map([...inDoubt, ...seated, ...namesakes].map(student => [student.id, student]));
  return { known, inDoubt: [...people.values()] };
}

/**
 * Students without a grade who have the child's whole name: universities keep the year in another field, and whoever
 * comes back can have a new phone. Sheets don't ask for them, because their rows in doubt start unticked, and many
 * newcomers would stay out.
 */
async function findNamesakes(db: Database, ctx: Caller, child: Identity) {
  const wanted = compared(child);
  if (!wanted.threeNames) return [];
  const { fullName, grade, createdAt, id } = students;
  const namesakes = await db
    .select()
    .from(students)
    .where(and(ofTenant(ctx, students), or(isNull(grade), eq(grade, '')), eq(folded(fullName), wanted.name)))
    .orderBy(createdAt, id);
  return namesakes.filter(known => !haveAllPhones(compared(known), wanted));
}

/**
 * Students in the group who may be this child. Among so few, the grade doesn't matter: each September, the stored one is
 * a year old.
 */
export async function findLookalikes(db: Database, ctx: Caller, child: Identity, groupId: string) {
  const wanted = compared(child);
  const seated = await db
    .select(getTableColumns(students))
    .from(students)
    .innerJoin(subscriptions, eq(subscriptions.studentId, students.id))
    .where(seatedIn(ctx, groupId));
  return seated.filter(student => {
    const known = compared(student);
    // Without a phone in common, a different fourth name speaks against it.
    const isSpelledAlike =
      areSpelledAlike(student.fullName, child.fullName) &&
      compareNames(student.fullName, child.fullName) !== 'other';
    return likeness(known, wanted) !== 'other' || isNamedAlike(known, wanted) || isSpelledAlike;
  });
}

/** One result for each child, in their order, from a single query. */
export async function findKnownStudents(
  db: Database,
  ctx: Caller,
  children: Identity[],
): Promise<Recognized[]> {
  const levels = (await listGrades(db, ctx)).map(({ name }) => name);
  const wanted = children.map(child => compared(child, levels));
  const candidates = (await readCandidates(db, ctx, wanted)).map(known => compared(known));
  const byName = Map.groupBy(candidates, ({ name }) => name);
  const byThreeNames = Map.groupBy(candidates, ({ threeNames }) => threeNames);
  const byPhone = new Map<string, Compared<Student>[]>();
  for (const known of candidates) {
    for (const phone of known.phones) byPhone.set(phone, [...(byPhone.get(phone) ?? []), known]);
  }
  const familyOf = ({ phones }: Compared) => {
    const families = phones.map(phone => byPhone.get(phone) ?? []);
    return [...new Set(families.filter(({ length }) => length <= LARGEST_FAMILY).flat())];
  };

  return wanted.map(child => {
    const pick = (which: Likeness, among: Compared<Student>[] = []) =>
      among.filter(known => likeness(known, child) === which);
    const namesakes = pick('same', byName.get(child.name));
    if (namesakes.length) return { known: recordsOf(samePhonesFirst(namesakes, child)), inDoubt: [] };
    const family = familyOf(child);
    const found = pick('same', family);
    // محمد alone may be either of two brothers.
    const areOne = found.every(other => found.every(one => likeness(one, other) === 'same'));
    if (found.length && areOne) return { known: recordsOf(samePhonesFirst(found, child)), inDoubt: [] };
    // In a whole centre, too many children have the same three names.
    const inGrade = (byThreeNames.get(child.threeNames) ?? []).filter(known => isAlikeInGrade(known, child));
    return {
      known: [],
      inDoubt: recordsOf([...new Set([...found, ...pick('unsure', family), ...inGrade])]),
    };
  });
}

/** For each child of a list, the place of the first one before him who is the same, or may be. */
export function findRepeatedChildren(children: Identity[]) {
  const all = children.map((child, place) => ({ ...compared(child), place }));
  const holders = Map.groupBy(
    all.flatMap(({ phones }) => phones),
    phone => phone,
  );
  const isOfFamily = (phone: string) => Number(holders.get(phone)?.length) <= LARGEST_FAMILY;
  const listed = all.map(child => ({ ...child, phones: child.phones.filter(isOfFamily) }));
  const beginningOf = ({ twoNames, name }: Compared) => twoNames || name;
  const alike = Map.groupBy(listed, beginningOf);
  return listed.map(child => {
    const mayBe = (one: Compared) =>
      likeness(one, child) !== 'other' || (!haveAllPhones(one, child) && isAlikeInGrade(one, child));
    return alike.get(beginningOf(child))?.find(one => one.place < child.place && mayBe(one))?.place;
  });
}

type Compared<Child extends Identity = Identity> = ReturnType<typeof compared<Child>>;

const recordsOf = (found: Compared<Student>[]) => found.map(({ child }) => child);

function samePhonesFirst(found: Compared<Student>[], { phones }: Compared) {
  const differs = (known: Compared) => Number(String(known.phones) !== String(phones));
  return found.toSorted((one, other) => differs(one) - differs(other));
}

const compared = <Child extends Identity>(child: Child, levels: string[] = []) => ({
  child,
  name: foldName(child.fullName ?? ''),
  twoNames: firstNames(child.fullName ?? '', 2),
  threeNames: firstNames(child.fullName ?? '', 3),
  grades: gradesAround(child, levels),
  phones: [...new Set([child.phone, child.parentPhone].map(phone => normalizePhone(phone)))]
    .filter(phone => phone !== null)
    .sort(),
  typed: `${child.phone?.trim() ?? ''}\n${child.parentPhone?.trim() ?? ''}`,
});

/** The child's grade and those beside it: in September, the stored one is a year old. */
const gradesAround = ({ grade }: Identity, levels: string[]) =>
  grade ? [grade, ...levels.filter((_, i) => [levels[i - 1], levels[i + 1]].includes(grade))] : [];

function likeness(a: Compared, b: Compared): Likeness {
  if (!a.name || !b.name) return 'other';
  const sameName = a.name === b.name;
  // If neither has a valid phone, the name and the typed phones must be the same.
  if (!a.phones.length && !b.phones.length) return sameName && a.typed === b.typed ? 'same' : 'other';
  if (!a.phones.some(phone => b.phones.includes(phone))) return 'other';
  if (sameName) return 'same';
  const names = compareNames(a.child.fullName, b.child.fullName);
  if (names === 'other') return beginAlike(a, b) ? 'unsure' : 'other';
  // نور can be a boy or a girl.
  const contradicts = a.child.gender && b.child.gender && a.child.gender !== b.child.gender;
  return names === 'same' && contradicts ? 'unsure' : names;
}

/** With a phone in common, the last name can be another one: يوسف خالد علي is يوسف خالد النجار in another list. */
const beginAlike = (a: Compared, b: Compared) =>
  (a.twoNames !== '' && a.twoNames === b.twoNames) || areSpelledAlike(a.child.fullName, b.child.fullName);

/** One list has the father's phone and another the mother's, so these can be one child without a phone in common. */
const isNamedAlike = (a: Compared, b: Compared) =>
  a.threeNames !== '' &&
  a.threeNames === b.threeNames &&
  compareNames(a.child.fullName, b.child.fullName) !== 'other';

/** Two records with two numbers each are two children: one in common would have been found before. */
const haveAllPhones = (a: Compared, b: Compared) => a.phones.length + b.phones.length === 4;

const isAlikeInGrade = (known: Compared, child: Compared) =>
  child.grades.some(grade => grade === known.child.grade) && isNamedAlike(known, child);

/** The last digits are the same with and without the country code. */
export const endingOf = (typed: PgColumn | string | null) =>
  sql`right(regexp_replace(translate(coalesce(${typed}, ''), '٠١٢٣٤٥٦٧٨٩', '0123456789'), '\\D', '', 'g'), ${ENDING})`;

/**
 * Students who may share a phone or the first three names with one of the children. For children without a phone,
 * namesakes without one.
 */
function readCandidates(db: Database, ctx: Caller, children: Compared[]) {
  const phones = children.flatMap(child => child.phones);
  const names = children.filter(child => !child.phones.length).map(({ name }) => name);
  const named = children.filter(({ threeNames, grades }) => threeNames && grades.length);
  const grades = [...new Set(named.flatMap(child => child.grades))];
  const beginnings = named.map(({ threeNames }) => threeNames);
  const { fullName, grade, phoneNormalized, parentPhoneNormalized } = students;
  const hasNone = and(isNull(phoneNormalized), isNull(parentPhoneNormalized));
  return db
    .select()
    .from(students)
    .where(
      and(
        ofTenant(ctx, students),
        or(
          mayHavePhone('phone', phones),
          mayHavePhone('parentPhone', phones),
          and(hasNone, isAmong(folded(fullName), names)),
          // The grade first: folding the names of a whole centre takes long.
          and(isAmong(grade, grades), sql`${folded(fullName)} ^@ any(${sql.param(beginnings)}::text[])`),
        ),
      ),
    )
    .orderBy(sql`${students.archivedForVerticalSwitchAt} nulls first`, students.createdAt, students.id);
}

/**
 * Whether a student may have one of these normalised phones. Older rows only have the phone as typed: there the last
 * digits decide.
 */
export function mayHavePhone(field: 'phone' | 'parentPhone', phones: string[]) {
  const [typed, normalized] = [students[field], students[`${field}Normalized`]];
  const endings = phones.map(phone => phone.slice(-ENDING));
  return or(
    isAmong(normalized, phones),
    and(isNull(normalized), ne(typed, ''), isAmong(endingOf(typed), endings)),
  );
}

/** One parameter for thousands of children. If there are none, the database doesn't read the column. */
export const isAmong = (column: PgColumn | SQL, wanted: string[]) =>
  wanted.length ? sql`${column} = any(${sql.param(wanted)}::text[])` : sql`false`;

const DROPPED = `${LIST_NUMBER}|${FOLDING.dropped}`;

/** `foldName` for PostgreSQL. */
export const folded = (name: PgColumn) =>
  sql`regexp_replace(translate(lower(${name}), ${FOLDING.from}, ${FOLDING.to}), ${DROPPED}, '', 'g')`;
