import type { Translate } from '../../shell/contexts/language.tsx';
import { downloadCsv } from '../../shell/display/csv.ts';
import type { Ledger } from './useLedger.ts';

export function exportLedger({ period, entries }: Ledger, t: Translate) {
  const inPounds = (title: string) => `${title} (${t('billing.currency_egp')})`;
  downloadCsv(`commissions_${period.periodStart}_to_${period.periodEnd}.csv`, [
    [
      t('commissions.csv.teacher'),
      t('commissions.csv.type'),
      t('commissions.csv.value'),
      inPounds(t('commissions.csv.computed')),
      inPounds(t('commissions.csv.adjustment')),
      inPounds(t('commissions.csv.net')),
      t('commissions.csv.paid'),
      t('commissions.csv.paid_at'),
      t('commissions.csv.method'),
      t('commissions.csv.notes'),
    ],
    ...entries.map(entry => [
      entry.teacherName,
      entry.commissionType,
      entry.commissionValue,
      entry.computedAmount,
      entry.adjustment,
      entry.netAmount,
      t(entry.paidAt ? 'common.yes' : 'common.no'),
      entry.paidAt,
      entry.paidMethod,
      entry.notes,
    ]),
  ]);
}
