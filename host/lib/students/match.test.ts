import { expect, test } from 'vitest';
import { createRandom } from '../../../local/sample/random.ts';
import { ALPHA, BETA, startCentre } from '../../../tests/support/centre.ts';
import { matchOrCreateStudent } from './match.ts';
import { mayBeOneName } from './names.ts';
import { findKnownStudents, isSameChild } from './same-child.ts';

const { ground, make } = await startCentre({ user: null });
const { db } = ground.database;
const caller = { user: { tenantId: ALPHA } };

test('a child is known by a phone in common and a name that can be his, however written', async () => {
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
  await make.student({ fullName: 'محمد أنس سمير', ...phones('01055500008', '01255500008') });
  await make.student({ fullName: 'محمد زياد', ...phones('01055500008', '01255500008') });
  await make.student({ fullName: 'محمد', ...phones(null, '01255500012') });
  await make.student({ fullName: 'محمد عمر', ...phones(null, '01255500012') });
  const older = make.earlier.studentWithoutNormalizedPhones;
  await older({ fullName: 'قديم', ...phones('+20 105 550 0007', '٠١٢٥٥٥٠٠٠٠٧') });
  const edited = { phone: '01055500011', phoneNormalized: '+201055500011' };
  await older({ fullName: 'نادر', parentPhone: '0125 550 0011', ...edited });
  await older({ fullName: 'أسماء', ...phones(null, '') });

  type Case = [string, string | null, string | null, string | undefined, gender?: 'male' | 'female'];
  const cases: Case[] = [
    ['Only Child', '+20 105 550 0001', '01299900001', 'Only'],
    ['Only Child', null, '01255500001', 'Only'],
    ['Only Child', '01055500001', '01255500001', undefined, 'female'],
    ['Any Name', '01055500001', '01255500001', undefined],
    ['أي اسم', '01055500001', '01255500001', undefined],
    ['HALA', '01055500002', null, 'Hala'],
    ['%', '01055500002', null, undefined],
    ['احمد', '+201255500003', '01255500003', 'أحمد'],
    ['احمد', '01055500009', '+201255500003', 'أحمد'], // by now he has a phone of his own
    ['هدى', '01255500003', '01255500003', undefined], // his sister
    ['هدى', '01255500003', '01099900003', undefined],
    ['مني', null, '+20 125 550 0003', 'منى'],
    ['منى', '01055500009', '01255500003', 'منى'],
    ['', '01055500001', '01255500001', undefined],
    ['ليلى', '01055500004', '01255500004', undefined], // whoever he is, he has no name
    ['omar', '', null, 'Omar'],
    ['جودي سامي', '01055500005', '01255500005', undefined], // both have their mother's phone
    ['ادم سامي محمود', '01055500005', '01255500005', 'آدم سامي'],
    ['عبد الرحمن فؤاد علي', '01055500006', '01255500006', 'عبدالرحمن فؤاد'],
    ['Abdallah Fouad', '01055500006', '01255500006', 'عبد الله فؤاد'],
    ['محمد', null, '01255500008', undefined], // either of the two
    ['محمد سمير', null, '01255500008', 'محمد أنس سمير'],
    ['محمد زياد', '01055500008', '01255500008', 'محمد زياد'],
    ['محمد عمر', '01055500008', '01255500008', undefined],
    ['محمد عمر سمير', null, '01255500012', 'محمد عمر'],
    ['قديم', '01055500007', '01255500007', 'قديم'],
    ['قديم محمد', '01055500007', null, 'قديم'],
    ['نادر', null, '01255500011', 'نادر'],
    ['اسماء', null, null, 'أسماء'],
  ];
  const children = cases.map(([fullName, phone, parentPhone, , gender]) => ({
    fullName,
    phone,
    parentPhone,
    gender,
  }));
  const found = await findKnownStudents(db, caller, children);
  expect(found.map(([known]) => known?.fullName)).toEqual(cases.map(([, , , name]) => name));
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
  ['Khaled', 'Khalid', true],
  ['Eman', 'Iman', true],
  ['Yousef', 'Yusuf', true],
  ['Nadine Osman', 'Nadeen Othman', true],
  ['محمد سمير', 'محمد أنس سمير', true],
  ['محمد سيد على', 'محمد السيد', true],
  ['أحمد نور الدين', 'احمد نورالدين على', true],
  ['شيماء أبو زيد', 'شيما ابوزيد', true],
  ['محمد أنس', 'محمد زياد', false],
  ['محمد سمير', 'محمد زياد', false],
  ['محمد سمير أنس', 'محمد أنس سمير', false],
  ['أحمد سامي', 'أحمد عادل', false],
  ['أحمد سمير 1', 'أحمد سمير 2', false],
  ['سمير', 'محمد سمير', false],
  ['عبد الله', 'عبد الرحمن', false],
  ['عبد الله', 'عبد الرحمن عبد الله', false],
  ['Abdallah', 'Abdelrahman', false],
  ['Abdel Aziz', 'Abdel Rahman', false],
  ['Hassan', 'Hussein', false],
  ['Hana', 'Hany', false],
  ['Omar', 'Amr', false],
  ['يوسف', 'ياسين', false],
  ['', 'محمد', false],
  ['كريم سامي', 'Kareem Samy', true],
  ['محمد أنس سمير', 'Mohammed Samir', true],
  ['نور الدين', 'Noureldin', true],
  ['عبد العزيز مصطفى', 'Abdelaziz Mostafa', true],
  ['فاطمة صلاح', 'Fatimah Salah', true],
  ['هيثم ميخائيل', 'Haytham Michael', true],
  ['غادة جورج', 'Ghada George', true],
  ['شيماء قاسم', 'Shaimaa Kassem', true],
  ['آية', 'Aya', true],
  ['إلهام السيد', 'Elham Elsayed', true],
  ['هدى سامي', 'Karim Samy', false],
  ['يوسف', 'Yasmin', false],
  ['حسن سامي', 'Hussein Samy', false],
  ['محمد سامي', 'Mahmoud Samy', false],
  ['أيمن سامي', 'Mona Samy', false],
  ['أميرة سامي', 'Amir Samy', false],
  ['عمرو سامي', 'Omar Samy', false],
  ['عمرو سامي', 'Amr Samy', true],
  ['منة الله سامي', 'Mennatallah Samy', true],
  ['يحيى سامي', 'Yehia Samy', true],
  ['Hassan Ali Ibrahim', 'Hassan Omar Ibrahim', false],
  ['رنا سامي', 'Rania Samy', false],
  ['ندى', 'Nadia', false],
  ['عمر سامي', 'Amir Samy', false],
  ['كرم', 'Karim', false],
  ['كارم', 'Karim', true],
  ['صلاح', 'Saleh', false],
  ['هانى', 'Hana', false],
  ['هالة', 'Tala', false],
  ['Malak', 'Malek', false],
  ['Bassam', 'Bassem', false],
  ['Moataz', 'Motaz', true],
  ['Fatma', 'Fatima', true],
  ['Menna Allah', 'Mennatullah', true],
  ['دانيال', 'Daniel', true],
  ['جورج حياة', 'George Hayat', true],
  ['محمد أبو العينين', 'Mohamed Aboul Enein', true],
  ['أحمد أبو علي', 'Ahmed Abo Ali', true],
  ['محمد أبو النجا', 'Mohamed Aboulnaga', true],
  ['منى أبو ليلى', 'Mona Abou Leila', true],
])('%s and %s may be one name: %s', (a, b, answer) => {
  expect([mayBeOneName(a, b), mayBeOneName(b, a)]).toEqual([answer, answer]);
});

test('whoever they are and however they are written, children are told apart by the rule', () => {
  const random = createRandom('families');
  const spellings = [
    ['محمد', 'مُحمَّد', 'محـمد', 'Mohamed', 'Muhammad'],
    ['محمود', 'Mahmoud'],
    ['حسن', 'Hassan'],
    ['حسين', 'Hussein', 'Hussain'],
    ['أحمد', 'احمد', 'Ahmed'],
    ['عبد الرحمن', 'عبدالرحمن', 'Abdel Rahman', 'Abd El-Rahman', 'Abdelrahman'],
    ['عبد الله', 'عبدالله', 'Abdallah', 'Abdullah'],
    ['نور الدين', 'نورالدين', 'Nour El Din', 'Noureldin'],
    ['أبو بكر', 'ابوبكر', 'Abu Bakr', 'Aboubakr'],
    ['منة الله', 'منةالله', 'منه الله', 'Menna Allah'],
    ['السيد', 'سيد', 'El Sayed', 'Elsayed'],
    ['يحيى', 'يحيي', 'Yahia', 'Yehia'],
    ['هدى', 'هدي', 'Hoda'],
    ['سمير', 'Samir', 'Sameer'],
  ];
  const ways = [
    (phone: string) => phone,
    (phone: string) => `+20 ${phone.slice(1, 3)} ${phone.slice(3)}`,
    (phone: string) => phone.replace(/\d/g, digit => '٠١٢٣٤٥٦٧٨٩'[Number(digit)] ?? ''),
  ];
  const [mothers, fathers, own] = ['01055500021', '01255500021', '01155500021'];

  /** Brothers, and cousins with the same grandfather: each is the places of his names. */
  function drawRelatives() {
    const [first = 0, second = 0, father = 0, uncle = 0, ...others] = random.shuffle([...spellings.keys()]);
    const rest = others.slice(0, 2);
    return [
      [first, father],
      [second, father],
      [first, second, father],
      [first, uncle],
    ].map(names => [...names, ...rest]);
  }

  function write([first = 0, ...others]: number[]) {
    const names = [first, ...others.filter(() => random.chance(0.7))];
    const isLatin = random.chance(0.3);
    const words = names.map(name =>
      random.pick(spellings[name]?.filter(word => /[a-z]/.test(word) === isLatin) ?? []),
    );
    const phones = random.shuffle([random.pick([mothers, fathers]), random.pick([own, null])]);
    const [phone, parentPhone] = phones.map(number => number && random.pick(ways)(number));
    return { names, phones, child: { fullName: words.join(' '), phone, parentPhone } };
  }

  const standsIn = (short: number[], long: number[]) =>
    short[0] === long[0] &&
    short.every((name, i) => i === 0 || long.indexOf(name) > long.indexOf(short[i - 1] ?? 0));

  for (let round = 0; round < 2000; round++) {
    const relatives = drawRelatives();
    const [a, b] = [write(random.pick(relatives)), write(random.pick(relatives))];
    const sharesPhone = a.phones.some(phone => phone && b.phones.includes(phone));
    const isOne = sharesPhone && (standsIn(a.names, b.names) || standsIn(b.names, a.names));
    expect([isSameChild(a.child, b.child), isSameChild(b.child, a.child)], JSON.stringify([a, b])).toEqual([
      isOne,
      isOne,
    ]);
  }
});

test('a name made to be compared for ever is compared at once', () => {
  expect(mayBeOneName('ها'.repeat(25), `${'hai'.repeat(15)}x`)).toBe(false);
});

test('a booking fills in what a known student lacks and overwrites nothing', async () => {
  const first = await make.student({ fullName: 'Ziad', phone: '01055500010', grade: 'First', email: null });
  const again = { fullName: 'Zeyad', phone: '+201055500010', grade: 'Second', email: 'ziad@family.test' };
  expect(await matchOrCreateStudent(db, caller, again)).toEqual({
    student: { ...first, email: again.email },
    gained: ['email'],
  });
});
