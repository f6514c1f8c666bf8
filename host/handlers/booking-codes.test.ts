import { expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';

const { api, make, query, hostOf } = await startCentre();

test('codes are stored all or none, and listed with what they are for', async () => {
  const group = await make.group();
  await make.row(schema.bookingCodes, { code: 'A', tenantId: BETA });
  await api.bookingCodes.create({ code: 'A', groupId: group.id, expiresAt: '2030-01-01T00:00:00Z' });
  await expect(api.bookingCodes.createBulk([{ code: 'B' }, { code: 'A' }])).rejects.toMatchObject({
    code: '23505',
  });
  await api.bookingCodes.createBulk([{ code: 'B', maxUses: 3 }]);

  expect(await api.bookingCodes.list()).toMatchObject([
    { code: 'B', maxUses: 3, expiresAt: null, group: null, subject: null, teacher: null },
    {
      code: 'A',
      maxUses: 1,
      status: 'active',
      expiresAt: new Date('2030-01-01'),
      group: { name: group.name },
      subject: { id: group.subjectId },
      teacher: { id: group.teacherId },
    },
  ]);
});

test('a code that is spent, expired or disabled gets nobody a seat', async () => {
  await query('delete from booking_codes');
  await make.row(schema.bookingCodes, { code: 'A', tenantId: BETA });
  await make.row(schema.bookingCodes, { code: 'SPENT', usedCount: 1 });
  await make.row(schema.bookingCodes, { code: 'OFF', status: 'disabled' });
  await make.row(schema.bookingCodes, { code: 'PAST', expiresAt: new Date('2020-01-01') });
  expect(await api.bookingCodes.anyUsable()).toBe(false);
  await make.row(schema.bookingCodes, { code: 'GOOD', expiresAt: new Date('2090-01-01') });
  expect(await api.bookingCodes.anyUsable()).toBe(true);
});

test("another centre's codes and groups are out of reach", async () => {
  const { api: beta } = await hostOf('owner@beta.test');
  const [ours, theirs] = [
    await api.bookingCodes.create({ code: 'C' }),
    await beta.bookingCodes.create({ code: 'C' }),
  ];
  const { id: groupId } = await make.group();
  await expect(beta.bookingCodes.create({ code: 'D', groupId })).rejects.toThrow('does not belong');
  await expect(beta.bookingCodes.disable(ours.id)).rejects.toThrow('does not belong');
  await expect(beta.bookingCodes.delete(ours.id)).rejects.toThrow('does not belong');
  expect(await beta.bookingCodes.deleteMany([ours.id, theirs.id])).toEqual({ ok: true, count: 2 });
  expect(await query(`select id, status from booking_codes where code = 'C'`)).toEqual([
    { id: ours.id, status: 'active' },
  ]);
});

test('a teacher reads neither prepaid codes nor cancel tokens', async () => {
  const { api: teacher } = await hostOf('teacher@alpha.test');
  const { bookingCodes, bookingRequests } = teacher;
  for (const read of [
    bookingCodes.list,
    bookingRequests.list,
    () => bookingRequests.get(crypto.randomUUID()),
  ]) {
    await expect(read()).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  }
});
