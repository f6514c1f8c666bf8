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
  groups: PartlyPaidGroup[];
}

/** `paid` is what teachers were already paid for in the period. It isn't counted again. */
export type PartlyPaidGroup = TaughtGroup & { paid: CommissionLineItem[] };

export function computeTeacherCommission({ teacher, groups, ...period }: Teaching): Commission {
  const type = teacher.commissionType || 'none';
  const value = Number(teacher.commission);
  const nothing = { computedAmount: 0, lineItems: [], warnings: [] };
  if (type === 'none' || !Number.isFinite(value) || value <= 0) return nothing;
  if (type !== 'percent' && type !== 'fixed_per_lesson')
    return { ...nothing, warnings: [{ message: 'unknown_type', type }] };

  // Students can't be subtracted from lessons: staff have to see what is still owed for such a group.
  const { open = [], skipped = [] } = Object.groupBy(groups, ({ paid }) =>
    paid.every(({ kind }) => kind === type) ? 'open' : 'skipped',
  );
  const earned =
    type === 'percent' ? computePercent(open, value, period) : computeFixedPerLesson(open, value);
  const warnings = skipped.map(
    ({ id, name }) => ({ message: 'paid_otherwise', groupId: id, groupName: name }) as const,
  );
  return { ...earned, warnings: [...earned.warnings, ...warnings] };
}

function computePercent(
  groups: PartlyPaidGroup[],
  percent: number,
  { periodStart, periodEnd }: Period,
): Commission {
  const lineItems: CommissionLineItem[] = [];
  const warnings: CommissionWarning[] = [];
  let amount = 0;

  for (const slice of monthsInPeriod(periodStart, periodEnd)) {
    // Not the slice's length, so that a month that is settled in parts pays the same.
    const monthLength = daysInCalendarMonth(slice.label);
    const days = daysFrom(slice.start, slice.end);
    for (const group of groups.filter(group => earnsIn(slice, group))) {
      const { id, name, monthlyFeeEgp, stays, paid } = group;
      const place = { month: slice.label, groupId: id, groupName: name };
      if (monthlyFeeEgp === null) {
        warnings.push({ message: 'no_monthly_fee', ...place });
        continue;
      }
      const daysOfStudents = [...Map.groupBy(stays, ({ studentId }) => studentId).values()].map(his =>
        countDays(days, his),
      );
      const paidDays = paid.map(item =>
        item.kind === 'percent' && item.month === slice.label ? Math.round(item.headcount * monthLength) : 0,
      );
      const studentDays = total(daysOfStudents) - total(paidDays);
      const contribution = (monthlyFeeEgp * studentDays * percent) / (monthLength * 100);
      if (contribution <= 0) continue;
      amount += contribution;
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
  return { computedAmount: round2(amount), lineItems, warnings };
}

const total = (numbers: number[]) => numbers.reduce((sum, number) => sum + number, 0);

/** An active group may still have the date of an earlier archiving. */
const earnsIn = (slice: MonthSlice, { status, archivedAt, archivedForVerticalSwitchAt }: TaughtGroup) =>
  !archivedForVerticalSwitchAt &&
  (status === 'active' || !archivedAt || slice.start <= toDay(archivedAt.getTime()));

/**
 * A student pays for the whole month, even if he comes late or leaves early. Only a transfer, or a booking that the family
 * took back, is paid by the day.
 */
function countDays(days: string[], stays: Stay[]) {
  const within = (first = '', last = first) =>
    stays.filter(({ startDate, endDate }) => startDate <= last && (!endDate || endDate >= first));
  const isWhole = within(days[0], days.at(-1)).some(({ transferred }) => !transferred);
  return isWhole ? days.length : days.filter(day => within(day).length > 0).length;
}

function computeFixedPerLesson(groups: PartlyPaidGroup[], ratePerLesson: number): Commission {
  const lineItems = groups
    .map(({ id, name, lessons, paid }) => {
      const items = paid.filter(item => item.kind === 'fixed_per_lesson');
      const paidIds = new Set(items.flatMap(({ sessionIds = [] }) => sessionIds));
      // A paid lesson counts on when its roll call is archived: it is taken off below, and would cost the next one.
      const held = lessons.filter(({ id, archivedAt }) => !archivedAt || paidIds.has(id));
      return {
        kind: 'fixed_per_lesson' as const,
        groupId: id,
        groupName: name,
        sessionCount: held.length - sumOf(items, 'sessionCount'),
        ratePerLesson,
        sessionIds: held.flatMap(({ id }) => (paidIds.has(id) ? [] : id)),
      };
    })
    .filter(({ sessionCount }) => sessionCount > 0)
    .map(item => ({ ...item, contribution: item.sessionCount * ratePerLesson }));
  return { computedAmount: round2(sumOf(lineItems, 'contribution')), lineItems, warnings: [] };
}
