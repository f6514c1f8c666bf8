import { eq } from 'drizzle-orm';
import { beforeEach, expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { startCentre } from '../../../tests/support/centre.ts';

const { ground, api, make, query } = await startCentre();
const { commissions, groups, teachers } = api;
// In the past, since the history gets its times from the database's clock.
const DECEMBER = { periodStart: '2025-12-01', periodEnd: '2025-12-31' };

beforeEach(async () => {
  await query('truncate teachers, teacher_commission_audit cascade');
  await ground.setClock('2025-12-31T18:00Z');
});

/** A teacher at 10 percent of a fee of 500: 50 pounds a student. */
async function teach(name: string, students = 0) {
  const { id: teacherId } = await make.teacher({ name, commissionType: 'percent', commission: '10' });
  const { id: groupId } = await make.group({ teacherId, monthlyFeeEgp: 500 });
  for (let n = 0; n < students; n++) await enrol(groupId, '2025-11-01');
  return { teacherId, groupId };
}

const enrol = (groupId: string, startDate: string, studentId?: string) =>
  make.enrolment({ groupId, studentId, startDate });

const hold = (groupId: string, at: string) =>
  make.row(schema.attendanceSessions, { groupId, startedAt: new Date(at) });

/** By teacher's name: the entry's amount, and how much of it was paid. */
const standing = async () =>
  Object.fromEntries(
    (await commissions.listPayments(DECEMBER)).map(({ teacherName, netAmount, handedOver }) => [
      teacherName,
      [netAmount, handedOver],
    ]),
  );

async function payAll() {
  await commissions.settle(DECEMBER);
  for (const { id } of await commissions.listEntries(DECEMBER))
    await commissions.updateEntry({ id, patch: { paid: true } });
}

test('an entry that is paid on the last evening keeps its groups and terms, and adds what came later that evening', async () => {
  const [mona, omar] = [await teach('Mona', 4), await teach('Omar', 1)];
  const hany = await make.teacher({ name: 'Hany', commissionType: 'fixed_per_lesson', commission: '50' });
  const { id: lessonsOf } = await make.group({ teacherId: hany.id });
  await hold(lessonsOf, '2025-12-31T17:00Z');
  const stay = { status: 'cancelled', startDate: '2025-10-01', endDate: '2025-10-31' } as const;
  const { studentId } = await make.enrolment({ groupId: mona.groupId, ...stay });
  await payAll();
  expect(await standing()).toEqual({ Mona: [200, 200], Omar: [50, 50], Hany: [50, 50] });

  await hold(lessonsOf, '2025-12-31T19:00Z');
  await enrol(mona.groupId, '2025-12-31');
  await enrol(mona.groupId, '2025-12-31', studentId); // a student who comes back
  await ground.setClock('2026-01-03T10:00Z');
  await groups.update(mona.groupId, { teacherId: omar.teacherId });
  await teachers.update(mona.teacherId, { commission: 20 });
  await teachers.update(hany.id, { commission: 80 });
  for (const _ of [1, 2]) await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Mona: [300, 200], Omar: [50, 50], Hany: [100, 50] });
  expect(await commissions.listSummary(DECEMBER)).toMatchObject({ paidTotal: 300, unpaidTotal: 150 });
});

test('a paid month adds the groups that nobody was paid for, at the fee of today until they are paid too', async () => {
  const [mona, omar] = [await teach('Mona', 1), await teach('Omar', 3)];
  await teachers.update(omar.teacherId, { commissionType: 'none' });
  const [{ id: archived }, { id: unpriced }] = [
    await make.group({ teacherId: mona.teacherId, monthlyFeeEgp: 500 }),
    await make.group({ teacherId: mona.teacherId, monthlyFeeEgp: null }),
  ];
  for (const id of [archived, unpriced]) await enrol(id, '2025-11-01');
  const stamp = { status: 'inactive', archivedAt: new Date('2025-11-20T10:00Z') } as const;
  await ground.database.db.update(schema.groups).set(stamp).where(eq(schema.groups.id, archived));
  await payAll();
  expect(await commissions.listEntries(DECEMBER)).toMatchObject([{ warnings: [{ groupId: unpriced }] }]);

  await groups.update(omar.groupId, { teacherId: mona.teacherId });
  await groups.restore(archived);
  for (const monthlyFeeEgp of [4000, 400]) {
    await groups.update(unpriced, { monthlyFeeEgp });
    await commissions.settle(DECEMBER);
  }
  expect(await standing()).toEqual({ Mona: [50 + 150 + 50 + 40, 50] });
  expect(await commissions.listEntries(DECEMBER)).toMatchObject([{ warnings: [] }]);

  await payAll();
  await groups.update(unpriced, { monthlyFeeEgp: 700 });
  await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Mona: [290, 290] });
});

test('after an early payment and a handover, the new teacher earns only what came later', async () => {
  await ground.setClock('2025-12-28T10:00Z');
  const [mona, omar, rana] = [await teach('Mona', 4), await teach('Omar', 5), await teach('Rana', 1)];
  const hany = await make.teacher({ name: 'Hany', commissionType: 'fixed_per_lesson', commission: '50' });
  await payAll();

  await enrol(mona.groupId, '2025-12-29');
  await hold(rana.groupId, '2025-12-29T12:00Z');
  await ground.setClock('2026-01-01T10:00Z');
  await groups.update(mona.groupId, { teacherId: omar.teacherId });
  await groups.update(rana.groupId, { teacherId: hany.id }); // students and lessons can't be compared
  for (const _ of [1, 2]) await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Mona: [200, 200], Omar: [300, 250], Rana: [50, 50], Hany: [0, 0] });
  const { warnings } = (await commissions.listEntries({ teacherId: hany.id }))[0] ?? {};
  expect(warnings).toMatchObject([{ message: 'paid_otherwise', groupId: rana.groupId }]);
});

test.each(['none', 'percent'] as const)(
  'who was paid early and left the group earns none of its later lessons (successor: %s)',
  async commissionType => {
    await ground.setClock('2025-12-10T20:00Z');
    const hany = await make.teacher({ name: 'Hany', commissionType: 'fixed_per_lesson', commission: '50' });
    const omar = await make.teacher({ name: 'Omar', commissionType, commission: '10' });
    const { id: groupId } = await make.group({ teacherId: hany.id, monthlyFeeEgp: 500 });
    await hold(groupId, '2025-12-08T16:00Z');
    await payAll();
    await groups.update(groupId, { teacherId: omar.id });
    await hold(groupId, '2025-12-15T16:00Z');
    const { id: kept } = await make.group({ teacherId: hany.id });
    await hold(kept, '2025-12-16T16:00Z');
    await ground.setClock('2026-01-03T10:00Z');
    for (const _ of [1, 2]) await commissions.settle(DECEMBER);
    expect(await standing()).toMatchObject({ Hany: [100, 50] });
    await payAll(); // the lesson in the other group
    await commissions.settle(DECEMBER);
    expect(await standing()).toMatchObject({ Hany: [100, 100] });
  },
);

test('a month that was settled at its end belongs to its teacher, until the entry is deleted', async () => {
  const [mona, omar] = [await teach('Mona', 4), await teach('Omar', 1)];
  await payAll();
  const [entry] = await commissions.listEntries(DECEMBER);
  await commissions.updateEntry({ id: entry?.id ?? '', patch: { paid: false } });
  await groups.update(mona.groupId, { teacherId: omar.teacherId, monthlyFeeEgp: 600 });
  await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Mona: [240, null], Omar: [50, 50] });

  await commissions.deleteEntry(entry?.id ?? '');
  await commissions.settle(DECEMBER);
  expect(await standing()).toEqual({ Mona: [0, null], Omar: [290, 50] });
});
