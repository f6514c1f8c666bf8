import { and, desc, eq, gte, inArray, isNotNull, lte, type SQL, sql } from 'drizzle-orm';
import { round2 } from '../../../common/money.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { TeacherCommissionEntry } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant, referredBy } from '../rows.ts';
import type { Period } from './months.ts';

const { teacherCommissionAudit: audit, teacherCommissionEntries: entries, teachers } = schema;

type Amounts = Pick<TeacherCommissionEntry, 'computedAmount' | 'adjustment'>;
type Step = Pick<typeof audit.$inferSelect, 'action' | 'beforeValue' | 'afterValue' | 'createdAt'>;

export const overlapping = ({ periodStart, periodEnd }: Period) =>
  and(lte(entries.periodStart, periodEnd), gte(entries.periodEnd, periodStart));

export const ofPeriod = (table: typeof entries | typeof audit, { periodStart, periodEnd }: Period) =>
  and(eq(table.periodStart, periodStart), eq(table.periodEnd, periodEnd));

export async function readPayments(db: Database, ctx: Caller, which: SQL | undefined) {
  const { id, teacherId, periodStart, periodEnd, computedAmount, adjustment, paidAt } = entries;
  const wanted = and(ofTenant(ctx, entries), which);
  const paid = db
    .select({ id })
    .from(entries)
    .where(and(wanted, isNotNull(paidAt)));
  const groupIds = sql<string[] | null>`jsonb_path_query_array(${entries.lineItems}, '$[*].groupId')`;
  const { entryId, action, beforeValue, afterValue, createdAt } = audit;
  const [found, steps] = await Promise.all([
    db
      .select({
        entry: { id, teacherId, periodStart, periodEnd, paidAt },
        amounts: { computedAmount, adjustment },
        teacherName: teachers.name,
        groupIds,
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
  return found.map(({ entry, amounts, ...more }) => ({
    ...entry,
    ...more,
    netAmount: netOf(amounts),
    /** What the teacher was given; null if the entry is unpaid. */
    handedOver: entry.paidAt && readHandedOver(entry.paidAt, amounts, trailOf.get(entry.id) ?? []),
  }));
}

export const netOf = ({ computedAmount, adjustment }: Amounts) =>
  round2(Number(computedAmount) + Number(adjustment));

/** `trail` has the newest step first. */
function readHandedOver(paidAt: Date, amounts: Amounts, trail: Step[]) {
  const payment = trail.find(({ action }) => action === 'paid');
  if (payment?.afterValue) return Number(payment.afterValue);
  // Other programs may store a payment without its amount, or no step at all. Then the amount of that time counts.
  const since = trail.filter(({ createdAt }) => createdAt > (payment?.createdAt ?? paidAt));
  const valueThen = (action: Step['action']) => since.findLast(step => step.action === action)?.beforeValue;
  return netOf({
    computedAmount: valueThen('settled') ?? amounts.computedAmount,
    adjustment: valueThen('adjusted') ?? amounts.adjustment,
  });
}
