import type { ReactNode } from 'react';
import { sumOf } from '../../../common/sum.ts';
import type { CommissionPayment } from '../../../host/handlers/commissions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useReportMoney } from './money.ts';

interface HandedOverProps {
  payments: CommissionPayment[];
  /** Which of several totals it explains. */
  figure?: string;
  children?: ReactNode;
}

/**
 * An entry that is settled or adjusted after its payment counts as paid with its new amount. What was handed over is
 * told where it differs: of one entry, or of several together.
 */
export function HandedOver({ payments, figure, children }: HandedOverProps) {
  const { t } = useLanguage();
  const money = useReportMoney();
  const { handedOver, open, beyond } = sumUp(payments.filter(payment => payment.handedOver !== null));
  // Amounts are shown in whole pounds.
  const [isOpen, isBeyond] = [Math.round(open) > 0, Math.round(beyond) > 0];
  if (!isOpen && !isBeyond) return null;
  const parts = [
    t('reports.commissions.handed_over', { amount: money(handedOver) }),
    isOpen && t('reports.commissions.still_open', { amount: money(open) }),
    isBeyond && t('reports.commissions.beyond_earned', { amount: money(beyond) }),
  ];
  return (
    <div className="basis-full text-sm">
      <p className="text-warning-ink">
        {figure && `${figure}: `}
        {parts.filter(Boolean).join(' · ')}
      </p>
      {children}
    </div>
  );
}

/** What one teacher got too much pays no other. */
export function sumUp(payments: CommissionPayment[]) {
  const each = payments.map(({ netAmount, handedOver }) => {
    const difference = netAmount - (handedOver ?? 0);
    return {
      handedOver: handedOver ?? 0,
      open: Math.max(0, difference),
      beyond: Math.max(0, -difference),
    };
  });
  return {
    handedOver: sumOf(each, 'handedOver'),
    open: sumOf(each, 'open'),
    beyond: sumOf(each, 'beyond'),
  };
}
