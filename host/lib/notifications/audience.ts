import { and, eq } from 'drizzle-orm';
import { isPlaceholderEmail } from '../../../common/email.ts';
import { type Database, schema } from '../../../db/client.ts';
import { seatedIn } from '../enrolment/seats.ts';
import { MAKER_NAME } from '../mail/brand.ts';

const { students, subscriptions, tenants } = schema;

export async function loadEnrolledRecipients(db: Database, tenantId: string, groupId: string) {
  const enrolled = await db
    .select({
      studentId: students.id,
      name: students.fullName,
      email: students.email,
      phone: students.parentPhone,
      ownPhone: students.phone,
    })
    .from(subscriptions)
    .innerJoin(students, and(eq(students.id, subscriptions.studentId), eq(students.tenantId, tenantId)))
    .where(seatedIn({ user: { tenantId } }, groupId))
    .orderBy(students.fullName, students.id);
  return enrolled.map(family => ({
    ...family,
    email: isPlaceholderEmail(family.email) ? null : family.email,
    phone: family.phone || null,
    locale: 'ar' as const,
  }));
}

export async function loadCenterName(db: Database, tenantId: string) {
  const [tenant] = await db.select({ name: tenants.name }).from(tenants).where(eq(tenants.id, tenantId));
  return tenant?.name || MAKER_NAME;
}
