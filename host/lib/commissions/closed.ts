import { and, eq, isNotNull, like, type SQL } from 'drizzle-orm';
import { toDay } from '../../../common/day.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { CommissionLineItem } from '../../../db/schema/index.ts';
import type { SessionContext } from '../identity/session.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import { writeAudit } from './audit.ts';
import { daysFrom, monthsInPeriod, type Period } from './months.ts';
import { overlapping, readPayments } from './payments.ts';
import type { Lesson } from './taught.ts';

const { teacherCommissionAudit: audit, teacherCommissionEntries: entries } = schema;

/* A payment closes what it was for: no teacher earns it again, in whatever period. */

export type Entry = Awaited<ReturnType<typeof readEntries>>[number];

/** One line of an entry. */
export interface ClosedItem extends Pick<CommissionLineItem, 'kind' | 'groupId' | 'counted' | 'byDay'> {
  days: Set<string>;
  /** The day until which earlier versions counted all that there was. */
  countedUntil: string;
}

/** With all that it takes to add to them. */
export async function readEntries(db: Database, ctx: Caller, which: SQL | undefined) {
  const { id, lineItems, commissionType, commissionValue, settledByUserId } = entries;
  const [payments, rows] = await Promise.all([
    readPayments(db, ctx, which),
    db
      .select({ id, lineItems, commissionType, commissionValue, settledByUserId })
      .from(entries)
      .where(and(ofTenant(ctx, entries), which)),
  ]);
  const rowOf = new Map(rows.map(row => [row.id, row]));
  return payments.flatMap(payment => {
    const row = rowOf.get(payment.id);
    return row ? [{ ...payment, ...row }] : [];
  });
}

/** A paid entry without what was added to it since: nobody was paid for that yet, and it is counted anew. */
export function paidPartOf({ lineItems, ...entry }: Entry): Entry {
  const isAdded = ({ addedTo }: CommissionLineItem) => addedTo?.paidAt === entry.paidAt?.toJSON();
  const { computedAmount } = lineItems?.find(isAdded)?.addedTo ?? entry;
  return { ...entry, computedAmount, lineItems: lineItems?.filter(line => !isAdded(line)) ?? null };
}

/** A teacher's entries are deleted with him. The trail keeps what they closed, or who follows him is paid for it too. */
export async function keepClosed(transaction: Database, ctx: SessionContext, teacherId: string) {
  const isHis = and(eq(entries.teacherId, teacherId), isNotNull(entries.paidAt));
  const paid = await readEntries(transaction, ctx, isHis);
  const tenantId = requireTenant(ctx);
  await writeAudit(
    transaction,
    ctx,
    paid.map(entry => {
      const { computedAmount, settledAt, lineItems } = paidPartOf(entry);
      const detail = JSON.stringify({ settledAt, lineItems });
      return [
        { ...entry, tenantId },
        { action: 'deleted', entryId: null, beforeValue: computedAmount, detail },
      ] as const;
    }),
  );
}

export async function readKept(db: Database, ctx: Caller, period: Period) {
  const { periodStart, periodEnd, action, detail } = audit;
  // Other programs write the trail too, and no row ever leaves it: one with another text would stop every settlement.
  const isKept = and(eq(action, 'deleted'), like(detail, '{"settledAt":%'), overlapping(period, audit));
  const kept = await db
    .select({ periodStart, periodEnd, detail })
    .from(audit)
    .where(and(ofTenant(ctx, audit), isKept));
  return kept.flatMap(({ detail, ...entry }) => closedItemsOf({ ...entry, ...JSON.parse(detail ?? '') }));
}

type Counted = Pick<Entry, 'periodStart' | 'periodEnd' | 'settledAt' | 'lineItems'>;

/** Entries that name no groups, as the first did, are for all that the teacher has. */
export function closedItemsOf(
  { periodStart, periodEnd, settledAt, lineItems }: Counted,
  taught: { id: string }[] = [],
): ClosedItem[] {
  const countedUntil = toDay(Number(new Date(settledAt)));
  if (!lineItems) {
    const all = { kind: 'fixed_per_lesson' as const, days: new Set(daysFrom(periodStart, periodEnd)) };
    return taught.map(({ id }) => ({ ...all, groupId: id, countedUntil }));
  }
  const months = monthsInPeriod(periodStart, periodEnd);
  return lineItems.map(({ kind, groupId, counted, byDay, days, ...item }) => {
    const month = 'month' in item && months.find(({ label }) => label === item.month);
    const { start, end } = month || {
      start: periodStart,
      end: periodEnd < countedUntil ? periodEnd : countedUntil,
    };
    return { kind, groupId, counted, byDay, days: new Set(days ?? daysFrom(start, end)), countedUntil };
  });
}

/** `since` is the day on which the student came. Who comes after the payment is earned by whoever teaches him. */
export function openDays(days: string[], items: ClosedItem[], student: string, since: string) {
  const closed = items.filter(
    ({ kind, counted, countedUntil }) =>
      kind !== 'percent' || (counted ? counted.includes(student) : since <= countedUntil),
  );
  const isClosed = (day: string) =>
    closed.some(item => item.byDay?.[student]?.includes(day) ?? item.days.has(day));
  return closed.length ? days.filter(day => !isClosed(day)) : days;
}

export const isLessonClosed = ({ id, day }: Lesson, items: ClosedItem[]) =>
  items.some(({ kind, counted, days }) =>
    kind === 'fixed_per_lesson' && counted ? counted.includes(id) : days.has(day),
  );
