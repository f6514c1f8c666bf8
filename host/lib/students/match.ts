import { and, or, sql } from 'drizzle-orm';
import { isPlaceholderEmail } from '../../../common/email.ts';
import { normalizePhone, numbersOf, type Phones } from '../../../common/phone.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { seatsColumn, type WithSeats } from '../enrolment/seats.ts';
import { type Caller, readVertical, requireTenant } from '../identity/tenant.ts';
import { inUse, ownedRows } from '../rows.ts';
import { together } from '../together.ts';
import { takeTurn } from '../turns.ts';
import { phonesToTake } from './phones-of-request.ts';
import { asStored, insertStudent } from './record.ts';
import { findKnownStudent, haveSameIdentity, type Identity, mayHavePhone } from './same-child.ts';

const { students } = schema;
const rows = ownedRows(students, 'Student');
const DUPLICATES_SHOWN = 10;
/** No family has as many children, but hundreds of students can have the same made-up number. */
const MOST_READ = 200;
const MATCH_KINDS = ['both', 'student_phone', 'parent_phone'] as const;
const FILLED_IN = ['grade', 'gender', 'email'] as const;

export type DuplicateMatch = Awaited<ReturnType<typeof findDuplicates>>[number];

/**
 * Finds the student of a family's booking, or creates him. Fields that a known student lacks are taken from the
 * booking, and `gained` names them. `decide` can pick one of the students `inDoubt`, who then gets the booking's phones
 * too; otherwise a new one is created. `groupId` is the group that is booked. A university's student keeps the
 * phones that he has unless `replacesPhones`.
 */
export async function matchOrCreateStudent(
  transaction: Database,
  ctx: Caller,
  wish: Identity & Partial<Pick<Student, (typeof FILLED_IN)[number]>>,
  decide: (inDoubt: Student[]) => Student | undefined = () => undefined,
  groupId?: string | null,
  replacesPhones = true,
): Promise<{ student: Student; gained: (typeof FILLED_IN)[number][]; inDoubt: Student[] }> {
  // One booking at a time: two bookings of a new child would create two students.
  const [, { known: found, inDoubt }] = await together(
    () => takeTurn(transaction, requireTenant(ctx), 'new_student'),
    () => findKnownStudent(transaction, ctx, wish, groupId),
  );
  const chosen = inDoubt.length ? decide(inDoubt) : undefined;
  const known = found[0] ?? chosen;
  if (!known) {
    const student = await insertStudent(transaction, { ...wish, tenantId: requireTenant(ctx) });
    return { student, gained: [], inDoubt };
  }
  const stored = { ...known, email: isPlaceholderEmail(known.email) ? null : known.email };
  // A mistyped address that comes again is no news.
  const gained = FILLED_IN.filter(field => wish[field] && !stored[field] && wish[field] !== known[field]);
  const changes = {
    ...Object.fromEntries(gained.map(field => [field, wish[field]])),
    ...(chosen && asStored(await phonesOf(transaction, ctx, chosen, wish, inDoubt, replacesPhones))),
    // A child who was hidden when the centre switched between school and university is on the lists again.
    ...(known.archivedForVerticalSwitchAt && { archivedForVerticalSwitchAt: null }),
  };
  const hasChanged = Object.keys(changes).length > 0;
  const student = hasChanged ? await rows.update(transaction, ctx, known.id, changes) : known;
  return { student, gained, inDoubt: [] };
}

/** The phones that the chosen student takes from the booking. None if he would become the double of another record. */
async function phonesOf(
  db: Database,
  ctx: Caller,
  chosen: Student,
  wish: Phones,
  inDoubt: Student[],
  replacesPhones: boolean,
) {
  const isAcademic = (await readVertical(requireTenant(ctx), db)) === 'academic';
  if (isAcademic && !replacesPhones && numbersOf(chosen).length) return {};
  const taken = phonesToTake(chosen, wish, isAcademic);
  const isDouble = inDoubt.some(
    other => other.id !== chosen.id && haveSameIdentity(other, { ...chosen, ...taken }),
  );
  return isDouble ? {} : taken;
}

/** Students with the same phone or the same parent's phone, the likeliest first. */
export async function findDuplicates(db: Database, ctx: Caller, phones: Phones, shown: WithSeats = {}) {
  const own = normalizePhone(phones.phone);
  const household = normalizePhone(phones.parentPhone);
  if (!own && !household) return [];

  const matches = [
    own ? mayHavePhone('phone', [own]) : undefined,
    household ? mayHavePhone('parentPhone', [household]) : undefined,
  ].filter(match => match !== undefined);
  const { id, fullName, phone, parentPhone, phoneNormalized, parentPhoneNormalized } = students;
  const { grade, email, createdAt } = students;
  const found = await db
    .select({
      id,
      fullName,
      phone,
      parentPhone,
      phoneNormalized,
      parentPhoneNormalized,
      grade,
      email,
      createdAt,
      ...seatsColumn(db, ctx, shown),
    })
    .from(students)
    .where(and(inUse(ctx, students), or(...matches)))
    // Also sorted here, so that hundreds with the same made-up number can't push the likeliest out.
    .orderBy(...matches.map(match => sql`(${match}) is not true`), createdAt)
    .limit(MOST_READ);
  const byKind = Map.groupBy(found, student => {
    const isOwn = own && normalizePhone(student.phone) === own;
    const isHousehold = household && normalizePhone(student.parentPhone) === household;
    return isOwn && isHousehold ? 'both' : isOwn ? 'student_phone' : isHousehold && 'parent_phone';
  });
  return MATCH_KINDS.flatMap(matchKind =>
    (byKind.get(matchKind) ?? []).map(student => ({ ...student, matchKind })),
  ).slice(0, DUPLICATES_SHOWN);
}
