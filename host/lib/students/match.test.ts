import { expect, test } from 'vitest';
import { ALPHA, BETA, startCentre } from '../../../tests/support/centre.ts';
import { matchOrCreateStudent } from './match.ts';
import { findKnownStudents } from './same-child.ts';

const { ground, make } = await startCentre({ user: null });
const { db } = ground.database;
const caller = { user: { tenantId: ALPHA } };

test('a child is known by name and phones, however written, else by a phone that only he has', async () => {
  const phones = (phone: string | null, parentPhone: string | null) => ({ phone, parentPhone });
  await make.student({ fullName: 'Only', ...phones('01055500001', '01255500001') });
  await make.student({ fullName: 'Other centre', phone: '01055500001', tenantId: BETA });
  await make.student({ fullName: 'Mona', ...phones('01055500002', null) });
  await make.student({ fullName: 'Hala', ...phones('01055500002', '') });
  await make.student({ fullName: 'أحمد', ...phones('01255500003', '01255500003') });
  await make.student({ fullName: 'منى', ...phones(null, '01255500003') });
  await make.student({ fullName: '', ...phones('01055500004', '01255500004') });
  await make.student({ fullName: 'Omar', ...phones(null, null) });

  const cases: [string, string | null, string | null, string | undefined][] = [
    ['Any Name', '+20 105 550 0001', '01299900001', 'Only'],
    ['HALA', '01055500002', null, 'Hala'],
    ['%', '01055500002', null, undefined],
    ['احمد', '+201255500003', '01255500003', 'أحمد'],
    ['احمد', '01055500009', '+201255500003', 'أحمد'], // by now he has a phone of his own
    ['هدى', '01255500003', '01255500003', undefined], // his sister
    ['هدى', '01255500003', '01099900003', undefined],
    ['مني', null, '+20 125 550 0003', 'منى'],
    ['منى', '01055500009', '01255500003', undefined],
    ['', '01055500001', '01255500001', undefined],
    ['Laila', '01055500004', '01255500004', undefined], // whoever he is, he has no name
    ['omar', '', null, 'Omar'],
  ];
  const children = cases.map(([fullName, phone, parentPhone]) => ({ fullName, phone, parentPhone }));
  const found = await findKnownStudents(db, caller, children);
  expect(found.map(([known]) => known?.student.fullName)).toEqual(cases.map(([, , , name]) => name));
});

test('a booking fills in what a known student lacks and overwrites nothing', async () => {
  const { student: first } = await matchOrCreateStudent(db, caller, {
    fullName: 'Ziad',
    phone: '01055500005',
    grade: 'First',
  });
  const again = { fullName: 'Zeyad', phone: '+201055500005', grade: 'Second', email: 'ziad@family.test' };
  expect(await matchOrCreateStudent(db, caller, again)).toEqual({
    student: { ...first, email: again.email },
    byName: false,
  });
});
