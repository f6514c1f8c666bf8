import { sumOf } from '../../../common/sum.ts';
import type { CommissionLineItem } from '../../../db/schema/index.ts';
import type { CommissionEntry } from '../../../host/handlers/commissions.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Banner } from '../../shell/kit/index.ts';
import { useReportMoney } from './money.ts';

type MonthItem = Extract<CommissionLineItem, { kind: 'percent' }>;
/** By the id of the group. */
type Terms = Map<string, { startDate: string; endDate: string } | null>;
type Sought = (item: MonthItem, all: MonthItem[], terms: Terms) => boolean;

/**
 * A student counts from the month in which he is enrolled, and a group to the end of the month in which it is archived.
 * So at the turn of a term, groups earn in months that nobody taught, and the old and the new ones in the same month.
 */
export function OutsideTheTerm({ entries }: { entries: CommissionEntry[] }) {
  const { data: groups = [] } = useOperation(() => api.groups.listAll(), [], { silent: true });
  const terms: Terms = new Map(groups.map(({ id, semester }) => [id, semester]));
  return (
    <>
      <EarnedAtTheTurn of="outside_term" sought={isOutside} entries={entries} terms={terms} />
      <EarnedAtTheTurn of="two_terms" sought={isShared} entries={entries} terms={terms} />
    </>
  );
}

interface EarnedAtTheTurnProps {
  of: 'outside_term' | 'two_terms';
  sought: Sought;
  entries: CommissionEntry[];
  terms: Terms;
}

function EarnedAtTheTurn({ of, sought, entries, terms }: EarnedAtTheTurnProps) {
  const t = useVerticalT();
  const money = useReportMoney();
  const earners = entries
    .map(entry => {
      const all = (entry.lineItems ?? []).filter(item => item.kind === 'percent');
      return { entry, items: all.filter(item => sought(item, all, terms)) };
    })
    .filter(({ items }) => items.length > 0);
  if (earners.length === 0) return null;
  return (
    <Banner tone="warning">
      <p>{t(`reports.commissions.${of}`)}</p>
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
      <p>{t(`reports.commissions.${of}_mend`)}</p>
    </Banner>
  );
}

const isOutside: Sought = ({ groupId, month }, _, terms) => {
  const term = terms.get(groupId);
  return !!term && (month < term.startDate.slice(0, 7) || term.endDate.slice(0, 7) < month);
};

/** Of a group whose term ends in the month, beside one whose term begins after that; or the other way round. */
const isShared: Sought = ({ groupId, month }, all, terms) => {
  const term = terms.get(groupId);
  const others = all.filter(item => item.month === month).map(item => terms.get(item.groupId));
  const follows = (earlier: typeof term, later: typeof term) =>
    !!earlier &&
    !!later &&
    earlier.endDate < later.startDate &&
    earlier.endDate.startsWith(month) &&
    later.startDate.startsWith(month);
  return others.some(other => follows(term, other) || follows(other, term));
};
