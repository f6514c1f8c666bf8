import { useLanguage } from '../../shell/contexts/language.tsx';
import { formatMoney } from '../../shell/display/format.ts';

/** Whole pounds on the screen; the piastres stay in the ledger and in its file. */
export function useReportMoney() {
  const { t, language } = useLanguage();
  return (value: number) => formatMoney(value, language, t('billing.currency_egp'));
}
