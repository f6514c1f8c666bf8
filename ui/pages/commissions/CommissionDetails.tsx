import type { CommissionWarning } from '../../../db/schema/index.ts';
import type { CommissionEntry } from '../../../host/handlers/commissions.ts';
import { type Translate, useLanguage } from '../../shell/contexts/language.tsx';
import { isolated } from '../../shell/display/format.ts';
import { formatDate } from '../../shell/display/instants.ts';
import { Banner, Table } from '../../shell/kit/index.ts';
import { CommissionHistory } from './CommissionHistory.tsx';
import { useReportMoney } from './money.ts';

const COLUMNS = {
  group: 'name',
  when: 'date',
  qty: 'money',
  rate: 'number',
  contribution: 'money',
} as const;

export function CommissionDetails({ entry }: { entry: CommissionEntry }) {
  const { language, t } = useLanguage();
  const money = useReportMoney();
  const { warnings, lineItems, paidAt } = entry;
  return (
    <div className="flex flex-col gap-3 border-line border-t p-4">
      {!!warnings?.length && (
        <Banner tone="warning">
          {warnings.map(warning => (
            <p key={JSON.stringify(warning)}>{describeWarning(warning, t)}</p>
          ))}
        </Banner>
      )}
      {lineItems?.length ? (
        <Table
          bare
          columns={COLUMNS}
          headOf={column => (
            <span className="whitespace-normal">{t(`reports.commissions.li_${column}`)}</span>
          )}
          rows={lineItems.map((item, place) => ({ ...item, id: String(place) }))}
          cellsOf={item => {
            const isPercent = item.kind === 'percent';
            return {
              group: item.groupName || '—',
              when: isPercent ? (
                item.month
              ) : (
                <span className="whitespace-normal">{t('reports.commissions.li_sessions_held')}</span>
              ),
              qty: isPercent ? `${item.headcount} × ${item.monthlyFeeEgp}` : item.sessionCount,
              rate: isPercent ? `${item.percent}%` : item.ratePerLesson,
              contribution: money(item.contribution),
            };
          }}
        />
      ) : (
        <p className="muted">{t('reports.commissions.no_line_items')}</p>
      )}
      {paidAt && (
        <p className="text-sm text-success-ink">
          {t('reports.commissions.paid_on', { date: formatDate(paidAt, language) })}
        </p>
      )}
      <CommissionHistory entry={entry} />
    </div>
  );
}

function describeWarning(warning: CommissionWarning, t: Translate) {
  const { message, groupName = '', month = '' }: Record<string, string> = warning;
  if (message === 'paid_otherwise')
    return t('reports.commissions.warn_paid_otherwise', { group: isolated(groupName) });
  if (message !== 'no_monthly_fee') return `${message} (${groupName})`;
  return t('reports.commissions.warn_no_fee', { group: groupName || '—', month });
}
