import { and, or, sql } from 'drizzle-orm';
import { normalizePhone } from '../../../common/phone.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';
import { withReason } from '../reasons.ts';
import { type AsShown, inUse, ownedRows } from '../rows.ts';
import { together } from '../together.ts';
import { takeTurn } from '../turns.ts';
import { insertStudent } from './record.ts';
import { findKnownStudent, type Identity, mayBeAmong } from './same-child.ts';
import { findHidden, shownStudents } from './shown.ts';

/* Whether the centre knows somebody already. */

const { students } = schema;
const rows = ownedRows(students, 'Student');
const DUPLICATES_SHOWN = 10;
/** No household has as many, but hundreds may have a number that only fills the field. */
const MOST_READ = 200;
const MATCH_KINDS = ['both', 'student_phone', 'parent_phone'] as const;
const FILLED_IN = ['grade', 'gender', 'email'] as const;

export type Phones = Partial<Pick<Student, 'phone' | 'parentPhone'>>;
export type DuplicateMatch = Awaited<ReturnType<typeof findDuplicates>>[number];

/**
 * The student behind a family's booking. One whom the centre knows gains what he lacks and loses nothing; `gained`
 * names it. Whether he is one of those `inDoubt`, `decide` says; otherwise he is new.
 */
export async function matchOrCreateStudent(
  transaction: Database,
  ctx: Caller,
  wish: Identity & Partial<Pick<Student, (typeof FILLED_IN)[number]>>,
  decide: (inDoubt: Student[]) => Student | undefined = () => undefined,
): Promise<{ student: Student; gained: (typeof FILLED_IN)[number][]; inDoubt: Student[] }> {
  // Until the transaction ends nobody else looks for him: two bookings of a new child would make two of him.
  const [, { known: found, inDoubt }] = await together(
    () => takeTurn(transaction, requireTenant(ctx), 'new_student'),
    () => findKnownStudent(transaction, ctx, wish),
  );
  const known = found[0] ?? (inDoubt.length ? decide(inDoubt) : undefined);
  if (!known) {
    const student = await insertStudent(transaction, { ...wish, tenantId: requireTenant(ctx) });
    return { student, gained: [], inDoubt };
  }
  const gained = FILLED_IN.filter(field => wish[field] && !known[field]);
  if (!gained.length) return { student: known, gained, inDoubt: [] };
  const changes = Object.fromEntries(gained.map(field => [field, wish[field]]));
  return { student: await rows.update(transaction, ctx, known.id, changes), gained, inDoubt: [] };
}

/** A record that a new one would double may be hidden with the centre's other wording, where no search finds it. */
export async function rethrowKnown(
  ctx: Caller,
  error: Error,
  child: Identity & { id?: string },
): Promise<never> {
  if ((error as { code?: string }).code !== 'STUDENT_IDENTITY_TAKEN') throw error;
  const { known } = await findKnownStudent(getDb(), ctx, child);
  const other = known.find(({ id }) => id !== child.id);
  const hidden = await findHidden(getDb(), ctx, other ? [other] : []);
  throw hidden.size ? withReason(error, 'in_other_mode') : error;
}

/** Students with the same own number or the same household's, the likeliest first. */
export async function findDuplicates(db: Database, ctx: Caller, phones: Phones, { asShown }: AsShown) {
  const own = normalizePhone(phones.phone);
  const household = normalizePhone(phones.parentPhone);
  if (!own && !household) return [];

  const matches = [
    own ? mayBeAmong('phone', [own]) : undefined,
    household ? mayBeAmong('parentPhone', [household]) : undefined,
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
    })
    .from(students)
    .where(and(asShown ? shownStudents(db, ctx) : inUse(ctx, students), or(...matches)))
    // The likeliest first here too, or hundreds with the same filler would leave no room for him.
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
