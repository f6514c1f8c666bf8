import { toDay, todayUtc } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
import { sumOf } from '../../../common/sum.ts';
import type { CommissionLineItem, CommissionWarning } from '../../../db/schema/index.ts';
import { type ClosedItem, isLessonClosed, openDays } from './closed.ts';
import { daysFrom, daysInCalendarMonth, type MonthSlice, monthsInPeriod, type Period } from './months.ts';
import type { Cohort, TaughtGroup } from './taught.ts';

interface Commission {
  computedAmount: number;
  lineItems: CommissionLineItem[];
  warnings: CommissionWarning[];
}

interface Teaching extends Period {
  teacher: { commissionType: string | null; commission: string | number | null };
  groups: TaughtGroup[];
  /** What is closed by a payment already, by the id of the group. */
  closed?: Map<string, ClosedItem[]>;
}

/**
 * What a teacher has earned with these groups in the period, and nobody was paid for. What counts nothing at present,
 * for want of a price or a percentage above 0, is written down all the same: a payment closes that too.
 */
export function computeTeacherCommission({ teacher, groups, closed, ...period }: Teaching): Commission {
  const type = teacher.commissionType || 'none';
  const value = Number(teacher.commission);
  const nothing = { computedAmount: 0, lineItems: [], warnings: [] };
  if (type === 'none' || !Number.isFinite(value) || value < 0) return nothing;
  const taught = groups.map(group => ({ ...group, closed: closed?.get(group.id) ?? [] }));
  if (type === 'percent') return computePercent(taught, value, period);
  if (type === 'fixed_per_lesson') return computeFixedPerLesson(taught, value, period);
  return { ...nothing, warnings: value > 0 ? [{ message: 'unknown_type', type }] : [] };
}

type PartlyClosedGroup = TaughtGroup & { closed: ClosedItem[] };

function computePercent(groups: PartlyClosedGroup[], percent: number, period: Period): Commission {
  const lineItems: CommissionLineItem[] = [];
  const warnings: CommissionWarning[] = [];
  let total = 0;

  for (const slice of monthsInPeriod(period.periodStart, period.periodEnd)) {
    // Always the whole month's length: settled in pieces, it then pays the same as settled at once.
    const monthLength = daysInCalendarMonth(slice.label);
    const days = daysFrom(slice.start, slice.end);
    for (const group of groups.filter(group => earnsIn(slice, group))) {
      const { id, name, monthlyFeeEgp } = group;
      const closed = group.closed.filter(item => days.some(day => item.days.has(day)));
      const students = group.cohorts
        .flatMap(cohort => countDays(days, cohort, closed))
        .filter(({ earned }) => earned.length > 0);
      if (closed.length > 0 && students.length === 0) continue;
      const place = { month: slice.label, groupId: id, groupName: name };
      if (monthlyFeeEgp === null) {
        if (percent > 0) warnings.push({ message: 'no_monthly_fee', ...place });
        continue;
      }
      // A line for each: it closes no day that another payment is for, which may be taken back.
      for (const alike of Map.groupBy(students, ({ open }) => open.join()).values()) {
        const studentDays = alike.flatMap(({ earned }) => earned).length;
        const contribution = (monthlyFeeEgp * studentDays * percent) / (monthLength * 100);
        total += contribution;
        lineItems.push({
          kind: 'percent',
          ...place,
          monthlyFeeEgp,
          percent,
          headcount: round2(studentDays / monthLength),
          contribution: round2(contribution),
          counted: alike.map(({ id }) => id),
          days: alike[0]?.open,
          byDay: Object.fromEntries(
            alike.filter(({ isByDay }) => isByDay).map(({ id, earned }) => [id, earned]),
          ),
        });
      }
    }
  }
  return { computedAmount: round2(total), lineItems, warnings };
}

/** A running group may carry the stamp of an earlier archiving. */
const earnsIn = (slice: MonthSlice, { status, archivedAt, archivedForVerticalSwitchAt }: TaughtGroup) =>
  !archivedForVerticalSwitchAt &&
  (status === 'active' || !archivedAt || slice.start <= toDay(archivedAt.getTime()));

/**
 * A student has one place in the group however often he left and came back. Whoever was there at all has paid for the
 * month; only who moved to another group is counted by the day. Once that is paid, it stays so if he comes back.
 */
function countDays(days: string[], { stays, students }: Cohort, closed: ClosedItem[]) {
  const [first = '', last = ''] = [days[0], days.at(-1)];
  const present = stays.filter(
    ({ startDate, endDate }) => startDate <= last && (!endDate || endDate >= first),
  );
  const isThere = (day: string) =>
    present.some(({ startDate, endDate }) => startDate <= day && (!endDate || endDate >= day));
  const hasMoved = present.every(({ transferred }) => transferred);
  const since = present[0]?.startDate ?? '';
  return students.map(id => {
    const open = openDays(days, closed, id, since);
    const isByDay = hasMoved || closed.some(({ byDay }) => byDay?.[id]);
    return { id, open, isByDay, earned: isByDay ? open.filter(isThere) : open };
  });
}

function computeFixedPerLesson(
  groups: PartlyClosedGroup[],
  ratePerLesson: number,
  { periodStart, periodEnd }: Period,
): Commission {
  const days = daysFrom(periodStart, periodEnd).filter(day => day <= todayUtc());
  const lineItems = groups
    .map(({ lessons, closed, ...group }) => ({
      ...group,
      counted: lessons.filter(lesson => !isLessonClosed(lesson, closed)).map(({ id }) => id),
    }))
    .filter(({ counted }) => counted.length > 0)
    .map(({ id, name, counted }) => ({
      kind: 'fixed_per_lesson' as const,
      groupId: id,
      groupName: name,
      sessionCount: counted.length,
      ratePerLesson,
      contribution: counted.length * ratePerLesson,
      counted,
      days,
    }));
  const total = sumOf(lineItems, 'contribution');
  return { computedAmount: round2(total), lineItems, warnings: [] };
}
