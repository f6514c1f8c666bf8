import { and, desc, gte, inArray, isNotNull, lte, type SQL } from 'drizzle-orm';
import { isSettledWhole } from '../../../common/commissions.ts';
import { round2 } from '../../../common/money.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { TeacherCommissionEntry } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant, referredBy } from '../rows.ts';
import type { Period } from './months.ts';

/* What was handed over to the teachers, and what they are still due. */

const { teacherCommissionAudit: audit, teacherCommissionEntries: entries, teachers } = schema;

type Amounts = Pick<TeacherCommissionEntry, 'computedAmount' | 'adjustment'>;
type Entry = Amounts & Pick<TeacherCommissionEntry, 'periodEnd' | 'paidAt' | 'settledAt'>;
type Step = Pick<typeof audit.$inferSelect, 'action' | 'beforeValue' | 'afterValue' | 'createdAt'>;
export type Payment = Awaited<ReturnType<typeof readPayments>>[number];

/** Entries that share a day with the period, of whichever length they are. */
export const overlapping = ({ periodStart, periodEnd }: Period) =>
  and(lte(entries.periodStart, periodEnd), gte(entries.periodEnd, periodStart));

export async function readPayments(db: Database, ctx: Caller, which: SQL | undefined) {
  const { id, teacherId, periodStart, periodEnd, computedAmount, adjustment, paidAt, settledAt } = entries;
  const wanted = and(ofTenant(ctx, entries), which);
  const paid = db
    .select({ id })
    .from(entries)
    .where(and(wanted, isNotNull(paidAt)));
  const { entryId, action, beforeValue, afterValue, createdAt } = audit;
  const [found, steps] = await Promise.all([
    db
      .select({
        entry: { id, teacherId, periodStart, periodEnd, computedAmount, adjustment, paidAt, settledAt },
        teacherName: teachers.name,
      })
      .from(entries)
      .innerJoin(teachers, referredBy(ctx, teachers, teacherId))
      .where(wanted)
      .orderBy(periodStart, periodEnd, teachers.name),
    db
      .select({ entryId, action, beforeValue, afterValue, createdAt })
      .from(audit)
      .where(and(ofTenant(ctx, audit), inArray(entryId, paid)))
      .orderBy(desc(createdAt)),
  ]);
  const trailOf = Map.groupBy(steps, step => step.entryId);
  return found.map(({ entry, teacherName }) => ({
    id: entry.id,
    teacherId: entry.teacherId,
    teacherName,
    periodStart: entry.periodStart,
    periodEnd: entry.periodEnd,
    paidAt: entry.paidAt,
    netAmount: netOf(entry),
    ...reckon(entry, trailOf.get(entry.id) ?? []),
  }));
}

export const netOf = ({ computedAmount, adjustment }: Amounts) =>
  round2(Number(computedAmount) + Number(adjustment));

/**
 * `due` is what the teacher gets for the entry in all. A settlement counts by the teachers, fees and terms of its day:
 * after a payment it adds only what was earned between the two. What staff adjust is always due.
 */
function reckon(entry: Entry, trail: Step[]): { handedOver: number | null; due: number } {
  const { paidAt, periodEnd } = entry;
  if (!paidAt) return { handedOver: null, due: netOf(entry) };
  const { payment, since, before } = splitAtPayment(paidAt, trail);
  const settlements = since.filter(isSettlement);
  const adjustments = since.filter(({ action }) => action === 'adjusted');
  const computedAmount = settlements.at(-1)?.beforeValue ?? entry.computedAmount;
  const adjustment = adjustments.at(-1)?.beforeValue ?? entry.adjustment;
  // Only the payment of a rest names its sum.
  const handedOver = payment?.afterValue ? Number(payment.afterValue) : netOf({ computedAmount, adjustment });

  const growth = (later: string | null) => Math.max(0, Number(later) - Number(computedAmount));
  const settledAt = settlements.length ? (before.find(isSettlement)?.createdAt ?? paidAt) : entry.settledAt;
  const wasWhole =
    isSettledWhole(periodEnd, settledAt) ||
    settlements.some(
      ({ createdAt, afterValue }) =>
        isSettledWhole(periodEnd, createdAt) && Math.round(growth(afterValue)) === 0,
    );
  const difference =
    (wasWhole ? 0 : growth(entry.computedAmount)) + Number(entry.adjustment) - Number(adjustment);
  // Amounts are shown in whole pounds: nobody is owed what no screen tells.
  return { handedOver, due: Math.round(difference) ? round2(handedOver + difference) : handedOver };
}

const isSettlement = ({ action }: Step) => action === 'settled';

/** The trail, newest first, of an entry that is settled and adjusted after its payment too. It can miss the payment. */
function splitAtPayment(paidAt: Date, trail: Step[]) {
  const last = trail.findIndex(({ action }) => action === 'paid' || action === 'unpaid');
  const payment = trail[last]?.action === 'paid' ? trail[last] : undefined;
  const since = payment ? trail.slice(0, last) : trail.filter(({ createdAt }) => createdAt > paidAt);
  return { payment, since, before: trail.slice(since.length) };
}
