import { and, count, desc, eq, isNotNull, sum } from 'drizzle-orm';
import { sumOf } from '../../../common/sum.ts';
import { type Database, schema } from '../../../db/client.ts';
import { assertTenantOwns, type Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import { type TimeSpan, within } from '../time-span.ts';

/* Payments count and have receipts, even if the membership has ended since. */

const { membershipTiers, studentMemberships, students, tenants } = schema;
const itsTier = eq(membershipTiers.id, studentMemberships.tierId);

export async function summarizeRevenue(db: Database, ctx: Caller, span: TimeSpan) {
  const { paidAmountEgp, paidAt, paymentMethod } = studentMemberships;
  const { id, name, nameAr, color } = membershipTiers;
  const paid = and(ofTenant(ctx, studentMemberships), isNotNull(paidAmountEgp), within(paidAt, span));
  const figures = { count: count(), revenue: sum(paidAmountEgp).mapWith(Number) };
  const [byTier, byMethod] = await Promise.all([
    db
      .select({ tierId: id, name, nameAr, color, ...figures })
      .from(studentMemberships)
      .innerJoin(membershipTiers, itsTier)
      .where(paid)
      .groupBy(id)
      .orderBy(desc(figures.revenue)),
    db
      .select({ method: paymentMethod, ...figures })
      .from(studentMemberships)
      .where(paid)
      .groupBy(paymentMethod),
  ]);
  return {
    totalRevenue: sumOf(byTier, 'revenue'),
    salesCount: sumOf(byTier, 'count'),
    byTier,
    byMethod,
  };
}

/** Shown before a student is deleted, since these payments are deleted with him. */
export async function sumPaid(db: Database, ctx: Caller, studentId: string) {
  const [paid] = await db
    .select({ pounds: sum(studentMemberships.paidAmountEgp).mapWith(Number) })
    .from(studentMemberships)
    .where(and(ofTenant(ctx, studentMemberships), eq(studentMemberships.studentId, studentId)));
  return paid?.pounds ?? 0;
}

export async function readReceipt(db: Database, ctx: Caller, membershipId: string) {
  const [receipt] = await db
    .select({
      membership: studentMemberships,
      tier: membershipTiers,
      student: { name: students.fullName, phone: students.phone, parentPhone: students.parentPhone },
      tenant: { name: tenants.name, contactPhone: tenants.contactPhone },
    })
    .from(studentMemberships)
    .innerJoin(membershipTiers, itsTier)
    .innerJoin(students, eq(students.id, studentMemberships.studentId))
    .innerJoin(tenants, eq(tenants.id, studentMemberships.tenantId))
    .where(eq(studentMemberships.id, membershipId));
  if (!receipt) return null;
  assertTenantOwns(ctx, receipt.membership, 'Membership');
  return receipt.membership.paidAmountEgp === null ? null : receipt;
}
