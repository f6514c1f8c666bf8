import { and, between, count, desc, eq, or, sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { MembershipTier } from '../../../db/schema/index.ts';
import { readActiveMembership, unlessOverdue } from './active.ts';
import { placeOnTier } from './changes.ts';

const { attendanceCheckins, membershipTiers, productSales } = schema;

type Promotion =
  { promoted: false } | { promoted: true; fromTier: MembershipTier | null; toTier: MembershipTier };

/**
 * Moves a student up to the best automatic tier that he has earned. A membership that was bought or given by staff
 * stays. Call it after the check-in or sale is committed, and only log its failure.
 */
export async function checkAndApplyAutoPromotion(
  db: Database,
  { tenantId, studentId, actor }: { tenantId: string; studentId: string; actor: string | null },
): Promise<Promotion> {
  if (!tenantId || !studentId) return { promoted: false };
  const [earned, held] = await Promise.all([
    findEarnedTier(db, tenantId, studentId),
    readActiveMembership(db, tenantId, studentId),
  ]);
  if (!earned) return { promoted: false };

  const { tier, spend, attendance } = earned;
  const current = await unlessOverdue(db, held);
  if (current && (current.membership.entryMode !== 'auto' || current.tier.rank >= tier.rank)) {
    return { promoted: false };
  }
  await db.transaction(transaction =>
    placeOnTier(
      transaction,
      [{ studentId, from: current?.membership }],
      { tenantId, tierId: tier.id, entryMode: 'auto', assignedByUserId: actor },
      `spend=${spend} EGP · attendance=${attendance}`,
    ),
  );
  return { promoted: true, fromTier: current?.tier ?? null, toTier: tier };
}

/**
 * A tier is earned by purchases in the shop, for all time and in whole pounds, or by check-ins. One of the thresholds
 * suffices, and 0 means none. It is one statement, because every sale and check-in waits for it.
 */
async function findEarnedTier(db: Database, tenantId: string, studentId: string) {
  const isHis = (table: typeof productSales | typeof attendanceCheckins) =>
    and(eq(table.tenantId, tenantId), eq(table.studentId, studentId));
  const spent = db
    .select({ pounds: sql`coalesce(floor(sum(${productSales.total})), 0)`.mapWith(Number).as('pounds') })
    .from(productSales)
    .where(isHis(productSales))
    .as('spent');
  const attended = db
    .select({ times: count().as('times') })
    .from(attendanceCheckins)
    .where(isHis(attendanceCheckins))
    .as('attended');
  const [earned] = await db
    .select({ tier: membershipTiers, spend: spent.pounds, attendance: attended.times })
    .from(membershipTiers)
    .crossJoin(spent)
    .crossJoin(attended)
    .where(
      and(
        eq(membershipTiers.tenantId, tenantId),
        eq(membershipTiers.archived, false),
        eq(membershipTiers.entryMode, 'auto'),
        or(
          between(membershipTiers.autoMinSpendEgp, 1, spent.pounds),
          between(membershipTiers.autoMinAttendance, 1, attended.times),
        ),
      ),
    )
    .orderBy(desc(membershipTiers.rank))
    .limit(1);
  return earned;
}
