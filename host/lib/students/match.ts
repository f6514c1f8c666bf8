import { and, eq, isNull, or, sql } from 'drizzle-orm';
import { normalizePhone } from '../../../common/phone.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';
import { withReason } from '../reasons.ts';
import { ofTenant, ownedRows } from '../rows.ts';
import { shareFirstName } from './first-names.ts';
import { insertStudent } from './record.ts';
import { findKnownStudents, type Identity, type KnownStudent } from './same-child.ts';
import { findHidden } from './shown.ts';

/* Whether the centre knows somebody already. */

const { students } = schema;
const rows = ownedRows(students, 'Student');
const DUPLICATES_SHOWN = 10;
const MATCH_KINDS = ['both', 'student_phone', 'parent_phone'] as const;
const FILLED_IN = ['grade', 'gender', 'email'] as const;

export type Phones = Partial<Pick<Student, 'phone' | 'parentPhone'>>;
export type DuplicateMatch = Awaited<ReturnType<typeof findDuplicates>>[number];

/**
 * The student behind a family's booking. One whom the centre knows gains what he lacks and loses nothing; `gained`
 * names it.
 */
export async function matchOrCreateStudent(
  db: Database,
  ctx: Caller,
  applicant: Identity & Partial<Pick<Student, (typeof FILLED_IN)[number]>>,
): Promise<KnownStudent & { gained: (typeof FILLED_IN)[number][] }> {
  const [[known] = []] = await findKnownStudents(db, ctx, [applicant]);
  if (!known) {
    const student = await insertStudent(db, { ...applicant, tenantId: requireTenant(ctx) });
    return { student, byName: true, gained: [] };
  }
  // Known by a phone alone he may have a sister, whose gender would part him from his own record.
  const isNamesake = shareFirstName(known.student.fullName, applicant.fullName);
  const gained = FILLED_IN.filter(
    field => applicant[field] && !known.student[field] && (isNamesake || field !== 'gender'),
  );
  if (!gained.length) return { ...known, gained };
  const changes = Object.fromEntries(gained.map(field => [field, applicant[field]]));
  return { ...known, student: await rows.update(db, ctx, known.student.id, changes), gained };
}

/** A record that a new one would double may be hidden with the centre's other wording, where no search finds it. */
export async function rethrowKnown(
  ctx: Caller,
  error: Error,
  child: Identity & { id?: string },
): Promise<never> {
  if ((error as { code?: string }).code !== 'STUDENT_IDENTITY_TAKEN') throw error;
  const [known = []] = await findKnownStudents(getDb(), ctx, [child]);
  const other = known.find(({ student }) => student.id !== child.id);
  const hidden = await findHidden(getDb(), ctx, other ? [other.student] : []);
  throw hidden.size ? withReason(error, 'in_other_mode') : error;
}

/** Students with the same own number or the same household's, the likeliest first. */
export async function findDuplicates(db: Database, ctx: Caller, phones: Phones) {
  const own = normalizePhone(phones.phone);
  const household = normalizePhone(phones.parentPhone);
  if (!own && !household) return [];

  const { id, fullName, phone, parentPhone, phoneNormalized, parentPhoneNormalized } = students;
  const { grade, email, createdAt } = students;
  const isOwn = own ? eq(phoneNormalized, own) : sql`false`;
  const isHousehold = household ? eq(parentPhoneNormalized, household) : sql`false`;
  const rank = sql<0 | 1 | 2>`case when ${isOwn} and ${isHousehold} then 0 when ${isOwn} then 1 else 2 end`;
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
      rank,
    })
    .from(students)
    .where(and(ofTenant(ctx, students), isNull(students.archivedForVerticalSwitchAt), or(isOwn, isHousehold)))
    .orderBy(rank, createdAt)
    .limit(DUPLICATES_SHOWN);
  return found.map(({ rank, ...student }) => ({ ...student, matchKind: MATCH_KINDS[rank] }));
}
