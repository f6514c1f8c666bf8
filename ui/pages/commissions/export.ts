import type { Translate } from '../../shell/contexts/language.tsx';
import { sheetOf } from '../../shell/display/csv-text.ts';
import type { Ledger } from './useLedger.ts';

export function sheetOfLedger({ entries, payments }: Ledger, t: Translate) {
  const handedOver = new Map(payments.map(payment => [payment.id, payment.handedOver]));
  const inPounds = (title: string) => `${title} (${t('billing.currency_egp')})`;
  return sheetOf(entries, [
    [t('commissions.csv.teacher'), entry => entry.teacherName],
    [t('commissions.csv.type'), entry => entry.commissionType],
    [t('commissions.csv.value'), entry => entry.commissionValue],
    [inPounds(t('commissions.csv.computed')), entry => entry.computedAmount],
    [inPounds(t('commissions.csv.adjustment')), entry => entry.adjustment],
    [inPounds(t('commissions.csv.net')), entry => entry.netAmount],
    [t('commissions.csv.paid'), entry => t(entry.paidAt ? 'common.yes' : 'common.no')],
    [t('commissions.csv.paid_at'), entry => entry.paidAt],
    [t('commissions.csv.method'), entry => entry.paidMethod],
    [t('commissions.csv.notes'), entry => entry.notes],
    [inPounds(t('commissions.csv.handed_over')), entry => handedOver.get(entry.id)],
  ]);
}
