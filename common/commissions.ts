import { toDay } from './day.ts';
import { round2 } from './money.ts';
import { sumOf } from './sum.ts';

/** A settlement holds what was earned until its day. One from before the period's end lacks the rest. */
export const isSettledWhole = (periodEnd: string, settledAt: Date) => periodEnd < toDay(settledAt.getTime());

interface Payment {
  teacherId: string;
  /** Null while nothing is paid. */
  handedOver: number | null;
  due: number;
}

/** What one teacher got too much pays no other. */
export function sumUp(payments: Payment[]) {
  const paid = payments.map(({ handedOver }) => handedOver).filter(amount => amount !== null);
  const open = payments
    .map(({ teacherId, due, handedOver }) => ({ teacherId, handedOver, rest: due - (handedOver ?? 0) }))
    .filter(({ handedOver, rest }) => handedOver === null || rest > 0);
  const owed = open.filter(({ rest }) => rest > 0);
  return {
    paidTotal: round2(paid.reduce((sum, amount) => sum + amount, 0)),
    unpaidTotal: round2(sumOf(open, 'rest')),
    paidCount: paid.length,
    unpaidCount: open.length,
    totalEntries: payments.length,
    teachersWithUnpaid: new Set(owed.map(({ teacherId }) => teacherId)).size,
  };
}
