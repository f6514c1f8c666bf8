import { and, desc, eq, gte, inArray, isNotNull, lte, type SQL, sql } from 'drizzle-orm';
import { round2 } from '../../../common/money.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { TeacherCommissionEntry } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant, referredBy } from '../rows.ts';
import type { Period } from './months.ts';

/* What was handed over to the teachers, and what it was for. */

const { teacherCommissionAudit: audit, teacherCommissionEntries: entries, groups, teachers } = schema;

type Amounts = Pick<TeacherCommissionEntry, 'computedAmount' | 'adjustment'>;
type Entry = Amounts & Pick<TeacherCommissionEntry, 'paidAt' | 'settledAt'>;
type Step = Pick<typeof audit.$inferSelect, 'action' | 'beforeValue' | 'afterValue' | 'detail' | 'createdAt'>;
export type Payment = Awaited<ReturnType<typeof readPayments>>[number];

/** Marks a settlement that left what was paid for as it was. Earlier versions counted it all anew. */
export const ADDED = 'added_to_paid';

/** Entries that share a day with the period, of whichever length they are. */
export const overlapping = (
  { periodStart, periodEnd }: Period,
  table: typeof entries | typeof audit = entries,
) => and(lte(table.periodStart, periodEnd), gte(table.periodEnd, periodStart));

export const ofPeriod = (table: typeof entries | typeof audit, { periodStart, periodEnd }: Period) =>
  and(eq(table.periodStart, periodStart), eq(table.periodEnd, periodEnd));

export async function readPayments(db: Database, ctx: Caller, which: SQL | undefined) {
  const { id, teacherId, periodStart, periodEnd, computedAmount, adjustment, paidAt, settledAt } = entries;
  const wanted = and(ofTenant(ctx, entries), which);
  const paid = db
    .select({ id })
    .from(entries)
    .where(and(wanted, isNotNull(paidAt)));
  // Settled by an earlier version, which didn't look at what is paid for other periods.
  const isEarlier = sql<boolean>`jsonb_path_exists(${entries.lineItems}, '$[*] ? (!exists(@.counted))')`;
  // The first versions' entries name no groups: they are for all that the teacher has.
  const named = sql`jsonb_path_query_array(${entries.lineItems}, '$[*].groupId')`;
  const his = db
    .select({ ids: sql`jsonb_agg(${groups.id})` })
    .from(groups)
    .where(and(ofTenant(ctx, groups), eq(groups.teacherId, teacherId)));
  const groupIds = sql<string[] | null>`coalesce(${named}, ${his})`;
  const { entryId, action, beforeValue, afterValue, detail, createdAt } = audit;
  const [found, steps] = await Promise.all([
    db
      .select({
        entry: { id, teacherId, periodStart, periodEnd, computedAmount, adjustment, paidAt, settledAt },
        teacherName: teachers.name,
        isEarlier,
        groupIds,
      })
      .from(entries)
      .innerJoin(teachers, referredBy(ctx, teachers, teacherId))
      .where(wanted)
      .orderBy(periodStart, periodEnd, teachers.name),
    db
      .select({ entryId, action, beforeValue, afterValue, detail, createdAt })
      .from(audit)
      .where(and(ofTenant(ctx, audit), inArray(entryId, paid)))
      .orderBy(desc(createdAt)),
  ]);
  const trailOf = Map.groupBy(steps, step => step.entryId);
  return found.map(({ entry, ...more }) => {
    const { handedOver, ...counted } = reckon(entry, trailOf.get(entry.id) ?? []);
    const netAmount = netOf({ ...entry, ...counted });
    return { ...entry, ...more, ...counted, netAmount, handedOver };
  });
}

export const netOf = ({ computedAmount, adjustment }: Amounts) =>
  round2(Number(computedAmount) + Number(adjustment));

/** A payment's own step holds its sum. Those of earlier versions don't, and follow from the steps after them. */
function reckon({ paidAt, ...entry }: Entry, trail: Step[]) {
  const { computedAmount, settledAt } = entry;
  if (!paidAt) return { computedAmount, settledAt, handedOver: null };
  const { payment, since, before } = splitAtPayment(paidAt, trail);
  const atPayment = {
    computedAmount: valueBefore('settled', since) ?? computedAmount,
    adjustment: valueBefore('adjusted', since) ?? entry.adjustment,
  };
  const handedOver = Number(payment?.afterValue ?? netOf(atPayment));
  const isSound =
    netOf(atPayment) === handedOver && Number(atPayment.computedAmount) === Number(computedAmount);
  if (isSound || since.find(isSettlement)?.detail === ADDED) return { computedAmount, settledAt, handedOver };

  // Counted anew by an earlier version: the teacher was paid, and nobody owes the difference, nor its correction.
  const corrections = since.slice(0, Math.max(0, since.findLastIndex(isSettlement)));
  const adjustment = valueBefore('adjusted', corrections) ?? entry.adjustment;
  const netAmount = handedOver + Number(adjustment) - Number(atPayment.adjustment);
  return {
    computedAmount: String(round2(netAmount - Number(entry.adjustment))),
    settledAt: before.find(isSettlement)?.createdAt ?? paidAt,
    handedOver,
  };
}

const valueBefore = (action: Step['action'], steps: Step[]) =>
  steps.findLast(step => step.action === action)?.beforeValue;

const isSettlement = ({ action }: Step) => action === 'settled';

/** The trail, newest first, of an entry that is settled and adjusted after its payment too. It can miss the payment. */
function splitAtPayment(paidAt: Date, trail: Step[]) {
  const last = trail.findIndex(({ action }) => action === 'paid' || action === 'unpaid');
  const payment = trail[last]?.action === 'paid' ? trail[last] : undefined;
  const since = payment ? trail.slice(0, last) : trail.filter(({ createdAt }) => createdAt > paidAt);
  return { payment, since, before: trail.slice(since.length) };
}
