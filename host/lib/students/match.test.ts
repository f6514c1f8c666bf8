import { expect, test } from 'vitest';
import { ALPHA, BETA, startCentre } from '../../../tests/support/centre.ts';
import { shareFirstName } from './first-names.ts';
import { matchOrCreateStudent } from './match.ts';
import { findKnownStudents } from './same-child.ts';

const { ground, make } = await startCentre({ user: null });
const { db } = ground.database;
const caller = { user: { tenantId: ALPHA } };

test('a child is known by name and phones, however written, else by a phone that can be only his', async () => {
  const phones = (phone: string | null, parentPhone: string | null) => ({ phone, parentPhone });
  await make.student({ fullName: 'Only', ...phones('01055500001', '01255500001') });
  await make.student({ fullName: 'Other centre', phone: '01055500001', tenantId: BETA });
  await make.student({ fullName: 'Mona', ...phones('01055500002', null) });
  const parked = { archivedForVerticalSwitchAt: new Date() };
  await make.student({ fullName: 'Hàla', ...phones('01055500002', ''), ...parked });
  await make.student({ fullName: 'Hala', ...phones('01055500002', '') });
  await make.student({ fullName: 'أحمد', ...phones('01255500003', '01255500003') });
  await make.student({ fullName: 'منى', ...phones(null, '01255500003') });
  await make.student({ fullName: '', ...phones('01055500004', '01255500004') });
  await make.student({ fullName: 'Omar', ...phones(null, null) });
  await make.student({ fullName: 'آدم سامي', ...phones('01055500005', '01255500005') });
  await make.student({ fullName: 'عبد الله فؤاد', ...phones('01055500006', '01255500006') });
  await make.student({ fullName: 'عبدالرحمن فؤاد', ...phones('01055500006', '01255500006') });
  const older = make.earlier.studentWithoutNormalizedPhones;
  await older({ fullName: 'قديم', ...phones('+20 105 550 0007', '٠١٢٥٥٥٠٠٠٠٧') });
  await older({ fullName: 'أسماء', ...phones(null, '') });

  type Case = [string, string | null, string | null, string | undefined, gender?: 'male' | 'female'];
  const cases: Case[] = [
    ['أي اسم', '+20 105 550 0001', '01299900001', 'Only'],
    ['أي اسم', '01055500001', '01255500001', undefined, 'female'],
    ['Any Name', '01055500001', '01255500001', undefined],
    ['HALA', '01055500002', null, 'Hala'],
    ['%', '01055500002', null, undefined],
    ['احمد', '+201255500003', '01255500003', 'أحمد'],
    ['احمد', '01055500009', '+201255500003', 'أحمد'], // by now he has a phone of his own
    ['هدى', '01255500003', '01255500003', undefined], // his sister
    ['هدى', '01255500003', '01099900003', undefined],
    ['مني', null, '+20 125 550 0003', 'منى'],
    ['منى', '01055500009', '01255500003', undefined],
    ['', '01055500001', '01255500001', undefined],
    ['ليلى', '01055500004', '01255500004', undefined], // whoever he is, he has no name
    ['omar', '', null, 'Omar'],
    ['جودي سامي', '01055500005', '01255500005', undefined], // both have their mother's phone
    ['ادم سامي محمود', '01055500005', '01255500005', 'آدم سامي'],
    ['عبد الرحمن فؤاد علي', '01055500006', '01255500006', 'عبدالرحمن فؤاد'],
    ['Abdallah Fouad', '01055500006', '01255500006', undefined], // either of the two
    ['قديم', '01055500007', '01255500007', 'قديم'],
    ['قديم محمد', '01055500007', null, 'قديم'],
    ['اسماء', null, null, 'أسماء'],
  ];
  const children = cases.map(([fullName, phone, parentPhone, , gender]) => ({
    fullName,
    phone,
    parentPhone,
    gender,
  }));
  const found = await findKnownStudents(db, caller, children);
  expect(found.map(([known]) => known?.student.fullName)).toEqual(cases.map(([, , , name]) => name));
  // One at a time, fewer rows are read.
  for (const [i, child] of children.entries()) {
    expect(await findKnownStudents(db, caller, [child])).toEqual([found[i]]);
  }
});

test.each([
  ['Ziad Ali', 'Zeyad Aly', true],
  ['Mohamed', 'Muhammad Samir', true],
  ['Abd El-Rahman', 'Abdulrahman Adel', true],
  ['أحمد', 'احمد سامي', true],
  ['عبد الله', 'عبدالله', true],
  ['عبد الله', 'عبد الرحمن', false],
  ['Abdallah', 'Abdelrahman', false],
  ['Abdel Aziz', 'Abdel Rahman', false],
  ['Khaled', 'Khalid', true],
  ['Eman', 'Iman', true],
  ['Yousef', 'Yusuf', true],
  ['Hassan', 'Hussein', false],
  ['Hana', 'Hany', false],
  ['Omar', 'Amr', false],
  ['يوسف', 'ياسين', false],
  ['يوسف', 'Yasmin', undefined],
])('%s and %s have one first name: %s', (a, b, answer) => {
  expect(shareFirstName(a, b)).toBe(answer);
});

test('a booking fills in what a known student lacks and overwrites nothing', async () => {
  const { student: first } = await matchOrCreateStudent(db, caller, {
    fullName: 'Ziad',
    phone: '01055500010',
    grade: 'First',
  });
  const again = { fullName: 'Zeyad', phone: '+201055500010', grade: 'Second', email: 'ziad@family.test' };
  expect(await matchOrCreateStudent(db, caller, again)).toEqual({
    student: { ...first, email: again.email },
    byName: false,
    gained: ['email'],
  });
});

test('a sister whose name is in the other script leaves her brother his record', async () => {
  const phones = { phone: '01055500011', parentPhone: '01255500011' };
  const { id } = await make.student({ fullName: 'Karim Samy', gender: null, ...phones });
  await matchOrCreateStudent(db, caller, { fullName: 'هدى سامي', gender: 'female', ...phones });
  const his = await matchOrCreateStudent(db, caller, { fullName: 'كريم سامي', gender: 'male', ...phones });
  expect(his.student.id).toBe(id);
});
