import { beforeEach, expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import type { CommissionLineItem } from '../../../db/schema/index.ts';
import { startCentre } from '../../../tests/support/centre.ts';

const { ground, api, make, query } = await startCentre();
const { commissions, groups, subscriptions, teachers } = api;
// In the past: the database stamps the trail by its own clock.
const DECEMBER = { periodStart: '2025-12-01', periodEnd: '2025-12-31' };

beforeEach(async () => {
  await query('truncate teachers, teacher_commission_audit cascade');
  await ground.setClock('2025-12-31T18:00Z');
});

/** A teacher at 10 percent of a fee of 500: 50 pounds a student. */
async function teach(name: string, students = 0, monthlyFeeEgp: number | null = 500) {
  const { id: teacherId } = await make.teacher({ name, commissionType: 'percent', commission: '10' });
  const { id: groupId } = await make.group({ teacherId, monthlyFeeEgp });
  for (let n = 0; n < students; n++) await make.enrolment({ groupId, startDate: '2025-11-01' });
  return { teacherId, groupId };
}

const hold = (groupId: string, day: string) =>
  make.row(schema.attendanceSessions, { groupId, startedAt: new Date(`${day}T12:00Z`) });

/** By name: what the entry holds, and what was handed over for it. */
const standing = async (period = DECEMBER) =>
  Object.fromEntries(
    (await commissions.listPayments(DECEMBER))
      .filter(({ periodEnd }) => periodEnd === period.periodEnd)
      .map(({ teacherName, netAmount, handedOver }) => [teacherName, [netAmount, handedOver]]),
  );

async function payAll(period = DECEMBER) {
  await commissions.settle(period);
  for (const { id } of await commissions.listEntries(period))
    await commissions.updateEntry({ id, patch: { paid: true } });
}

test('what is paid on the last evening stays so, whatever changes hands and terms by the morning', async () => {
  const [mona, omar] = [await teach('Mona', 4), await teach('Omar', 1)];
  const hany = await make.teacher({ name: 'Hany', commissionType: 'fixed_per_lesson', commission: '50' });
  const { id: lessonsOf } = await make.group({ teacherId: hany.id });
  for (const day of ['2025-12-08', '2025-12-15']) await hold(lessonsOf, day);
  const unpriced = await make.group({ teacherId: omar.teacherId, monthlyFeeEgp: null });
  await make.enrolment({ groupId: unpriced.id, startDate: '2025-11-01' });
  await payAll();
  const paid = { Mona: [200, 200], Omar: [50, 50], Hany: [100, 100] };
  expect(await standing()).toEqual(paid);

  await ground.setClock('2026-01-03T10:00Z');
  await groups.update(mona.groupId, { teacherId: omar.teacherId });
  await teachers.update(hany.id, { commission: 80 });
  await groups.update(omar.groupId, { monthlyFeeEgp: 900 });
  await commissions.settle(DECEMBER);
  expect(await standing()).toEqual(paid);

  // New is only what nobody was paid for, at the terms of its settlement.
  await hold(lessonsOf, '2025-12-31');
  await make.enrolment({ groupId: mona.groupId, startDate: '2025-12-30' });
  await groups.update(unpriced.id, { monthlyFeeEgp: 400 });
  for (const _ of [1, 2]) await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Mona: [200, 200], Omar: [140, 50], Hany: [180, 100] });
  expect(await commissions.listSummary(DECEMBER)).toMatchObject({ paidTotal: 350, unpaidTotal: 170 });
});

test('after a half month was paid, the whole month holds the rest, by the lesson too', async () => {
  const { teacherId, groupId } = await teach('Mona', 31);
  const half = { ...DECEMBER, periodEnd: '2025-12-15' };
  for (const day of ['2025-12-08', '2025-12-22']) await hold(groupId, day);
  await payAll(half);
  await commissions.settle(DECEMBER);
  expect([await standing(half), await standing()]).toEqual([{ Mona: [750, 750] }, { Mona: [800, null] }]);

  await teachers.update(teacherId, { commissionType: 'fixed_per_lesson', commission: 100 });
  await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Mona: [100, null] });
});

test('the half month that is taken back is owed again, whatever was paid for the rest', async () => {
  await teach('Mona', 31);
  const half = { ...DECEMBER, periodEnd: '2025-12-15' };
  await payAll(half);
  await payAll();
  const [entry] = await commissions.listEntries(half);
  await commissions.updateEntry({ id: entry?.id ?? '', patch: { paid: false } });
  await commissions.settle(half);
  expect([await standing(half), await standing()]).toEqual([{ Mona: [750, null] }, { Mona: [800, 800] }]);
});

test('who is moved away before a payment and comes back is paid for each day there, once, whoever leaves for good', async () => {
  const [mona, omar] = [await teach('Mona', 0, 3100), await teach('Omar', 0, 3100)];
  const { id: studentId } = await make.student();
  const move = (subscriptionId: string, { groupId }: typeof mona) =>
    subscriptions.transfer({ subscriptionId, targetGroupId: groupId });
  await ground.setClock('2025-12-01T10:00Z');
  const first = await subscriptions.create({ studentId, groupId: mona.groupId });
  await ground.setClock('2025-12-10T10:00Z');
  const second = await move(first.id, omar);
  await payAll();
  await ground.setClock('2025-12-20T10:00Z');
  await move(second.id, mona);
  await commissions.settle(DECEMBER);
  // Ten pounds a day. Omar was paid as if he would stay.
  expect(await standing()).toEqual({ Mona: [220, 100], Omar: [310, 310] });

  await payAll();
  await groups.update(mona.groupId, { teacherId: omar.teacherId });
  await teachers.delete(mona.teacherId);
  for (const detail of ['', '{"reason":"left"}']) {
    const byOthers = { ...DECEMBER, teacherId: omar.teacherId, action: 'deleted', detail } as const;
    await make.row(schema.teacherCommissionAudit, byOthers);
  }
  await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Omar: [310, 310] });
  const [deletion] = await commissions.listAudit({ teacherId: mona.teacherId, ...DECEMBER });
  expect(deletion).toMatchObject({ action: 'deleted', beforeValue: 220, detail: null });
});

test('what was added to a paid month is counted anew until it is paid too', async () => {
  const { teacherId } = await teach('Mona', 4);
  const { id: groupId } = await make.group({ teacherId, monthlyFeeEgp: null });
  await make.enrolment({ groupId, startDate: '2025-11-01' });
  await payAll();
  for (const monthlyFeeEgp of [4000, 400]) {
    await groups.update(groupId, { monthlyFeeEgp });
    await commissions.settle(DECEMBER);
  }
  expect(await standing()).toEqual({ Mona: [240, 200] });
  await payAll();
  await groups.update(groupId, { monthlyFeeEgp: 700 });
  await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Mona: [240, 240] });
});

test('a month that was paid before entries had lines is paid', async () => {
  const { teacherId, groupId } = await teach('Mona', 4);
  await make.earlier.commissionPaidWithoutTrail({ ...DECEMBER, teacherId });
  await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Mona: [450, 450] });
  // By these the screens ask before they pay another period that shares days with it.
  expect(await commissions.listPayments(DECEMBER)).toMatchObject([{ groupIds: [groupId] }]);
});

test('until its month is settled for good, what a teacher earns by is missed once it is deleted', async () => {
  const { groupId } = await teach('Mona');
  const { studentId } = await make.enrolment({ groupId, startDate: '2025-12-02' });
  const { id: other } = await make.student();
  const losers = (deleted: { groupId?: string; studentId?: string }) =>
    commissions.listUnsettledTeachers(deleted);
  await commissions.settle(DECEMBER); // on its last evening
  expect(await losers({ groupId })).toEqual(['Mona']);
  expect(await losers({ groupId, studentId })).toEqual(['Mona']);
  expect(await losers({ studentId: other })).toEqual([]);
  await payAll();
  expect(await losers({ studentId })).toEqual([]);
});

test.each([
  ['for a group that was handed on', '0', '0'],
  ['and corrected as advised', '0', '200'],
  ['at a higher fee', '400', '0'],
])(
  'counted anew by an earlier version %s, an entry shows what was paid, and no debt',
  async (_, computedAmount, adjustment) => {
    const { teacherId, groupId } = await teach('Mona', 4);
    const lineItems = [{ kind: 'percent', month: '2025-12', groupId } as CommissionLineItem];
    const settledAt = new Date('2025-12-30T10:00Z'); // two days after it was settled and paid
    const { id } = await make.earlier.commissionCountedAnew({
      ...DECEMBER,
      teacherId,
      computedAmount,
      adjustment,
      lineItems,
      settledAt,
    });
    expect(await standing()).toEqual({ Mona: [200, 200] });
    expect(await commissions.listEntries(DECEMBER)).toMatchObject([{ netAmount: 200 }]);
    await commissions.updateEntry({ id, patch: { adjustment: Number(adjustment) + 30 } });
    expect(await standing()).toEqual({ Mona: [230, 200] });

    await make.enrolment({ groupId, startDate: '2025-12-29' });
    await commissions.settle(DECEMBER);
    expect(await standing()).toEqual({ Mona: [280, 200] });
  },
);

const DAY = "interval '1 day'";
test.each([
  ['which changed nothing', '200', '', [250, 200]],
  [
    'which came after the bonus',
    '400',
    `set created_at = created_at - 1.5 * ${DAY} where action = 'adjusted'`,
    [250, 200],
  ],
  // The bonus was paid as a rest.
  [
    'before the last payment',
    '400',
    `set created_at = created_at + 3 * ${DAY}, before_value = 200, after_value = 250 where action = 'paid'`,
    [250, 250],
  ],
])(
  'a bonus for a paid month outlives the count of an earlier version %s',
  async (_, computedAmount, trail, shown) => {
    const { teacherId } = await teach('Mona', 4);
    const settledAt = new Date('2025-12-30T10:00Z');
    await make.earlier.commissionCountedAnew({
      ...DECEMBER,
      teacherId,
      computedAmount,
      adjustment: '50',
      settledAt,
    });
    if (trail) await query(`update teacher_commission_audit ${trail}`);
    expect(await standing()).toEqual({ Mona: shown });
  },
);
