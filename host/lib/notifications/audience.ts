import { and, count, eq, gt, inArray, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { isPlaceholderEmail } from '../../../common/email.ts';
import { isValidPhone, normalizePhone, parsePhone, unlessPlaceholder } from '../../../common/phone.ts';
import { type Database, schema } from '../../../db/client.ts';
import { seatedIn } from '../enrolment/seats.ts';
import { MAKER_NAME } from '../mail/brand.ts';
import { LARGEST_FAMILY } from '../students/same-child.ts';

const { students, subscriptions, tenants } = schema;

export type Family = Awaited<ReturnType<typeof loadEnrolledRecipients>>[number];

/**
 * `email` and `phone` are null if no message reaches the family there. `phoneToCall` can be a landline. `isOwnPhone`:
 * `phone` is the student's, not a parent's.
 */
export async function loadEnrolledRecipients(db: Database, tenantId: string, groupId: string) {
  /** Null if more students have it than a family has children: it was typed to fill the field. */
  function real(typed: PgColumn, compared = sql`${typed}`) {
    const madeUp = db
      .select({ compared })
      .from(students)
      .where(eq(students.tenantId, tenantId))
      .groupBy(compared)
      .having(gt(count(), LARGEST_FAMILY));
    return sql<string | null>`case when ${inArray(compared, madeUp)} then null else ${typed} end`;
  }
  const { phone, phoneNormalized, parentPhone, parentPhoneNormalized } = students;
  const realOwnPhone = real(phone, sql`coalesce(${phoneNormalized}, ${phone})`);
  const isAcademic = sql<boolean>`${tenants.vertical} = 'academic'`;
  const enrolled = await db
    .select({
      studentId: students.id,
      name: students.fullName,
      email: real(students.email),
      parentPhone: real(parentPhone, sql`coalesce(${parentPhoneNormalized}, ${parentPhone})`),
      // A school only calls it, so it stays as it was typed.
      ownPhone: sql<string | null>`case when ${isAcademic} then ${realOwnPhone} else ${phone} end`,
      isAcademic,
    })
    .from(subscriptions)
    .innerJoin(students, and(eq(students.id, subscriptions.studentId), eq(students.tenantId, tenantId)))
    .innerJoin(tenants, eq(tenants.id, students.tenantId))
    .where(seatedIn({ user: { tenantId } }, groupId))
    .orderBy(students.fullName, students.id);
  return enrolled.map(({ parentPhone, ownPhone, isAcademic, ...family }) => {
    const parents = unlessPlaceholder(parentPhone);
    const own = unlessPlaceholder(ownPhone);
    // University students book for themselves: few have a parent's phone in the system, and many have their own twice.
    const hasParents = takesMessages(parents) && normalizePhone(parents) !== normalizePhone(own);
    const isOwnPhone = isAcademic && !hasParents && takesMessages(own);
    const phone = isOwnPhone ? own : isLandline(parents) ? null : parents;
    return {
      ...family,
      email: isPlaceholderEmail(family.email) ? null : family.email,
      phone,
      isOwnPhone,
      // A number from a sheet can lack a digit.
      phoneToCall: [phone, parents, own].find(number => isValidPhone(number)) ?? parents ?? own,
      locale: 'ar' as const,
    };
  });
}

/** WhatsApp takes messages to landlines too, and nobody gets them. */
const isLandline = (phone: string | null) => parsePhone(phone)?.getType() === 'FIXED_LINE';

const takesMessages = (phone: string | null) => isValidPhone(phone) && !isLandline(phone);

export async function loadCenterName(db: Database, tenantId: string) {
  const [tenant] = await db.select({ name: tenants.name }).from(tenants).where(eq(tenants.id, tenantId));
  return tenant?.name || MAKER_NAME;
}
