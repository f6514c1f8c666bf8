import { sumOf } from '../../../common/sum.ts';
import type { CommissionLineItem } from '../../../db/schema/index.ts';
import type { CommissionEntry } from '../../../host/handlers/commissions.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Banner } from '../../shell/kit/index.ts';
import { useReportMoney } from './money.ts';

type Terms = Map<string, { startDate: string; endDate: string } | null>;

/**
 * A student counts from the month in which he is enrolled, and a group to the end of the month in which it is archived.
 * So at the turn of a term, groups earn in months that nobody taught.
 */
export function OutsideTheTerm({ entries }: { entries: CommissionEntry[] }) {
  const t = useVerticalT();
  const money = useReportMoney();
  const { data: groups = [] } = useOperation(() => api.groups.listAll(), [], { silent: true });
  const terms: Terms = new Map(groups.map(({ id, semester }) => [id, semester]));
  const earners = entries
    .map(entry => ({ entry, items: (entry.lineItems ?? []).filter(item => isOutside(item, terms)) }))
    .filter(({ items }) => items.length > 0);
  if (earners.length === 0) return null;
  return (
    <Banner tone="warning">
      <p>{t('reports.commissions.outside_term')}</p>
      <ul className="my-1 list-inside list-disc">
        {earners.map(({ entry, items }) => (
          <li key={entry.id}>
            {t('reports.commissions.outside_term_of', {
              name: isolated(entry.teacherName),
              amount: money(sumOf(items, 'contribution')),
              groups: [...new Set(items.map(item => isolated(item.groupName)))].join(
                t('common.list_separator'),
              ),
            })}
          </li>
        ))}
      </ul>
      <p>{t('reports.commissions.outside_term_mend')}</p>
    </Banner>
  );
}

function isOutside(item: CommissionLineItem, terms: Terms) {
  const term = terms.get(item.groupId);
  if (!term || item.kind !== 'percent') return false;
  return item.month < term.startDate.slice(0, 7) || term.endDate.slice(0, 7) < item.month;
}
