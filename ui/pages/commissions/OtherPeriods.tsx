import { sumUp } from '../../../common/commissions.ts';
import type { CommissionPayment } from '../../../host/handlers/commissions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import type { DateRange } from '../../shell/display/date-ranges.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatDay } from '../../shell/display/instants.ts';
import { Banner, Button } from '../../shell/kit/index.ts';
import { useReportMoney } from './money.ts';

interface OtherPeriodsProps {
  text: 'other_periods' | 'unpaid_beside';
  payments: CommissionPayment[];
  onChoose: (period: DateRange) => void;
}

/**
 * Lists settled periods that overlap this one, or a centre that pays every two weeks might pay the month again. Or those
 * beside it in which somebody is still unpaid: after half a month was settled for one teacher, the others' is forgotten.
 */
export function OtherPeriods({ text, payments, onChoose }: OtherPeriodsProps) {
  const { t } = useLanguage();
  const money = useReportMoney();
  const periods = [...Map.groupBy(payments, ({ periodStart, periodEnd }) => `${periodStart} ${periodEnd}`)]
    .map(([key, settled]) => ({ key, ...sumUp(settled) }))
    .filter(({ teachersWithUnpaid }) => text === 'other_periods' || teachersWithUnpaid > 0);
  if (periods.length === 0) return null;
  return (
    <Banner tone={text === 'other_periods' ? 'warning' : 'info'}>
      <p>{t(`reports.commissions.${text}`)}</p>
      <ul>
        {periods.map(({ key, paidTotal, unpaidTotal }) => {
          const [start = '', end = ''] = key.split(' ');
          return (
            <li key={key} className="flex flex-wrap items-center gap-x-3">
              {t('reports.commissions.other_period', {
                period: isolated(`${formatDay(start)} – ${formatDay(end)}`),
                paid: money(paidTotal),
                unpaid: money(unpaidTotal),
              })}
              <Button size="sm" variant="ghost" onClick={() => onChoose({ start, end })}>
                {t('reports.commissions.show_period')}
              </Button>
            </li>
          );
        })}
      </ul>
    </Banner>
  );
}
