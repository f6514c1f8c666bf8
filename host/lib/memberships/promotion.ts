import { and, between, desc, eq, or, sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { MembershipTier } from '../../../db/schema/index.ts';
import { getActiveMembership } from './active.ts';
import { placeOnTier } from './ledger.ts';

const { attendanceCheckins, membershipTiers, productSales } = schema;

type Promotion =
  { promoted: false } | { promoted: true; fromTier: MembershipTier | null; toTier: MembershipTier };

/**
 * Moves a student up to the best automatic tier that spending or attendance has earned; a membership that staff
 * gave or that was bought stays. Call it after the check-in or sale is committed, and only log its failure.
 */
export async function checkAndApplyAutoPromotion(
  db: Database,
  { tenantId, studentId, actor }: { tenantId: string; studentId: string; actor: string | null },
): Promise<Promotion> {
  if (!tenantId || !studentId) return { promoted: false };
  const [spend, attendance] = await Promise.all([
    getStudentSpendingTotal(db, tenantId, studentId),
    getStudentAttendanceCount(db, tenantId, studentId),
  ]);
  const earned = await findEligibleAutoTier(db, tenantId, spend, attendance);
  if (!earned) return { promoted: false };

  const current = await getActiveMembership(db, tenantId, studentId);
  if (current && (current.membership.entryMode !== 'auto' || current.tier.rank >= earned.rank)) {
    return { promoted: false };
  }
  await db.transaction(transaction =>
    placeOnTier(
      transaction,
      [{ studentId, from: current?.membership }],
      { tenantId, tierId: earned.id, entryMode: 'auto', assignedByUserId: actor },
      `spend=${spend} EGP · attendance=${attendance}`,
    ),
  );
  return { promoted: true, fromTier: current?.tier ?? null, toTier: earned };
}

/** In the shop, for all time, rounded down to whole pounds. */
async function getStudentSpendingTotal(db: Database, tenantId: string, studentId: string) {
  const [spent] = await db
    .select({ pounds: sql`floor(sum(${productSales.total}))`.mapWith(Number) })
    .from(productSales)
    .where(and(eq(productSales.tenantId, tenantId), eq(productSales.studentId, studentId)));
  return spent?.pounds ?? 0;
}

function getStudentAttendanceCount(db: Database, tenantId: string, studentId: string) {
  return db.$count(
    attendanceCheckins,
    and(eq(attendanceCheckins.tenantId, tenantId), eq(attendanceCheckins.studentId, studentId)),
  );
}

/** Either threshold suffices; one of 0 is none. */
async function findEligibleAutoTier(db: Database, tenantId: string, spend: number, attendance: number) {
  const [tier] = await db
    .select()
    .from(membershipTiers)
    .where(
      and(
        eq(membershipTiers.tenantId, tenantId),
        eq(membershipTiers.archived, false),
        eq(membershipTiers.entryMode, 'auto'),
        or(
          between(membershipTiers.autoMinSpendEgp, 1, spend),
          between(membershipTiers.autoMinAttendance, 1, attendance),
        ),
      ),
    )
    .orderBy(desc(membershipTiers.rank))
    .limit(1);
  return tier;
}
