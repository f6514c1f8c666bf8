import { expect, test } from 'vitest';
import { computeTeacherCommission, type PartlyPaidGroup } from './compute.ts';
import { daysInCalendarMonth, monthsInPeriod } from './months.ts';
import type { Stay } from './taught.ts';

const stay = (startDate: string, endDate: string | null = null, transferred = false): Stay => ({
  studentId: 'Laila',
  startDate: `2026-${startDate}`,
  endDate: endDate && `2026-${endDate}`,
  transferred,
});

const group = (values: Partial<PartlyPaidGroup> = {}): PartlyPaidGroup => ({
  id: 'g',
  name: 'Physics',
  monthlyFeeEgp: 500,
  status: 'active',
  archivedAt: null,
  archivedForVerticalSwitchAt: null,
  stays: [stay('05-01')],
  lessons: ['a', 'b', 'c'].map(id => ({ id, archivedAt: null })),
  paid: [],
  ...values,
});

const compute = (groups: PartlyPaidGroup[], from: string, to: string, type = 'percent', commission = '10') =>
  computeTeacherCommission({
    teacher: { commissionType: type, commission },
    groups,
    periodStart: `2026-${from}`,
    periodEnd: `2026-${to}`,
  });

test('a period is cut at the ends of months, across a new year and a leap day', () => {
  expect(monthsInPeriod('2023-12-16', '2024-03-05')).toEqual([
    { start: '2023-12-16', end: '2023-12-31', label: '2023-12' },
    { start: '2024-01-01', end: '2024-01-31', label: '2024-01' },
    { start: '2024-02-01', end: '2024-02-29', label: '2024-02' },
    { start: '2024-03-01', end: '2024-03-05', label: '2024-03' },
  ]);
  expect(['2026-06', '2026-07', '2026-02', '2024-02'].map(daysInCalendarMonth)).toEqual([30, 31, 28, 29]);
});

// Each student brings 50 pounds a month. One stays, one cancels on 5 June, one is transferred on 10 June.
test.each([
  ['06-01', '06-30', [2.33], 116.67],
  ['06-01', '06-15', [1.33], 66.67],
  ['06-16', '06-30', [0.5], 25],
  ['06-16', '07-31', [0.5, 1], 75],
  ['04-01', '04-30', [], 0],
])('from %s to %s, %j students earn %d', (from, to, headcounts, computedAmount) => {
  const stays = [stay('05-01'), stay('05-01', '06-05'), stay('05-01', '06-10', true)].map((one, place) => ({
    ...one,
    studentId: `${place}`,
  }));
  expect(compute([group({ stays })], from, to)).toMatchObject({
    computedAmount,
    lineItems: headcounts.map(headcount => ({ headcount })),
  });
});

test.each<[string, Stay[], number]>([
  ['cancelled and enrolled again on one day', [stay('05-01', '06-10'), stay('06-10')], 1],
  ['cancelled and enrolled again later', [stay('05-01', '06-05'), stay('06-20')], 1],
  ['transferred by mistake and back', [stay('05-01', '06-10', true), stay('06-10')], 1],
  [
    'transferred, back, and transferred again',
    [stay('05-01', '06-10', true), stay('06-10', '06-12', true)],
    0.4,
  ],
  ['cancelled, enrolled again, and the first enrolment resumed', [stay('05-01'), stay('06-10', '06-11')], 1],
  [
    'transferred from two enrolments at once',
    [stay('05-01', '06-15', true), stay('06-05', '06-10', true), stay('06-07', '06-14', true)],
    0.5,
  ],
  ['received from another group', [stay('06-20')], 1],
])('one student: %s', (_, stays, headcount) => {
  const groups = [group({ stays })];
  expect(compute(groups, '06-01', '06-30')).toMatchObject({
    computedAmount: 50 * headcount,
    lineItems: [{ headcount }],
  });
});

test('contributions are added unrounded', () => {
  const third = group({ stays: [stay('05-01', '06-10', true)] });
  const { computedAmount, lineItems } = compute([third, third, third], '06-01', '06-30');
  expect(lineItems.map(item => item.contribution)).toEqual([16.67, 16.67, 16.67]);
  expect(computedAmount).toBe(50);
});

test('an archived group earns to the end of the slice in which it was archived, a parked one never', () => {
  const archived = group({ status: 'inactive', archivedAt: new Date('2026-06-10T22:00Z') });
  expect(compute([archived], '06-01', '07-31').computedAmount).toBe(50);
  expect(compute([archived], '06-11', '06-30').computedAmount).toBe(0);
  const parked = group({ archivedForVerticalSwitchAt: new Date() });
  expect(compute([parked], '06-01', '06-30').computedAmount).toBe(0);
  expect(compute([parked], '06-01', '06-30', 'fixed_per_lesson', '33.333').computedAmount).toBe(100);
});

test('a missing fee is warned of in every month, a fee of 0 is not', () => {
  const groups = [group({ monthlyFeeEgp: null, stays: [] }), group({ monthlyFeeEgp: 0 })];
  expect(compute(groups, '06-01', '07-31')).toMatchObject({
    computedAmount: 0,
    warnings: ['2026-06', '2026-07'].map(month => ({
      message: 'no_monthly_fee',
      month,
      groupName: 'Physics',
    })),
  });
});

test.each([
  ['none', '10', []],
  ['percent', '-5', []],
  ['salary', '0', []],
  ['percent', 'NaN', []],
  ['salary', '10', [{ message: 'unknown_type', type: 'salary' }]],
])('the type %s at %s earns nothing', (type, value, warnings) => {
  expect(compute([group()], '06-01', '06-30', type, value)).toEqual({
    computedAmount: 0,
    lineItems: [],
    warnings,
  });
});
