import { today } from '../../../common/day.ts';
import { sumOf } from '../../../common/sum.ts';
import type { CommissionLineItem } from '../../../db/schema/index.ts';
import type { CommissionEntry } from '../../../host/handlers/commissions.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { isolated } from '../../shell/display/format.ts';
import { Banner } from '../../shell/kit/index.ts';
import { useReportMoney } from './money.ts';
import type { ShownLedger } from './useLedger.ts';

type MonthItem = Extract<CommissionLineItem, { kind: 'percent' }>;
/** Keyed by group id. */
type Semesters = Map<string, { startDate: string; endDate: string } | null>;
/** `called` has the months and groups with a roll call. */
type Facts = { semesters: Semesters; called: Set<string> };
type Condition = (item: MonthItem, all: MonthItem[], facts: Facts) => boolean;

/**
 * Groups earn for whole months, from a student's enrolment until the group is archived. So when the semester changes,
 * they can earn for months without lessons, and the old and the new groups for the same month. So can a single revision
 * night whose seats were taken the month before.
 */
export function SemesterWarnings({ entries, groups, calls }: ShownLedger) {
  const facts = {
    semesters: new Map(groups.map(({ id, semester }) => [id, semester])),
    called: new Set(calls.map(({ groupId, month }) => inMonth(groupId, month))),
  };
  return (
    <>
      <SemesterWarning text="outside_term" applies={isOutsideSemester} entries={entries} facts={facts} />
      <SemesterWarning text="two_terms" applies={isInTwoSemesters} entries={entries} facts={facts} />
      <SemesterWarning text="never_called" applies={isNeverCalled} entries={entries} facts={facts} />
    </>
  );
}

const inMonth = (groupId: string, month: string) => `${month} ${groupId}`;

interface SemesterWarningProps {
  text: 'outside_term' | 'two_terms' | 'never_called';
  applies: Condition;
  entries: CommissionEntry[];
  facts: Facts;
}

function SemesterWarning({ text, applies, entries, facts }: SemesterWarningProps) {
  const t = useVerticalT();
  const money = useReportMoney();
  const earners = entries
    .map(entry => {
      const all = (entry.lineItems ?? []).filter(item => item.kind === 'percent');
      return { entry, items: all.filter(item => applies(item, all, facts)) };
    })
    .filter(({ items }) => items.length > 0);
  if (earners.length === 0) return null;
  return (
    <Banner tone="warning">
      <p>{t(`reports.commissions.${text}`)}</p>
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
      <p>{t(`reports.commissions.${text === 'two_terms' ? text : 'outside_term'}_mend`)}</p>
    </Banner>
  );
}

/** A group that was taught before its semester has been given a new one since. */
const isOutsideSemester: Condition = ({ groupId, month }, _, { semesters, called }) => {
  const semester = semesters.get(groupId);
  if (!semester) return false;
  const isBefore = month < semester.startDate.slice(0, 7) && !called.has(inMonth(groupId, month));
  return isBefore || semester.endDate.slice(0, 7) < month;
};

/** True if one semester ends and the next begins in the item's month, and groups of both earn in it. */
const isInTwoSemesters: Condition = ({ groupId, month }, all, { semesters }) => {
  const semester = semesters.get(groupId);
  const others = all.filter(item => item.month === month).map(item => semesters.get(item.groupId));
  const follows = (earlier: typeof semester, later: typeof semester) =>
    !!earlier &&
    !!later &&
    earlier.endDate < later.startDate &&
    earlier.endDate.startsWith(month) &&
    later.startDate.startsWith(month);
  return others.some(other => follows(semester, other) || follows(other, semester));
};

/** Only if the teacher's other groups were called: not every centre calls the roll. What was named above isn't repeated. */
const isNeverCalled: Condition = (item, all, facts) => {
  const { month } = item;
  const isCalled = ({ groupId }: MonthItem) => facts.called.has(inMonth(groupId, month));
  return (
    month < today().slice(0, 7) && // otherwise its lessons may be still to come
    !isCalled(item) &&
    all.some(other => other.month === month && isCalled(other)) &&
    !isOutsideSemester(item, all, facts) &&
    !isInTwoSemesters(item, all, facts)
  );
};
