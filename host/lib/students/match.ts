import { and, eq, isNull, or, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { normalizePhone } from '../../../common/phone.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';
import { ofTenant, ownedRows } from '../rows.ts';
import { insertStudent } from './record.ts';

/* Whether the centre knows somebody already. */

const { students } = schema;
const rows = ownedRows(students, 'Student');
const DUPLICATES_SHOWN = 10;
const MATCH_KINDS = ['both', 'student_phone', 'parent_phone'] as const;
const FILLED_IN = ['grade', 'gender', 'email'] as const;

export type Phones = Partial<Pick<Student, 'phone' | 'parentPhone'>>;
type Identity = Pick<Student, 'fullName'> & Phones;
export type DuplicateMatch = Awaited<ReturnType<typeof findDuplicates>>[number];

/** The comparison of the students' unique index, for any table with a name and two phones. */
export const sameIdentity = (
  columns: Record<keyof Identity, PgColumn>,
  { fullName, phone, parentPhone }: Identity,
) =>
  and(
    sql`lower(${columns.fullName}) = lower(${fullName ?? null})`,
    sql`coalesce(${columns.phone}, '') = ${phone ?? ''}`,
    sql`coalesce(${columns.parentPhone}, '') = ${parentPhone ?? ''}`,
  );

export async function findByIdentity(
  db: Database,
  ctx: Caller,
  identity: Identity,
): Promise<Student | undefined> {
  const [student] = await db
    .select()
    .from(students)
    .where(and(ofTenant(ctx, students), sameIdentity(students, identity)));
  return student;
}

/** The only student with that own phone, however the name is spelt this time; else the one of that identity. */
export async function matchStudent(db: Database, ctx: Caller, identity: Identity) {
  const phone = normalizePhone(identity.phone);
  if (phone) {
    const holders = await db
      .select()
      .from(students)
      .where(and(ofTenant(ctx, students), eq(students.phoneNormalized, phone)))
      .limit(2);
    if (holders.length === 1) return holders[0];
  }
  return findByIdentity(db, ctx, identity);
}

/** The student behind a family's booking. One whom the centre knows gains what he lacks and loses nothing. */
export async function matchOrCreateStudent(
  db: Database,
  ctx: Caller,
  applicant: Identity & Partial<Pick<Student, (typeof FILLED_IN)[number]>>,
) {
  const known = await matchStudent(db, ctx, applicant);
  if (!known) return insertStudent(db, { ...applicant, tenantId: requireTenant(ctx) });
  const gained = FILLED_IN.filter(field => applicant[field] && !known[field]);
  if (!gained.length) return known;
  return rows.update(db, ctx, known.id, Object.fromEntries(gained.map(field => [field, applicant[field]])));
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
