import { and, desc, eq, getTableColumns, gte, isNull, or, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/pg-core';
import { now } from '../../../common/clock.ts';
import { STUDENTS_OFFERED } from '../../../common/memberships.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { type AsShown, inUseAsShown, ofTenant, referredBy } from '../rows.ts';
import { foundIn, togetherFirst } from '../search.ts';

const { membershipAudit, membershipTiers, studentMemberships, students } = schema;
const HISTORY_LENGTH = 200;

/** Some may have expired without having been ended. */
export const activeMemberships = (ctx: Caller) =>
  and(ofTenant(ctx, studentMemberships), eq(studentMemberships.status, 'active'));

export const unexpiredMemberships = (ctx: Caller) =>
  and(
    activeMemberships(ctx),
    or(isNull(studentMemberships.expiresAt), gte(studentMemberships.expiresAt, now())),
  );

const STUDENT = {
  studentId: students.id,
  studentName: students.fullName,
  studentPhone: students.phone,
  studentParentPhone: students.parentPhone,
};

export const listMembers = (db: Database, ctx: Caller, tierId: string) =>
  db
    .select({ membership: studentMemberships, ...STUDENT, studentGrade: students.grade })
    .from(studentMemberships)
    .innerJoin(students, referredBy(ctx, students, studentMemberships.studentId))
    .where(and(activeMemberships(ctx), eq(studentMemberships.tierId, tierId)))
    .orderBy(students.fullName);

export function listHeldTiers(db: Database, ctx: Caller, studentIds: string[]) {
  const { id, name, nameAr, color } = membershipTiers;
  const { studentId, paidAmountEgp, expiresAt } = studentMemberships;
  return db
    .select({ studentId, paidAmountEgp, expiresAt, tier: { id, name, nameAr, color } })
    .from(studentMemberships)
    .innerJoin(membershipTiers, referredBy(ctx, membershipTiers, studentMemberships.tierId))
    .where(and(unexpiredMemberships(ctx), sql`${studentId} = any(${sql.param(studentIds)}::uuid[])`));
}

export async function listEligibleStudents(
  db: Database,
  ctx: Caller,
  { tierId, search, asShown }: { tierId: string; search: string } & AsShown,
) {
  const { id, name, nameAr, color } = membershipTiers;
  const held = asShown ? unexpiredMemberships(ctx) : activeMemberships(ctx); // expired ones can be renewed
  const offered = await db
    .select({ ...STUDENT, currentTier: { id, name, nameAr, color } })
    .from(students)
    .leftJoin(studentMemberships, and(held, eq(studentMemberships.studentId, students.id)))
    .leftJoin(membershipTiers, referredBy(ctx, membershipTiers, studentMemberships.tierId))
    .where(
      and(
        inUseAsShown(ctx, students, { asShown }),
        foundIn(search, students.fullName, students.phone, students.parentPhone),
      ),
    )
    .orderBy(togetherFirst(search, students.fullName), students.fullName)
    .limit(STUDENTS_OFFERED);
  return offered.filter(({ currentTier }) => currentTier?.id !== tierId);
}

export function listHistory(db: Database, ctx: Caller, studentId: string) {
  const fromTier = alias(membershipTiers, 'from_tier');
  const toTier = alias(membershipTiers, 'to_tier');
  return db
    .select({ ...getTableColumns(membershipAudit), fromTier, toTier })
    .from(membershipAudit)
    .leftJoin(fromTier, referredBy(ctx, fromTier, membershipAudit.fromTierId))
    .leftJoin(toTier, referredBy(ctx, toTier, membershipAudit.toTierId))
    .where(and(ofTenant(ctx, membershipAudit), eq(membershipAudit.studentId, studentId)))
    .orderBy(desc(membershipAudit.createdAt))
    .limit(HISTORY_LENGTH);
}
