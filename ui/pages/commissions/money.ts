import { useLanguage } from '../../shell/contexts/language.tsx';
import { formatMoney } from '../../shell/display/format.ts';

/** Screens show whole pounds. The exported file has the piastres. */
export function useReportMoney() {
  const { t, language } = useLanguage();
  return (value: number) => formatMoney(value, language, t('billing.currency_egp'));
}
