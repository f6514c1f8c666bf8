import { toDay } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
import { sumOf } from '../../../common/sum.ts';
import type { CommissionLineItem, CommissionWarning } from '../../../db/schema/index.ts';
import { daysFrom, daysInCalendarMonth, type MonthSlice, monthsInPeriod, type Period } from './months.ts';
import type { Stay, TaughtGroup } from './taught.ts';

interface Commission {
  computedAmount: number;
  lineItems: CommissionLineItem[];
  warnings: CommissionWarning[];
}

interface Teaching extends Period {
  teacher: { commissionType: string | null; commission: string | number | null };
  groups: TaughtGroup[];
  /** If given, only later lessons count, and students who first joined their group later. */
  since?: Date;
}

export function computeTeacherCommission({ teacher, groups, since, ...period }: Teaching): Commission {
  const type = teacher.commissionType || 'none';
  const value = Number(teacher.commission);
  const nothing = { computedAmount: 0, lineItems: [], warnings: [] };
  if (type === 'none' || !Number.isFinite(value) || value <= 0) return nothing;
  const countNew = (instants: number[]) => instants.filter(at => !since || at > since.getTime()).length;
  if (type === 'percent') return computePercent(groups, value, period, countNew);
  if (type === 'fixed_per_lesson') return computeFixedPerLesson(groups, value, countNew);
  return { ...nothing, warnings: [{ message: 'unknown_type', type }] };
}

type CountNew = (instants: number[]) => number;

function computePercent(
  groups: TaughtGroup[],
  percent: number,
  { periodStart, periodEnd }: Period,
  countNew: CountNew,
): Commission {
  const lineItems: CommissionLineItem[] = [];
  const warnings: CommissionWarning[] = [];
  let total = 0;

  for (const slice of monthsInPeriod(periodStart, periodEnd)) {
    // Not the slice's length, so that a month that is settled in parts pays the same.
    const monthLength = daysInCalendarMonth(slice.label);
    for (const group of groups.filter(group => earnsIn(slice, group))) {
      const { id, name, monthlyFeeEgp, cohorts } = group;
      const place = { month: slice.label, groupId: id, groupName: name };
      if (monthlyFeeEgp === null) {
        warnings.push({ message: 'no_monthly_fee', ...place });
        continue;
      }
      const studentDays = cohorts.reduce(
        (sum, { stays, joinedAt }) => sum + countDays(slice, stays) * countNew(joinedAt),
        0,
      );
      const contribution = (monthlyFeeEgp * studentDays * percent) / (monthLength * 100);
      if (contribution <= 0) continue;
      total += contribution;
      lineItems.push({
        kind: 'percent',
        ...place,
        monthlyFeeEgp,
        percent,
        headcount: round2(studentDays / monthLength),
        contribution: round2(contribution),
      });
    }
  }
  return { computedAmount: round2(total), lineItems, warnings };
}

/** An active group may still have the date of an earlier archiving. */
const earnsIn = (slice: MonthSlice, { status, archivedAt, archivedForVerticalSwitchAt }: TaughtGroup) =>
  !archivedForVerticalSwitchAt &&
  (status === 'active' || !archivedAt || slice.start <= toDay(archivedAt.getTime()));

/**
 * The days for which a student pays. Even if he leaves or comes back, he pays for the whole month, unless he was
 * transferred to another group: then he pays by the day.
 */
function countDays({ start, end }: MonthSlice, stays: Stay[]) {
  const present = stays.filter(
    ({ startDate, endDate }) => startDate <= end && (!endDate || endDate >= start),
  );
  const days = present.length ? daysFrom(start, end) : [];
  if (!present.every(({ transferred }) => transferred)) return days.length;
  return days.filter(day =>
    present.some(({ startDate, endDate }) => startDate <= day && (!endDate || endDate >= day)),
  ).length;
}

function computeFixedPerLesson(groups: TaughtGroup[], ratePerLesson: number, countNew: CountNew): Commission {
  const lineItems = groups
    .map(({ id, name, lessons }) => ({
      kind: 'fixed_per_lesson' as const,
      groupId: id,
      groupName: name,
      sessionCount: countNew(lessons),
      ratePerLesson,
    }))
    .filter(({ sessionCount }) => sessionCount > 0)
    .map(item => ({ ...item, contribution: item.sessionCount * ratePerLesson }));
  return { computedAmount: round2(sumOf(lineItems, 'contribution')), lineItems, warnings: [] };
}
