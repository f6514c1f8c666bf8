import type { Teacher } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { isolated } from '../../shell/display/format.ts';

export interface Terms {
  type: Teacher['commissionType'];
  value: number;
}

/** Returns texts such as "% of group revenue (25%)". */
export function useTermsText() {
  const t = useVerticalT();
  return ({ type, value }: Terms) => {
    if (type === 'none') return t('teachers.form.commission_type_none');
    // Marked as left-to-right: an Arabic page would show "%25".
    if (type === 'percent') return `${t('teachers.form.commission_type_percent')} \u2066(${value}%)\u2069`;
    if (type !== 'fixed_per_lesson') return type;
    return `${t('teachers.form.commission_type_fixed')} ${isolated(`(${value} ${t('billing.currency_egp')})`)}`;
  };
}
