import { CircleCheck, Hourglass, TriangleAlert, Wallet } from 'lucide-react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { FigureCard, FigureGrid } from '../../shell/kit/index.ts';
import { useReportMoney } from './money.ts';
import type { Ledger } from './useLedger.ts';

export function CommissionFigures({ summary, entries }: Ledger) {
  const t = useVerticalT();
  const money = useReportMoney();
  return (
    <FigureGrid>
      <FigureCard
        icon={Hourglass}
        tone="warning"
        label={t('reports.commissions.unpaid_total')}
        value={money(summary.unpaidTotal)}
        hint={t('reports.commissions.n_teachers', { n: summary.unpaidCount })}
      />
      <FigureCard
        icon={CircleCheck}
        tone="success"
        label={t('reports.commissions.paid_total')}
        value={money(summary.paidTotal)}
        hint={t('reports.commissions.n_teachers', { n: summary.paidCount })}
      />
      <FigureCard
        icon={Wallet}
        tone="info"
        label={t('reports.commissions.grand_total')}
        value={money(summary.paidTotal + summary.unpaidTotal)}
        hint={t('reports.commissions.n_entries', { n: summary.totalEntries })}
      />
      <FigureCard
        icon={TriangleAlert}
        tone="rose"
        label={t('reports.commissions.warnings_count')}
        value={entries.flatMap(entry => entry.warnings ?? []).length}
        hint={t('reports.commissions.warnings_sub')}
      />
    </FigureGrid>
  );
}
