import { addDays, daysBetween, toDay } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
import { sumOf } from '../../../common/sum.ts';
import type { CommissionLineItem, CommissionWarning } from '../../../db/schema/index.ts';
import { daysInCalendarMonth, type MonthSlice, monthsInPeriod, type Period } from './months.ts';
import type { Stay, TaughtGroup } from './taught.ts';

interface Commission {
  computedAmount: number;
  lineItems: CommissionLineItem[];
  warnings: CommissionWarning[];
}

interface Teaching extends Period {
  teacher: { commissionType: string | null; commission: string | number | null };
  groups: TaughtGroup[];
}

/** What a teacher has earned with these groups in the period. */
export function computeTeacherCommission({ teacher, groups, ...period }: Teaching): Commission {
  const type = teacher.commissionType || 'none';
  const value = Number(teacher.commission);
  const nothing = { computedAmount: 0, lineItems: [], warnings: [] };
  if (type === 'none' || !Number.isFinite(value) || value <= 0) return nothing;
  if (type === 'percent') return computePercent(groups, value, period);
  if (type === 'fixed_per_lesson') return computeFixedPerLesson(groups, value);
  return { ...nothing, warnings: [{ message: 'unknown_type', type }] };
}

function computePercent(groups: TaughtGroup[], percent: number, period: Period): Commission {
  const lineItems: CommissionLineItem[] = [];
  const warnings: CommissionWarning[] = [];
  let total = 0;

  for (const slice of monthsInPeriod(period.periodStart, period.periodEnd)) {
    // Always the whole month's length: settled in pieces, it then pays the same as settled at once.
    const monthLength = daysInCalendarMonth(slice.label);
    for (const { id, name, monthlyFeeEgp, cohorts } of groups.filter(group => earnsIn(slice, group))) {
      const place = { month: slice.label, groupId: id, groupName: name };
      if (monthlyFeeEgp === null) {
        warnings.push({ message: 'no_monthly_fee', ...place });
        continue;
      }
      const studentDays = cohorts.reduce(
        (sum, { stays, students }) => sum + students * paidDays(slice, stays),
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

/** A running group may carry the stamp of an earlier archiving. */
const earnsIn = (slice: MonthSlice, { status, archivedAt, archivedForVerticalSwitchAt }: TaughtGroup) =>
  !archivedForVerticalSwitchAt &&
  (status === 'active' || !archivedAt || slice.start <= toDay(archivedAt.getTime()));

/**
 * Of one student, who has one place in the group however often he left and came back. Whoever was there at all has paid
 * for the month; only who moved to another group is counted by the day.
 */
function paidDays(slice: MonthSlice, stays: Stay[]) {
  const present = stays.filter(
    ({ startDate, endDate }) => startDate <= slice.end && (!endDate || endDate >= slice.start),
  );
  if (present.some(({ transferred }) => !transferred)) return daysBetween(slice.start, slice.end) + 1;
  let [days, from] = [0, slice.start];
  for (const { startDate, endDate } of present) {
    if (startDate > from) from = startDate;
    const to = endDate && endDate < slice.end ? endDate : slice.end;
    if (to < from) continue; // a stay within an earlier one
    days += daysBetween(from, to) + 1;
    from = addDays(to, 1);
  }
  return days;
}

function computeFixedPerLesson(groups: TaughtGroup[], ratePerLesson: number): Commission {
  const lineItems = groups
    .filter(group => group.sessionCount > 0)
    .map(({ id, name, sessionCount }) => ({
      kind: 'fixed_per_lesson' as const,
      groupId: id,
      groupName: name,
      sessionCount,
      ratePerLesson,
      contribution: sessionCount * ratePerLesson,
    }));
  const total = sumOf(lineItems, 'contribution');
  return { computedAmount: round2(total), lineItems, warnings: [] };
}
