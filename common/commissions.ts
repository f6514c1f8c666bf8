import { round2 } from './money.ts';
import { sumOf } from './sum.ts';

interface Payment {
  teacherId: string;
  netAmount: number;
  /** Null while nothing is paid. */
  handedOver: number | null;
}

/** Less than nothing where he got too much. Screens tell whole pounds, and what they don't tell is no rest. */
export function openOf({ netAmount, handedOver }: Pick<Payment, 'netAmount' | 'handedOver'>) {
  if (handedOver === null) return netAmount;
  const rest = round2(netAmount - handedOver);
  return Math.round(rest) ? rest : 0;
}

/** What one teacher got too much pays no other. */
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
