import { expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';

const { api, make, hostOf } = await startCentre();

test('families see the active grade levels of this centre, staff all of them, oldest first', async () => {
  await make.row(schema.grades, { name: 'غريب', tenantId: BETA });
  const { id } = await api.grades.create({ name: 'تانية' });
  await api.grades.create({ name: 'أولى' });
  await api.grades.update(id, { status: 'inactive' });
  expect(await api.grades.list()).toMatchObject([{ name: 'أولى' }]);
  expect(await api.grades.listAll()).toMatchObject([{ name: 'تانية' }, { name: 'أولى' }]);

  const beta = await hostOf('owner@beta.test');
  await expect(beta.api.grades.delete(id)).rejects.toThrow('Grade does not belong to your tenant');
  await make.student({ grade: 'تانية' });
  const double = await api.grades.create({ name: 'تانية' });
  expect(await api.grades.delete(double.id)).toMatchObject({ leftBehind: { students: 0 } });
  expect(await api.grades.delete(id)).toMatchObject({ leftBehind: { students: 1, subjects: 0 } });
  await expect(api.grades.delete(id)).rejects.toThrow('Grade not found');
});
