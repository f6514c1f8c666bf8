import { and, type SQL } from 'drizzle-orm';
import { toDay } from '../../../common/day.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { CommissionLineItem } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import { monthsInPeriod } from './months.ts';
import { readPayments } from './payments.ts';
import type { Lesson } from './taught.ts';

const { teacherCommissionEntries: entries } = schema;

/* A payment closes what it was for: no teacher earns it again, in whatever period. */

export type Entry = Awaited<ReturnType<typeof readEntries>>[number];

/** One line of an entry: its group, from one day to another. */
export interface ClosedItem extends Pick<CommissionLineItem, 'kind' | 'groupId' | 'counted'> {
  start: string;
  end: string;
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
    return row ? [{ ...payment, ...row, lineItems: row.lineItems ?? [] }] : [];
  });
}

export function closedItemsOf({ periodStart, periodEnd, settledAt, lineItems }: Entry): ClosedItem[] {
  const countedUntil = toDay(settledAt.getTime());
  const months = monthsInPeriod(periodStart, periodEnd);
  return lineItems.map(({ groupId, counted, ...item }) => {
    const month = item.kind === 'percent' && months.find(({ label }) => label === item.month);
    const { start, end } = month || {
      start: periodStart,
      end: periodEnd < countedUntil ? periodEnd : countedUntil,
    };
    return { kind: item.kind, groupId, counted, start, end, countedUntil };
  });
}

const isWithin = (day: string, { start, end }: ClosedItem) => start <= day && day <= end;

/** `since` is the day on which the student came. Who comes after the payment is earned by whoever teaches him. */
export const openDays = (days: string[], items: ClosedItem[], student: string, since: string) => {
  const closed = items.filter(
    ({ kind, counted, countedUntil }) =>
      kind !== 'percent' || (counted ? counted.includes(student) : since <= countedUntil),
  );
  return closed.length ? days.filter(day => !closed.some(item => isWithin(day, item))) : days;
};

export const isLessonClosed = ({ id, day }: Lesson, items: ClosedItem[]) =>
  items.some(item =>
    item.kind === 'fixed_per_lesson' && item.counted ? item.counted.includes(id) : isWithin(day, item),
  );
