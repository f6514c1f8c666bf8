import { expect, test } from 'vitest';
import { BETA, startCentre } from '../../tests/support/centre.ts';
import { refusals } from '../../tests/support/refusals.ts';

// The day in UTC. In Cairo it is the 11th already.
const TODAY = '2026-03-10';
const { ground, host, api, make, query, hostOf } = await startCentre({
  clock: `${TODAY}T22:30:00Z`,
  timeZone: 'Africa/Cairo',
});

const activityOf = (id: string) =>
  query('select action, description, metadata from activity_log where resource_id = $1', [id]);

test('an enrolment gets a code and the day in UTC, is logged and announced, and is listed with its relations', async () => {
  const teacher = await make.teacher();
  const group = await make.group({
    name: 'Physics A',
    capacity: 0,
    gender: 'female',
    teacherId: teacher.id,
    subjectId: null,
  });
  const student = await make.student({ fullName: 'Nour', gender: null });
  await make.enrolment({ groupId: group.id, createdAt: new Date(0) });
  const created = await host.call('subscriptions.create', { student_id: student.id, group_id: group.id });

  expect(created).toMatchObject({ status: 'active', startDate: TODAY, endDate: null });
  expect(created.attendanceCode).toMatch(/^[A-HJ-NP-Z2-9]{6}$/);
  expect(await activityOf(created.id)).toMatchObject([{ description: 'Booked Nour into group Physics A' }]);
  expect(await query('select distinct body, link from notifications')).toEqual([
    { body: 'Nour was enrolled in Physics A', link: '/bookings' },
  ]);
  const listed = await api.subscriptions.listByGroup(group.id);
  expect(listed).toHaveLength(2);
  expect(listed[0]).toMatchObject({
    ...created,
    student: { fullName: 'Nour', parentPhone: student.parentPhone },
    group: { name: 'Physics A', subject: null, teacher: { name: teacher.name } },
  });
  expect(await api.subscriptions.listRecent({ limit: 1 })).toEqual([listed[0]]);
});

test('an enrolment of any status is refused for the first reason that applies', async () => {
  const boy = await make.student();
  const full = await make.group({ capacity: 1 });
  const seated = await make.enrolment({ groupId: full.id });
  const cases = [
    [boy.id, await make.group({ tenantId: BETA }), { message: 'Group not found' }],
    [(await make.student({ tenantId: BETA })).id, full, { message: 'Student not found' }],
    [seated.studentId, full, { message: 'Student is already active in this group' }],
    [boy.id, await make.group({ status: 'inactive', gender: 'female' }), { message: 'Group is not active' }],
    [
      boy.id,
      await make.group({ gender: 'female' }),
      { code: 'GROUP_GENDER_MISMATCH', reason: 'gender_can_be_changed' },
    ],
    [boy.id, full, { code: 'GROUP_FULL' }],
  ] as const;
  for (const [studentId, { id: groupId }, refusal] of cases) {
    await expect(api.subscriptions.create({ studentId, groupId, status: 'pending' })).rejects.toMatchObject(
      refusal,
    );
  }
});

test('a student without a branch gets that of his first group, and keeps it', async () => {
  const [dokki, maadi] = [crypto.randomUUID(), crypto.randomUUID()];
  const { id: studentId } = await make.student({ branchId: null });
  for (const branchId of [null, dokki, maadi])
    await api.subscriptions.create({ studentId, groupId: (await make.group({ branchId })).id });
  expect(await api.students.get(studentId)).toMatchObject({ branchId: dokki });

  // Earlier versions didn't store the branch of a student's first group.
  const ofBoth = await make.student({ branchId: null });
  await make.enrolment({ studentId: ofBoth.id, groupId: (await make.group({ branchId: dokki })).id });
  const { id: groupId } = await make.group({ branchId: maadi });
  await api.subscriptions.create({ studentId: ofBoth.id, groupId });
  for (const branchId of [dokki, maadi]) {
    const listed = await api.students.list({ branchId, asShown: true });
    expect(listed.map(({ id }) => id)).toContain(ofBoth.id);
  }
});

test('ten desks race for the last seat and one gets it', async () => {
  const { id: groupId } = await make.group({ capacity: 2 });
  await make.enrolment({ groupId });
  await make.enrolment({ groupId, status: 'cancelled' });
  const students = await Promise.all(Array.from({ length: 10 }, () => make.student()));
  const other = await hostOf('admin@alpha.test');
  ground.database.delay(5);
  const refused = await refusals(
    students.map(({ id }, i) => (i % 2 ? host : other).api.subscriptions.create({ studentId: id, groupId })),
  );
  expect(refused.map(({ message }) => message)).toEqual(Array(9).fill('Group is full'));
  expect(await api.groups.countActiveSubscriptions(groupId)).toBe(2);
});

test('the end date follows a cancellation and its undoing', async () => {
  const cases = [
    ['active', null, 'cancelled', TODAY],
    ['active', '2026-02-01', 'cancelled', '2026-02-01'],
    ['cancelled', TODAY, 'active', null],
    ['cancelled', TODAY, 'pending', null],
    ['cancelled', '2026-03-11', 'active', '2026-03-11'],
    ['pending', '2026-02-01', 'active', '2026-02-01'],
  ] as const;
  for (const [from, endDate, to, expected] of cases) {
    const { id } = await make.enrolment({ status: from, endDate });
    expect(await api.subscriptions.updateStatus(id, to)).toMatchObject({ status: to, endDate: expected });
    expect(await activityOf(id)).toMatchObject([{ metadata: { from, to } }]);
  }
  const { studentId, groupId } = await make.enrolment({ status: 'pending' });
  expect(await api.subscriptions.create({ studentId, groupId, status: 'cancelled' })).toMatchObject({
    endDate: TODAY,
  });
});

test('a student who comes back after months earns his teacher nothing for them, but the months before still count', async () => {
  const teacher = await make.teacher({ commissionType: 'percent', commission: '10' });
  const group = await make.group({ teacherId: teacher.id, monthlyFeeEgp: 500 });
  const left = await make.enrolment({
    groupId: group.id,
    startDate: '2025-10-01',
    endDate: '2025-11-20',
    status: 'cancelled',
    transferReason: 'School hours',
  });
  const earned = () =>
    Promise.all(
      ['2025-10-31', '2025-11-30', '2025-12-31', '2026-01-31', '2026-03-31'].map(async periodEnd => {
        const month = { periodStart: `${periodEnd.slice(0, 7)}-01`, periodEnd };
        return (await api.commissions.settle(month)).results[0]?.computedAmount;
      }),
    );
  expect(await earned()).toEqual([50, 33.33, 0, 0, 0]);
  const { id, attendanceCode } = left;
  const back = await api.subscriptions.updateStatus(id, 'active');
  expect(back).toMatchObject({ id, attendanceCode, startDate: TODAY, endDate: null });
  expect(await earned()).toEqual([50, 33.33, 0, 0, 50]);
});

test('a transferred student’s old seat is confirmed again only if staff know of his new one', async () => {
  const group = await make.group();
  const { id: targetGroupId, name } = await make.group({ subjectId: group.subjectId });
  const { id, studentId } = await make.enrolment({ groupId: group.id });
  await api.subscriptions.transfer({ subscriptionId: id, targetGroupId });
  await query(`update subscriptions set end_date = '2026-02-01' where id = $1`, [id]);
  const enrolments = () =>
    query('select * from subscriptions where student_id = $1 order by id', [studentId]);
  const before = await enrolments();
  await expect(api.subscriptions.updateStatus(id, 'active', 'cancelled', [])).rejects.toMatchObject({
    code: 'SECOND_SEAT_UNCONFIRMED',
    details: [{ id: targetGroupId, name }],
  });
  expect(await enrolments()).toEqual(before);
  await api.subscriptions.updateStatus(id, 'active', 'cancelled', [targetGroupId]);
  await api.subscriptions.updateStatus(id, 'cancelled', 'active', []);
  expect(await api.subscriptions.updateStatus(id, 'active')).toMatchObject({ status: 'active' });
});

test('a student whose transfer an earlier version undid counts on, though his old end date stayed', async () => {
  const { id: teacherId } = await make.teacher({ commissionType: 'percent', commission: '10' });
  const { id: groupId } = await make.group({ teacherId, monthlyFeeEgp: 500 });
  const back = { startDate: '2025-01-01', endDate: '2025-02-05', transferReason: 'By mistake' };
  await make.enrolment({ groupId, status: 'active', ...back });
  const { results } = await api.commissions.settle({ periodStart: '2025-03-01', periodEnd: '2025-03-31' });
  expect(results.find(result => result.teacherId === teacherId)).toMatchObject({ computedAmount: 50 });
});

test('of two transfers at once one moves the student, with a new code', async () => {
  const source = await make.enrolment();
  const targets = [await make.group(), await make.group()];
  ground.database.delay(5);
  const refused = await refusals(
    targets.map(({ id }) =>
      api.subscriptions.transfer({
        subscriptionId: source.id,
        targetGroupId: id,
        reason: ` ${'x'.repeat(600)}`,
      }),
    ),
  );
  expect(refused.map(({ message }) => message)).toEqual(['Only active subscriptions can be transferred']);

  const his = (await api.subscriptions.list()).filter(({ studentId }) => studentId === source.studentId);
  expect(his).toMatchObject([
    { status: 'active', startDate: TODAY, endDate: null, transferredFromSubscriptionId: source.id },
    {
      status: 'cancelled',
      endDate: TODAY,
      transferReason: 'x'.repeat(500),
      attendanceCode: source.attendanceCode,
    },
  ]);
  expect(his[0]?.attendanceCode).not.toBe(source.attendanceCode);
  expect(await activityOf(his[0]?.id ?? '')).toMatchObject([
    { action: 'booking.transfer', metadata: { fromGroupId: source.groupId, toGroupId: his[0]?.groupId } },
  ]);
});

test('a refused transfer leaves the enrolment as it was', async () => {
  const source = await make.enrolment({ groupId: (await make.group({ gender: 'male' })).id });
  const target = async (values: Parameters<typeof make.group>[0]) => (await make.group(values)).id;
  const cases = [
    [source.groupId, 'Target group is the same as the current group'],
    [await target({ tenantId: BETA }), 'Target group not found'],
    [await target({ status: 'inactive' }), 'Target group is not active'],
    [
      await target({ gender: 'female' }),
      'Cannot transfer: source group is male-only, target is female-only.',
    ],
    [await target({ capacity: 0 }), 'Target group is full'],
    [
      (await make.enrolment({ studentId: source.studentId })).groupId,
      'Student is already active in the target group',
    ],
  ] as const;
  for (const [targetGroupId, message] of cases) {
    await expect(
      api.subscriptions.transfer({ subscriptionId: source.id, targetGroupId }),
    ).rejects.toMatchObject({ message });
  }
  expect(await api.subscriptions.listByGroup(source.groupId)).toMatchObject([source]);
});

test('a group that bookings have filled is refused as full', async () => {
  const { id: groupId } = await make.group({ capacity: 1, status: 'inactive' });
  await make.enrolment({ groupId });
  const { id: subscriptionId, studentId } = await make.enrolment();
  const { create, transfer } = api.subscriptions;
  expect(
    await refusals([create({ studentId, groupId }), transfer({ subscriptionId, targetGroupId: groupId })]),
  ).toMatchObject([
    { message: 'Group is not active', reason: 'group_full' },
    { message: 'Target group is not active', reason: 'group_full' },
  ]);
});

test('a transfer from last term’s group is refused until staff know of this term’s, and one from this term’s is not', async () => {
  const over = await make.semester({ startDate: '2025-09-20', endDate: '2026-01-31' });
  const running = await make.semester({ startDate: '2026-02-07', endDate: '2026-06-15' });
  const last = await make.group({ semesterId: over.id });
  const groupOf = (semesterId: string | null) => make.group({ subjectId: last.subjectId, semesterId });
  const [now, next, another] = [
    await groupOf(running.id),
    await groupOf(running.id),
    await groupOf(running.id),
  ];
  const { id, studentId } = await make.enrolment({ groupId: last.id });
  const inNow = await make.enrolment({ studentId, groupId: now.id });
  await make.enrolment({ studentId, groupId: (await groupOf(null)).id }); // for revision, in any term
  const { transfer } = api.subscriptions;
  const wrong = { subscriptionId: id, targetGroupId: next.id };
  await expect(transfer({ ...wrong, alsoIn: [] })).rejects.toMatchObject({
    code: 'SECOND_SEAT_UNCONFIRMED',
    details: [{ id: now.id }],
  });
  expect(await query('select status from subscriptions where id = $1', [id])).toEqual([{ status: 'active' }]);
  await transfer({ subscriptionId: inNow.id, targetGroupId: another.id, alsoIn: [] });
  await transfer({ ...wrong, alsoIn: [another.id] });
});

test('only its own centre sees, changes and deletes an enrolment', async () => {
  const { id, groupId } = await make.enrolment();
  const beta = (await hostOf('owner@beta.test')).api.subscriptions;
  const foreign = { message: 'Subscription does not belong to your tenant' };
  expect(await beta.listByGroup(groupId)).toEqual([]);
  await expect(beta.updateStatus(id, 'cancelled')).rejects.toMatchObject(foreign);
  await expect(beta.delete(id)).rejects.toMatchObject(foreign);
  expect(await api.subscriptions.delete(id)).toEqual({ ok: true });
  expect(await api.subscriptions.listByGroup(groupId)).toEqual([]);
});
