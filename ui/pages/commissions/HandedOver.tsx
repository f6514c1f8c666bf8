import type { ReactNode } from 'react';
import type { CommissionPayment } from '../../../host/handlers/commissions.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useReportMoney } from './money.ts';

interface HandedOverProps {
  payment: CommissionPayment;
  /** Pays what is still open. */
  children: ReactNode;
}

/** An entry is settled and adjusted after its payment too: what was handed over is told where that differs. */
export function HandedOver({ payment: { handedOver, due, netAmount }, children }: HandedOverProps) {
  const t = useVerticalT();
  const money = useReportMoney();
  if (handedOver === null) return null;
  const open = due - handedOver;
  // Amounts are shown in whole pounds.
  const isRecounted = Math.round(netAmount - due) !== 0;
  if (!open && !isRecounted) return null;
  const paid = money(handedOver);
  return (
    <div className="basis-full text-sm">
      {open !== 0 && (
        <p className="flex flex-wrap items-center gap-x-3 text-warning-ink">
          {t('reports.commissions.handed_over', { amount: paid })} ·{' '}
          {open > 0
            ? t('reports.commissions.still_open', { amount: money(open) })
            : t('reports.commissions.beyond_earned', { amount: money(-open) })}
          {open > 0 && children}
        </p>
      )}
      {isRecounted && (
        <p className="muted">{t('reports.commissions.recounted', { paid, amount: money(netAmount) })}</p>
      )}
    </div>
  );
}
