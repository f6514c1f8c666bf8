import type { ReactNode } from 'react';
import { sumOf } from '../../../common/sum.ts';
import type { CommissionPayment } from '../../../host/handlers/commissions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useReportMoney } from './money.ts';

/**
 * An entry that is settled or adjusted after its payment counts as paid with its new amount. What was handed over is
 * told where it differs: of one entry, or of several together.
 */
export function HandedOver({ payments, children }: { payments: CommissionPayment[]; children?: ReactNode }) {
  const { t } = useLanguage();
  const money = useReportMoney();
  const paid = payments.flatMap(({ handedOver, netAmount }) =>
    handedOver === null
      ? []
      : [
          {
            handedOver,
            open: Math.max(0, Math.round(netAmount - handedOver)),
            beyond: Math.max(0, Math.round(handedOver - netAmount)),
          },
        ],
  );
  const [open, beyond] = [sumOf(paid, 'open'), sumOf(paid, 'beyond')];
  if (!open && !beyond) return null;
  const parts = [
    t('reports.commissions.handed_over', { amount: money(sumOf(paid, 'handedOver')) }),
    open > 0 && t('reports.commissions.still_open', { amount: money(open) }),
    beyond > 0 && t('reports.commissions.beyond_earned', { amount: money(beyond) }),
  ];
  return (
    <div className="basis-full text-sm">
      <p className="text-warning-ink">{parts.filter(Boolean).join(' · ')}</p>
      {children}
    </div>
  );
}
