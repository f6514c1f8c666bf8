import { and, desc, gte, inArray, isNotNull, lte } from 'drizzle-orm';
import { round2 } from '../../../common/money.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { TeacherCommissionEntry } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant, referredBy } from '../rows.ts';
import type { Period } from './months.ts';

const { teacherCommissionAudit: audit, teacherCommissionEntries: entries, teachers } = schema;

type Step = Pick<typeof audit.$inferSelect, 'action' | 'beforeValue' | 'createdAt'>;

/** Entries that share a day with the period, of whichever length they are. */
export const overlapping = ({ periodStart, periodEnd }: Period) =>
  and(lte(entries.periodStart, periodEnd), gte(entries.periodEnd, periodStart));

export async function readPayments(db: Database, ctx: Caller, period: Period) {
  const wanted = and(ofTenant(ctx, entries), overlapping(period));
  const paid = db
    .select({ id: entries.id })
    .from(entries)
    .where(and(wanted, isNotNull(entries.paidAt)));
  const [found, steps] = await Promise.all([
    db
      .select({ entry: entries, teacherName: teachers.name })
      .from(entries)
      .innerJoin(teachers, referredBy(ctx, teachers, entries.teacherId))
      .where(wanted)
      .orderBy(entries.periodStart, entries.periodEnd, teachers.name),
    db
      .select()
      .from(audit)
      .where(and(ofTenant(ctx, audit), inArray(audit.entryId, paid)))
      .orderBy(desc(audit.createdAt)),
  ]);
  const trailOf = Map.groupBy(steps, step => step.entryId);
  return found.map(({ entry, teacherName }) => ({
    id: entry.id,
    teacherId: entry.teacherId,
    teacherName,
    periodStart: entry.periodStart,
    periodEnd: entry.periodEnd,
    netAmount: netOf(entry),
    paidAt: entry.paidAt,
    /** Null while it is unpaid. */
    handedOver: entry.paidAt && handedOver(entry, entry.paidAt, trailOf.get(entry.id) ?? []),
  }));
}

export const netOf = ({
  computedAmount,
  adjustment,
}: Pick<TeacherCommissionEntry, 'computedAmount' | 'adjustment'>) =>
  round2(Number(computedAmount) + Number(adjustment));

/** An entry is settled and adjusted after its payment too: what the trail says of that is taken back, newest first. */
function handedOver(entry: TeacherCommissionEntry, paidAt: Date, trail: Step[]) {
  const last = trail.findIndex(({ action }) => action === 'paid' || action === 'unpaid');
  // The trail can miss a payment.
  const since =
    trail[last]?.action === 'paid'
      ? trail.slice(0, last)
      : trail.filter(({ createdAt }) => createdAt > paidAt);
  const amountBefore = (change: Step['action']) =>
    since.findLast(({ action }) => action === change)?.beforeValue;
  return netOf({
    computedAmount: amountBefore('settled') ?? entry.computedAmount,
    adjustment: amountBefore('adjusted') ?? entry.adjustment,
  });
}
