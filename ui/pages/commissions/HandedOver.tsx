import type { ReactNode } from 'react';
import { openOf } from '../../../common/commissions.ts';
import type { CommissionPayment } from '../../../host/handlers/commissions.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useReportMoney } from './money.ts';

interface HandedOverProps {
  payment: CommissionPayment;
  adjustment: number;
  /** The button that pays the rest. */
  children: ReactNode;
}

/** Shown if a paid entry's amount has changed since the payment. */
export function HandedOver({ payment, adjustment, children }: HandedOverProps) {
  const t = useVerticalT();
  const money = useReportMoney();
  const open = openOf(payment);
  if (payment.handedOver === null || !open) return null;
  return (
    <p className="flex basis-full flex-wrap items-center gap-x-3 text-sm text-warning-ink">
      {t('reports.commissions.handed_over', { amount: money(payment.handedOver) })} ·{' '}
      {open > 0
        ? t('reports.commissions.still_open', { amount: money(open) })
        : t('reports.commissions.beyond_earned', { amount: money(-open) })}
      {open > 0 && children}
      {adjustment !== 0 && <span className="muted">{t('reports.commissions.adjustment_of_all')}</span>}
    </p>
  );
}
