import { expect, test } from 'vitest';
import { asOneTransaction } from '../../db/connection.ts';
import { startCentre } from '../../tests/support/centre.ts';

const { ground, host, api, hostOf } = await startCentre({ user: 'admin@alpha.test' });

const create = (name: string, startDate: string, endDate = startDate) =>
  api.semesters.create({ name, startDate, endDate });
const names = async (list: 'list' | 'listArchived' | 'listAll') =>
  (await api.semesters[list]()).map(({ name }) => name);

test('semesters are listed latest first, and an archived one only in the archive', async () => {
  await create('خريف 2024', '2024-09-01');
  const spring = await create('ربيع 2025', '2025-02-01');
  await create('خريف 2025', '2025-09-01', '2025-08-01');
  expect(await names('list')).toEqual(['خريف 2025', 'ربيع 2025', 'خريف 2024']);

  await api.semesters.archive(spring.id);
  expect(await names('list')).toEqual(['خريف 2025', 'خريف 2024']);
  expect(await names('listArchived')).toEqual(['ربيع 2025']);
  expect(await names('listAll')).toHaveLength(3);

  expect(await api.semesters.restore(spring.id)).toMatchObject({ status: 'active' });
  expect(await names('listArchived')).toEqual([]);
});

test('a change touches only the fields that were sent, in either spelling', async () => {
  // Sent without the typed methods, which only know one spelling.
  const before = await host.call('semesters.create', {
    name: ' Term 1 ',
    start_date: '2026-01-10',
    startDate: '2020-01-01',
    end_date: '2026-05-20',
    status: null,
  });
  expect(before).toMatchObject({
    name: ' Term 1 ',
    startDate: '2026-01-10',
    endDate: '2026-05-20',
    status: 'active',
  });

  const change = (patch: object) => host.call('semesters.update', { id: before.id, patch });
  expect(await change({ end_date: '2026-06-01' })).toMatchObject({ name: ' Term 1 ', endDate: '2026-06-01' });
  const after = await change({});
  expect(after).toEqual({ ...before, endDate: '2026-06-01', updatedAt: after.updatedAt });
  expect(after.updatedAt.getTime()).toBeGreaterThan(before.updatedAt.getTime());
});

test('a semester with groups stays, even if the group is being linked at the very moment of the deletion', async () => {
  const { id, tenantId } = await create('Linked', '2026-02-01');
  const { refused } = await asOneTransaction(ground.database.url, async linking => {
    const link = "insert into groups (tenant_id, name, semester_id) values ($1, 'Physics', $2)";
    await linking.query(link, [tenantId, id]);
    expect(await api.semesters.countGroups(id)).toBe(0);

    const refused = expect(api.semesters.delete(id)).rejects.toMatchObject({
      message: 'Cannot delete: semester has groups linked to it',
    });
    await expect.poll(ground.database.countWaiting).toBe(1);
    return { refused };
  });
  await refused;
  expect(await api.semesters.countGroups(id)).toBe(1);

  await ground.database.query('delete from groups where semester_id = $1', [id]);
  expect(await api.semesters.delete(id)).toEqual({ ok: true });
  expect(await api.semesters.get(id)).toBeNull();
});

test('another centre neither sees nor changes them, and a teacher changes none', async () => {
  const { id } = await create('Ours', '2026-04-01');
  const beta = await hostOf('owner@beta.test');
  const foreign = { message: 'Semester does not belong to your tenant' };
  expect(await beta.api.semesters.listAll()).toEqual([]);
  expect(await beta.api.semesters.countGroups(id)).toBe(0);
  await expect(beta.api.semesters.get(id)).rejects.toMatchObject(foreign);
  await expect(beta.api.semesters.archive(id)).rejects.toMatchObject(foreign);
  await expect(beta.api.semesters.delete(id)).rejects.toMatchObject(foreign);

  const teacher = await hostOf('teacher@alpha.test');
  await expect(teacher.api.semesters.archive(id)).rejects.toMatchObject({
    code: 'PERMISSION_DENIED',
    message: 'Permission required: semesters.edit',
  });
  expect(await teacher.api.semesters.get(id)).toMatchObject({ status: 'active' });
});
