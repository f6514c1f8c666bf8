import { round2 } from './money.ts';
import { sumOf } from './sum.ts';

interface Payment {
  teacherId: string;
  netAmount: number;
  /** What the teacher was given; null while the entry is unpaid. */
  handedOver: number | null;
}

/** What is still owed, negative if too much was paid. Less than half a pound counts as nothing: screens show pounds. */
export function openOf({ netAmount, handedOver }: Pick<Payment, 'netAmount' | 'handedOver'>) {
  if (handedOver === null) return netAmount;
  const rest = round2(netAmount - handedOver);
  return Math.round(rest) ? rest : 0;
}

/** What one teacher got too much isn't subtracted from what others are owed. */
export function sumUp(payments: Payment[]) {
  const paid = payments.map(({ handedOver }) => handedOver).filter(amount => amount !== null);
  const open = payments
    .map(payment => ({ ...payment, rest: openOf(payment) }))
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
