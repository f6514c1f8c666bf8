import { expect, test } from 'vitest';
import { ALPHA, BETA, startCentre } from '../../../tests/support/centre.ts';
import { matchOrCreateStudent, matchStudent } from './match.ts';

const { ground, make } = await startCentre({ user: null });
const { db } = ground.database;
const caller = { user: { tenantId: ALPHA } };

test('a student is known by a phone that only he has, else by name and both phones', async () => {
  const only = await make.student({ phone: '01055500001' });
  await make.student({ phone: '01055500001', tenantId: BETA });
  await make.student({ fullName: 'Mona', phone: '01055500002', parentPhone: null });
  const sister = await make.student({ fullName: 'Hala', phone: '01055500002', parentPhone: '' });
  const cases = [
    ['Any Name', '+20 105 550 0001', only.id],
    ['HALA', '01055500002', sister.id],
    ['%', '01055500002', undefined],
  ] as const;
  for (const [fullName, phone, id] of cases) {
    expect((await matchStudent(db, caller, { fullName, phone }))?.id).toBe(id);
  }
});

test('a booking fills in what a known student lacks and overwrites nothing', async () => {
  const first = await matchOrCreateStudent(db, caller, {
    fullName: 'Ziad',
    phone: '01055500003',
    grade: 'First',
  });
  const again = { fullName: 'Zeyad', phone: '+201055500003', grade: 'Second', email: 'ziad@family.test' };
  expect(await matchOrCreateStudent(db, caller, again)).toEqual({ ...first, email: again.email });
});
