import { sumUp } from '../../../common/commissions.ts';
import { addDays } from '../../../common/day.ts';
import type { CommissionPayment } from '../../../host/handlers/commissions.ts';
import type { Period } from '../../../host/lib/commissions/months.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import type { DateRange } from '../../shell/display/date-ranges.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatDay } from '../../shell/display/instants.ts';
import { Banner, Button } from '../../shell/kit/index.ts';
import { useReportMoney } from './money.ts';

interface OtherPeriodsProps {
  text: 'other_periods' | 'unpaid_beside';
  payments: CommissionPayment[];
  /** Given if it isn't settled itself. */
  unsettled?: Period;
  onChoose: (period: DateRange) => void;
}

export const nameOf = ({ start, end }: DateRange) =>
  start === end ? formatDay(start) : `${formatDay(start)} – ${formatDay(end)}`;

/** The days of the period that are in none of the payments', such as the 31st after "16 to 30". */
function findGaps({ periodStart, periodEnd }: Period, payments: CommissionPayment[]) {
  const gaps: DateRange[] = [];
  let start = periodStart;
  for (const settled of payments) {
    if (start < settled.periodStart) gaps.push({ start, end: addDays(settled.periodStart, -1) });
    if (start <= settled.periodEnd) start = addDays(settled.periodEnd, 1);
  }
  if (start <= periodEnd) gaps.push({ start, end: periodEnd });
  return gaps;
}

/**
 * Lists settled periods that overlap this one, or a centre that pays every two weeks might pay the month again. Or those
 * beside it in which somebody is still unpaid: after half a month was settled for one teacher, the others' is forgotten.
 */
export function OtherPeriods({ text, payments, unsettled, onChoose }: OtherPeriodsProps) {
  const { t } = useLanguage();
  const money = useReportMoney();
  const periods = [...Map.groupBy(payments, ({ periodStart, periodEnd }) => `${periodStart} ${periodEnd}`)]
    .map(([key, settled]) => ({ key, ...sumUp(settled) }))
    .filter(({ teachersWithUnpaid }) => text === 'other_periods' || teachersWithUnpaid > 0);
  if (periods.length === 0) return null;
  const gaps = unsettled ? findGaps(unsettled, payments) : [];
  return (
    <Banner tone={text === 'other_periods' ? 'warning' : 'info'}>
      <p>{t(`reports.commissions.${text}`)}</p>
      <ul>
        {periods.map(({ key, paidTotal, unpaidTotal }) => {
          const [start = '', end = ''] = key.split(' ');
          return (
            <li key={key} className="flex flex-wrap items-center gap-x-3">
              {t('reports.commissions.other_period', {
                period: isolated(nameOf({ start, end })),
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
      {gaps.length > 0 && (
        <p>
          {t('reports.commissions.left_out', {
            days: gaps.map(gap => isolated(nameOf(gap))).join(t('common.list_separator')),
          })}
        </p>
      )}
    </Banner>
  );
}
