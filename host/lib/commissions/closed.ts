import { and, type SQL } from 'drizzle-orm';
import { toDay } from '../../../common/day.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { CommissionLineItem } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import { daysFrom, monthsInPeriod } from './months.ts';
import { readPayments } from './payments.ts';
import type { Lesson } from './taught.ts';

const { teacherCommissionEntries: entries } = schema;

/* A payment closes what it was for: no teacher earns it again, in whatever period. */

export type Entry = Awaited<ReturnType<typeof readEntries>>[number];

/** One line of an entry. */
export interface ClosedItem extends Pick<CommissionLineItem, 'kind' | 'groupId' | 'counted'> {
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

/** Entries that name no groups, as the first did, are for all that the teacher has. */
export function closedItemsOf(
  { periodStart, periodEnd, settledAt, lineItems }: Entry,
  taught: { id: string }[] = [],
): ClosedItem[] {
  const countedUntil = toDay(settledAt.getTime());
  if (!lineItems) {
    const all = { kind: 'fixed_per_lesson' as const, days: new Set(daysFrom(periodStart, periodEnd)) };
    return taught.map(({ id }) => ({ ...all, groupId: id, countedUntil }));
  }
  const months = monthsInPeriod(periodStart, periodEnd);
  return lineItems.map(({ kind, groupId, counted, days, ...item }) => {
    const month = 'month' in item && months.find(({ label }) => label === item.month);
    const { start, end } = month || {
      start: periodStart,
      end: periodEnd < countedUntil ? periodEnd : countedUntil,
    };
    return { kind, groupId, counted, days: new Set(days ?? daysFrom(start, end)), countedUntil };
  });
}

/** `since` is the day on which the student came. Who comes after the payment is earned by whoever teaches him. */
export function openDays(days: string[], items: ClosedItem[], student: string, since: string) {
  const closed = items.filter(
    ({ kind, counted, countedUntil }) =>
      kind !== 'percent' || (counted ? counted.includes(student) : since <= countedUntil),
  );
  return closed.length ? days.filter(day => !closed.some(item => item.days.has(day))) : days;
}

export const isLessonClosed = ({ id, day }: Lesson, items: ClosedItem[]) =>
  items.some(({ kind, counted, days }) =>
    kind === 'fixed_per_lesson' && counted ? counted.includes(id) : days.has(day),
  );
