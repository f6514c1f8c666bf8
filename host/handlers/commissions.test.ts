import { beforeEach, expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';
import type { EntryPatch } from '../lib/commissions/changes.ts';

const { api, make, query, hostOf } = await startCentre({ clock: '2026-07-15T10:00Z' });
const { commissions } = api;
const JUNE = { periodStart: '2026-06-01', periodEnd: '2026-06-30' };
const RANGE = { rangeStart: '2026-06-10', rangeEnd: '2026-07-10' };

beforeEach(() => query('truncate teachers, teacher_commission_audit cascade'));

/** A teacher at 10 percent of a fee of 500, with one student: 50 pounds a month. */
async function teach(name = 'Amr', tenantId?: string) {
  const teacher = await make.teacher({ name, commissionType: 'percent', commission: '10', tenantId });
  const group = await make.group({ teacherId: teacher.id, monthlyFeeEgp: 500, tenantId });
  const enrol = (values: Parameters<typeof make.enrolment>[0] = {}) =>
    make.enrolment({ groupId: group.id, startDate: '2026-05-01', tenantId, ...values });
  await enrol();
  return { teacher, groupId: group.id, enrol };
}

async function settledEntry() {
  const taught = await teach();
  const { results } = await commissions.settle(JUNE);
  return { ...taught, id: results[0]?.entryId as string };
}

const amounts = async () =>
  (await commissions.listEntries(JUNE)).map(entry => [entry.teacherName, entry.computedAmount]);

test('a transfer is paid by the day, with or without a reason, and no day is paid twice', async () => {
  const [left, joined] = [await teach('Amr'), await teach('Mona')];
  const status = 'cancelled';
  await left.enrol({ status, endDate: '2026-06-05' });
  await left.enrol({ status, endDate: '2026-06-10', transferReason: 'School hours' });
  const moved = await left.enrol({ status, endDate: '2026-06-15' });
  await joined.enrol({ startDate: '2026-06-15', transferredFromSubscriptionId: moved.id });
  await left.enrol({ startDate: null });
  const { studentId } = await left.enrol({ status, endDate: '2026-06-12' });
  await left.enrol({ studentId, startDate: '2026-06-12' });

  await commissions.settle(JUNE);
  expect(await amounts()).toEqual([
    ['Amr', 191.67], // 50 × (1 + 1 + 10/30 + 15/30 + 1)
    ['Mona', 100],
  ]);
});

test('a transfer that was undone leaves the teacher the whole month', async () => {
  const [left, joined] = [await teach('Amr'), await teach('Mona')];
  await left.enrol({ startDate: '2026-06-10', transferReason: 'By mistake' });
  const back = await left.enrol({ startDate: '2026-06-26' });
  await joined.enrol({ status: 'cancelled', endDate: '2026-05-31', transferredFromSubscriptionId: back.id });
  // A student who was in both groups, left both, and came back to the second.
  const { id } = await left.enrol({ status: 'cancelled', endDate: '2026-06-10' });
  const again = { studentId: (await make.student()).id, transferredFromSubscriptionId: id };
  await joined.enrol({ ...again, status: 'cancelled', startDate: '2026-06-02', endDate: '2026-06-12' });
  await joined.enrol({ ...again, startDate: '2026-06-20' });
  await commissions.settle(JUNE);
  expect(await amounts()).toEqual([
    ['Amr', 200],
    ['Mona', 100],
  ]);
});

// For each month, how many students the teacher is paid for (50 pounds each), besides one who stays.
test.each<[string, { attended?: string[]; back?: string }, Record<string, number>]>([
  ['never came', {}, { '05': 1, '06': 0 }],
  ['came until June', { attended: ['05-12', '06-02'] }, { '05': 1, '06': 1, '07': 0 }],
  ['returned in his first month', { back: '05-20' }, { '05': 1, '06': 1 }],
])(
  'an enrolment cancelled without a date, whose student %s',
  async (_, { attended = [], back }, students) => {
    const { teacher, groupId, enrol } = await teach();
    const { studentId } = await make.earlier.enrolmentWithoutEnd({ groupId, startDate: '2026-05-04' });
    for (const day of attended) {
      const startedAt = new Date(`2026-${day}T12:00Z`);
      const { id: sessionId } = await make.row(schema.attendanceSessions, { groupId, startedAt });
      await make.row(schema.attendanceCheckins, { sessionId, studentId });
    }
    if (back) await enrol({ studentId, startDate: `2026-${back}` });
    for (const [month, count] of Object.entries(students)) {
      const { results } = await commissions.settle({
        periodStart: `2026-${month}-01`,
        periodEnd: `2026-${month}-30`,
      });
      const { computedAmount } = results.find(({ teacherId }) => teacherId === teacher.id) ?? {};
      const whole = month === '06' ? 50 : (50 * 30) / 31;
      expect([month, computedAmount]).toEqual([month, Math.round(whole * (1 + count) * 100) / 100]);
    }
  },
);

test('a running group earns whatever its archive stamp says', async () => {
  const { teacher } = await teach();
  await make.earlier.groupStillStamped({ teacherId: teacher.id, monthlyFeeEgp: 300 });
  await commissions.settle(JUNE);
  expect(await amounts()).toEqual([['Amr', 80]]);
});

test('lessons are paid by their day in UTC, and everybody on commission gets an entry', async () => {
  const teacher = await make.teacher({ name: 'Amr', commissionType: 'fixed_per_lesson', commission: '50' });
  const { id: groupId } = await make.group({ teacherId: teacher.id });
  const hold = (at: string, archivedAt?: Date) =>
    make.row(schema.attendanceSessions, { groupId, status: 'closed', startedAt: new Date(at), archivedAt });
  for (const at of ['06-01T00:00Z', '06-30T23:59:59.5Z', '06-01T00:30+02:00', '07-01T00:00Z']) {
    await hold(`2026-${at}`);
  }
  await hold('2026-06-10T12:00Z', new Date());
  await make.teacher({ name: 'Gone', commissionType: 'percent', commission: null, active: false });
  await make.teacher({ commissionType: 'percent', archivedForVerticalSwitchAt: new Date() });
  await make.teacher();
  await teach('Other', BETA);

  expect(await commissions.settle(JUNE)).toMatchObject({ settled: 2 });
  expect(await amounts()).toEqual([
    ['Amr', 100],
    ['Gone', 0],
  ]);
});

test('lessons whose roll calls are archived after their payment are neither taken off the next ones nor paid again', async () => {
  const teacher = await make.teacher({ commissionType: 'fixed_per_lesson', commission: '300' });
  const { id: groupId } = await make.group({ teacherId: teacher.id });
  async function hold(...days: string[]) {
    const rows = days.map(day => ({ groupId, startedAt: new Date(`2026-06-${day}T12:00Z`) }));
    return Promise.all(rows.map(row => make.row(schema.attendanceSessions, row)));
  }
  async function settle(paid?: boolean) {
    const { results } = await commissions.settle(JUNE);
    await commissions.updateEntry({ id: results[0]?.entryId as string, patch: { paid } });
    return results[0]?.computedAmount;
  }
  const early = await hold('03', '10', '17', '24');
  expect(await settle(true)).toBe(1200);
  for (const { id } of early) await api.attendance.archiveSession(id);
  await hold('28', '30');
  expect(await settle(true)).toBe(1800);
  for (const { id } of early) await api.attendance.restoreSession(id);
  expect(await settle()).toBe(1800);
});

test('settling again spares adjustment, payment and notes, and every step leaves its trace', async () => {
  const { id, teacher, enrol } = await settledEntry();
  const patch = { adjustment: 25.125, paid: true, notes: 'Bonus', paidMethod: 'cash' };
  const { paidAt } = await commissions.updateEntry({ id, patch });
  await enrol();
  await commissions.settle(JUNE);
  expect(await commissions.listEntries(JUNE)).toMatchObject([
    { id, computedAmount: 100, adjustment: 25.125, netAmount: 125.13, paidAt, notes: 'Bonus' },
  ]);

  await commissions.updateEntry({ id, patch: { ...patch } });
  const cleared = await commissions.updateEntry({ id, patch: { paid: false, adjustment: '' } });
  expect(cleared).toMatchObject({ paidAt: null, paidMethod: null, adjustment: 0, notes: 'Bonus' });
  await commissions.updateEntry({ id, patch: { paid: true } });
  await commissions.deleteEntry(id);

  const trail = await commissions.listAudit({ teacherId: teacher.id, ...JUNE });
  expect(trail.reverse().map(row => [row.action, row.beforeValue, row.afterValue, row.detail])).toEqual([
    ['settled', null, 50, 'first_settle'],
    ['adjusted', 0, 25.125, null],
    ['paid', null, 75.13, null],
    ['notes_changed', null, null, 'notes:Bonus | method:cash'],
    ['settled', 50, 100, 're_settled'],
    ['paid', 75.13, 125.13, null],
    ['adjusted', 25.125, 0, null],
    ['unpaid', 125.13, null, null],
    ['paid', null, 100, null],
    ['unpaid', 100, null, null],
    ['deleted', 100, null, null],
  ]);
  expect(await commissions.listAudit({ entryId: id })).toHaveLength(10);
});

test('the paid amount stays the same after later settlements and adjustments, and without a history', async () => {
  const { id, enrol } = await settledEntry();
  const earlier = await make.earlier.commissionPaidWithoutTrail({ ...JUNE, periodStart: '2026-06-16' });
  const handedOver = async () =>
    Object.fromEntries((await commissions.listPayments(JUNE)).map(row => [row.id, row.handedOver]));
  expect(await handedOver()).toEqual({ [id]: null, [earlier.id]: 450 });

  const pay = (patch: EntryPatch) => commissions.updateEntry({ id, patch });
  await pay({ adjustment: 10, paid: true });
  await enrol();
  await commissions.settle(JUNE);
  await pay({ adjustment: -5 });
  await enrol();
  await commissions.settle(JUNE);
  expect(await handedOver()).toMatchObject({ [id]: 60 });
  await pay({ paid: false });
  expect(await handedOver()).toMatchObject({ [id]: null });
  await pay({ paid: true });
  expect(await handedOver()).toMatchObject({ [id]: 145 });
});

test('if two desks change one entry, the second one is refused and told to look again', async () => {
  const { id, enrol } = await settledEntry();
  const seen = { paidAt: null, netAmount: 50 };
  const { paidAt } = await commissions.updateEntry({ id, patch: { paid: true }, seen });
  const stale = { reason: 'changed_since_seen' };
  await expect(commissions.updateEntry({ id, patch: { paid: true }, seen })).rejects.toMatchObject(stale);
  await expect(commissions.deleteEntry({ id, seen })).rejects.toMatchObject(stale);
  await enrol();
  await commissions.settle(JUNE);
  const undo = { id, patch: { paid: false }, seen: { ...seen, paidAt } };
  await expect(commissions.updateEntry(undo)).rejects.toMatchObject(stale);
  const [entry] = await commissions.listEntries(JUNE);
  expect(entry).toMatchObject({ netAmount: 100, paidAt: expect.any(Date) });
});

test('a period lists its own entries, a range totals all that overlap it', async () => {
  const { id, teacher } = await settledEntry();
  await commissions.updateEntry({ id, patch: { paid: true, adjustment: 5 } });
  await make.teacher({ commissionType: 'percent' });
  for (const periodEnd of ['2026-06-09', '2026-06-15', '2026-06-18']) {
    await commissions.settle({ ...JUNE, periodEnd });
  }
  expect(await commissions.listEntries({ teacherId: teacher.id })).toHaveLength(4);
  expect(await commissions.listSummary(JUNE)).toEqual({
    paidTotal: 55,
    unpaidTotal: 0,
    paidCount: 1,
    unpaidCount: 0,
    totalEntries: 1,
  });
  expect(await commissions.dashboardSummary(RANGE)).toEqual({
    ...RANGE,
    paidTotal: 55,
    unpaidTotal: 25 + 30, // the parts of the month, although the whole month is paid
    paidCount: 1,
    unpaidCount: 4,
    totalEntries: 5,
    teachersWithUnpaid: 1,
  });
});

test('two settlements at once leave one entry a teacher, and each knows the amount before it', async () => {
  await Promise.all(['Amr', 'Mona', 'Reda'].map(name => teach(name)));
  await Promise.all([commissions.settle(JUNE), commissions.settle(JUNE)]);
  expect(await amounts()).toHaveLength(3);
  const trail = (await commissions.listAudit(JUNE)).map(({ beforeValue, detail }) => [beforeValue, detail]);
  expect(trail).toEqual([...Array(3).fill([50, 're_settled']), ...Array(3).fill([null, 'first_settle'])]);
});

test('a change fails if its history can’t be stored, since paid amounts are read from there', async () => {
  const { id, enrol } = await settledEntry();
  await commissions.updateEntry({ id, patch: { paid: true } });
  await enrol();
  const standing = async () => [await commissions.listEntries(JUNE), await commissions.listPayments(JUNE)];
  const before = await standing();
  await query('alter table teacher_commission_audit add constraint broken check (false) not valid');
  const calls = [
    () => commissions.updateEntry({ id, patch: { paid: false } }),
    () => commissions.settle(JUNE),
    () => commissions.deleteEntry(id),
  ];
  for (const call of calls) await expect(call()).rejects.toThrow('broken');
  await query('alter table teacher_commission_audit drop constraint broken');
  expect(await standing()).toEqual(before);
});

test('bad input, missing rights and other centres are refused', async () => {
  const { id } = await settledEntry();
  const teacher = (await hostOf('teacher@alpha.test')).api.commissions;
  const stranger = (await hostOf('owner@beta.test')).api.commissions;
  const refusals: [() => Promise<unknown>, string][] = [
    [() => commissions.settle({ ...JUNE, periodStart: '2026-6-1' }), 'periodStart must be YYYY-MM-DD'],
    [() => commissions.listEntries({ ...JUNE, periodEnd: '2026-05-31' }), 'on or after periodStart'],
    [() => commissions.updateEntry({ id, patch: { adjustment: 'much', paid: true } }), 'Invalid adjustment'],
    [() => teacher.settle(JUNE), 'commissions.settle'],
    [() => teacher.updateEntry({ id, patch: { paid: true } }), 'commissions.edit'],
    [() => teacher.deleteEntry(id), 'commissions.delete'],
    [() => teacher.dashboardSummary(RANGE), 'Forbidden'],
    [() => teacher.listPayments(JUNE), 'Forbidden'],
    [() => stranger.updateEntry({ id, patch: { paid: true } }), 'does not belong to your tenant'],
    [() => stranger.deleteEntry(id), 'does not belong to your tenant'],
  ];
  for (const [call, message] of refusals) {
    await expect(call()).rejects.toMatchObject({ message: expect.stringContaining(message) });
  }
  expect([await stranger.listEntries(JUNE), await stranger.listAudit({})]).toEqual([[], []]);
  expect(await commissions.listEntries(JUNE)).toMatchObject([{ id, paidAt: null }]);
});
