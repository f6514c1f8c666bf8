import { expect, test } from 'vitest';
import { compareNames } from '../../../common/names.ts';
import { schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { ALPHA, BETA, startCentre } from '../../../tests/support/centre.ts';
import { matchOrCreateStudent } from './match.ts';
import { phonesToTake } from './phones-of-request.ts';
import { findKnownStudent, findKnownStudents } from './same-child.ts';

const { ground, make } = await startCentre({ user: null });
const { db } = ground.database;
const caller = { user: { tenantId: ALPHA } };

test('a child is known by a phone in common and his name, and where letters leave a doubt, it is told', async () => {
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
  await make.student({ fullName: 'يوسف خالد علي', ...phones(null, '01255500015') });
  await make.student({ fullName: '3- زينة علي', ...phones(null, null) });
  await make.student({ fullName: '٤ـ زينة علي حسن', ...phones(null, '01255500016') });
  const older = make.earlier.studentWithoutNormalizedPhones;
  await older({ fullName: 'قديم', ...phones('+20 105 550 0007', '٠١٢٥٥٥٠٠٠٠٧') });
  const edited = { phone: '01055500011', phoneNormalized: '+201055500011' };
  await older({ fullName: 'نادر', parentPhone: '0125 550 0011', ...edited });
  await older({ fullName: 'أسماء', ...phones(null, '') });
  await older({ fullName: 'جنى', ...phones(null, '966501234567') });

  type Case = [
    name: string,
    own: string | null,
    household: string | null,
    known?: string,
    inDoubt?: string[],
  ];
  const cases: Case[] = [
    ['Only Child', '+20 105 550 0001', '01299900001', 'Only'],
    ['Only Child', null, '01255500001', 'Only'],
    ['Karim', '01055500001', '01255500001'],
    ['أي اسم', '01055500001', '01255500001', undefined, ['Only']],
    ['HALA', '01055500002', null, 'Hala'],
    ['Hoda', '01055500002', null],
    ['هالة', '01055500002', null, undefined, ['Mona', 'Hala', 'Hàla']],
    ['احمد', '+201255500003', '01255500003', 'أحمد'],
    ['احمد', '01055500009', '+201255500003', 'أحمد'], // now with a phone of his own
    ['هدى', '01255500003', '01099900003'], // his sister
    ['مني', null, '+20 125 550 0003', 'منى'],
    ['منى', '01055500009', '01255500003', 'منى'],
    ['', '01055500001', '01255500001'],
    ['ليلى', '01055500004', '01255500004'], // the stored student has no name
    ['omar', '', null, 'Omar'],
    ['جودي سامي', '01055500005', '01255500005'], // both have their mother's phone
    ['ادم سامي محمود', '01055500005', '01255500005', 'آدم سامي'],
    ['عبد اللہ فؤاد', '01055500006', null, 'عبد الله فؤاد'],
    ['عبد الرحمن فؤاد علي', '01055500006', '01255500006', 'عبدالرحمن فؤاد'],
    ['Abdallah Fouad', '01055500006', null, undefined, ['عبد الله فؤاد', 'عبدالرحمن فؤاد']],
    ['محمد', null, '01255500008', undefined, ['محمد أنس سمير', 'محمد زياد']],
    ['محمد سمير', null, '01255500008', 'محمد أنس سمير'],
    ['محمد زياد', '01055500008', '01255500008', 'محمد زياد'],
    ['محمد عمر', '01055500008', '01255500008'],
    ['محمود عمر', null, '01255500012', undefined, ['محمد', 'محمد عمر']],
    ['يوسف خالد النجار', null, '01255500015', undefined, ['يوسف خالد علي']],
    ['مريم خالد علي', null, '01255500015'],
    ['قديم', '01055500007', '01255500007', 'قديم'],
    ['قديم محمد', '01055500007', null, 'قديم'],
    ['نادر', null, '01255500011', 'نادر'],
    ['اسماء', null, null, 'أسماء'],
    ['زينة علي', null, null, '3- زينة علي'],
    ['زينة حسن', null, '01255500016', '٤ـ زينة علي حسن'],
    ['جنى', null, '966501234567', 'جنى'],
    ['جنى', '+966501234567', null, 'جنى'],
  ];
  const children = cases.map(([fullName, phone, parentPhone]) => ({ fullName, phone, parentPhone }));
  const found = await findKnownStudents(db, caller, children);
  const told = found.map(({ known, inDoubt }) => [known[0]?.fullName, inDoubt.map(one => one.fullName)]);
  expect(told).toEqual(cases.map(([, , , known, inDoubt = []]) => [known, inDoubt]));
  // Searched one at a time, the children must give the same results.
  for (const [i, child] of children.entries()) {
    expect(await findKnownStudent(db, caller, child)).toEqual(found[i]);
  }
  const sister = { fullName: 'Only Child', phone: '01055500001', gender: 'female' } as const;
  expect(await findKnownStudent(db, caller, sister)).toMatchObject({
    known: [],
    inDoubt: [{ fullName: 'Only' }],
  });
});

test('the same name in the same grade or one beside it leaves a doubt from three names on, even without a phone in common', async () => {
  const [fathers, mothers] = ['01255500021', '01155500021'];
  const [grade, beside, other] = ['تالتة ثانوي', 'تانية ثانوي', 'أولى ثانوي'];
  for (const name of [other, beside, grade]) await make.row(schema.grades, { name });
  const stored = { fullName: 'عبد الرحمن نور الدين علي حسن', phone: null, parentPhone: fathers, grade };
  const { id } = await make.student(stored);
  const cases: [child: Partial<Student>, isInDoubt: boolean][] = [
    [{ parentPhone: mothers }, true],
    [{ parentPhone: null }, true],
    [{ fullName: 'عبدالرحمن نورالدين على', parentPhone: mothers }, true],
    [{ fullName: 'عبد الرحمن نور الدين علي الحسن', parentPhone: mothers }, true],
    [{ fullName: 'عبد الرحمن نور الدين علي سمير', parentPhone: mothers }, false],
    [{ fullName: 'عبد الرحمن نور الدين', parentPhone: mothers }, false],
    [{ fullName: 'عبد الرحمن نور الدين حسن', parentPhone: mothers }, false],
    [{ fullName: 'عبد الله نور الدين علي', parentPhone: mothers }, false],
    [{ parentPhone: mothers, grade: beside }, true],
    [{ parentPhone: mothers, grade: other }, false],
    [{ parentPhone: mothers, grade: null }, false],
  ];
  for (const [child, isInDoubt] of cases) {
    const { known, inDoubt } = await findKnownStudent(db, caller, { ...stored, ...child });
    expect([known, inDoubt.map(one => one.id)], JSON.stringify(child)).toEqual([[], isInDoubt ? [id] : []]);
  }
});

test('for a booking, students without a grade are in doubt if they have the whole name, unless all numbers differ', async () => {
  const [old, fathers] = ['01055500031', '01255500031'];
  const stored = { fullName: 'عبد الرحمن طارق سامي', phone: old, parentPhone: null, grade: null };
  const [oneNumber, twoNumbers] = [
    await make.student(stored),
    await make.student({ ...stored, grade: '', parentPhone: fathers }),
  ];
  await make.student({ ...stored, phone: null, parentPhone: fathers, grade: 'أولى ثانوي' });
  await make.student({ ...stored, fullName: 'عبد الرحمن طارق' });
  const booked = { fullName: 'عبدالرحمن طارق سامى', phone: '01155500031' };
  const cases: [child: Partial<Student>, inDoubt: Student[]][] = [
    [{}, [oneNumber, twoNumbers]],
    [{ grade: 'تالتة ثانوي' }, [oneNumber, twoNumbers]],
    [{ parentPhone: '01155500032' }, [oneNumber]],
    [{ fullName: 'عبد الرحمن طارق سامي علي' }, []],
    [{ fullName: 'عبد الرحمن طارق' }, []],
  ];
  for (const [child, inDoubt] of cases) {
    const found = await findKnownStudent(db, caller, { ...booked, ...child });
    expect(found, JSON.stringify(child)).toEqual({ known: [], inDoubt });
  }
  expect(await findKnownStudents(db, caller, [booked])).toEqual([{ known: [], inDoubt: [] }]);
});

test('in the booked group, other spellings in English letters leave a doubt, even without a phone in common', async () => {
  const { id: groupId } = await make.group();
  const seated = await make.student({
    fullName: 'Yousef Ahmad Abd El-Rahman Kamal',
    parentPhone: '01255500041',
  });
  await make.enrolment({ groupId, studentId: seated.id });
  const cases: [fullName: string, isInDoubt: boolean][] = [
    ['Youssef Ahmed Abdelrahman', true],
    ['Yousif Ahmad Abdulrahman Kamaal', true],
    ['Yousef Ahmad Abdelrahman Hassan', false],
    ['Youssef Ahmed', false],
    ['Youssef Hamed Abdelrahman', false],
    ['Youssef Mohamed Abdelrahman', false],
    ['Yasseen Ahmed Abdelrahman', false],
  ];
  for (const [fullName, isInDoubt] of cases) {
    const child = { fullName, parentPhone: '01155500041' };
    const inGroup = await findKnownStudent(db, caller, child, groupId);
    expect(inGroup, fullName).toMatchObject({ known: [], inDoubt: isInDoubt ? [{ id: seated.id }] : [] });
    expect(await findKnownStudent(db, caller, child)).toEqual({ known: [], inDoubt: [] });
  }
});

test('of a child’s two records the one with the same phones comes first, then the oldest', async () => {
  const [own, parentPhone] = ['01055500022', '01255500022'];
  const older = await make.student({ fullName: 'ريم', phone: null, parentPhone });
  const newer = await make.student({ fullName: 'ريم', phone: own, parentPhone });
  const cases: [phone: string | null, found: Student[]][] = [
    [own, [newer, older]],
    [null, [older, newer]],
    ['01055500023', [older, newer]],
  ];
  for (const [phone, found] of cases) {
    const { known } = await findKnownStudent(db, caller, { fullName: 'ريم سامي', phone, parentPhone });
    expect(known).toEqual(found);
  }
});

test.each([
  ['أحمد', 'احمد سامي', 'same'],
  ['عبد الله', 'عبدالله', 'same'],
  ['محمد سمير', 'محمد أنس سمير', 'same'],
  ['أحمد نور الدين', 'احمد نورالدين على', 'same'],
  ['منةالله', 'منة الله سامي', 'same'],
  ['Ezzeldin', 'Ezz El Din Samy', 'same'],
  ['Ziad Ali', 'Zeyad Aly', 'unsure'],
  ['Mohamed', 'Muhammad Samir', 'unsure'],
  ['Abd El-Rahman', 'Abdulrahman Adel', 'unsure'],
  ['Hagar', 'Hajar', 'unsure'],
  ['Laila H.', 'Laila Hassan', 'unsure'],
  ['Nadine Osman', 'Nadeen Othman', 'unsure'],
  ['Nour El Din Ali', 'Noureldine', 'unsure'],
  ['محمد سيد على', 'محمد السيد', 'unsure'],
  ['شيماء أبو زيد', 'شيما ابوزيد', 'unsure'],
  ['عمر سامي', 'عمرو سامي', 'unsure'],
  ['منى', 'Menna', 'unsure'],
  ['هدى سامي', 'Karim Samy', 'unsure'],
  ['محمد أنس', 'محمد زياد', 'other'],
  ['محمد سمير أنس', 'محمد أنس سمير', 'other'],
  ['أحمد سمير 1', 'أحمد سمير 2', 'other'],
  ['سمير', 'محمد سمير', 'other'],
  ['عبد الله', 'عبد الرحمن عبد الله', 'other'],
  ['Abd El Aziz', 'Abd El Rahman Abd El Aziz', 'other'],
  ['Karim Samy', 'Hoda Samy', 'other'],
])('%s and %s: %s', (a, b, answer) => {
  expect([compareNames(a, b), compareNames(b, a)]).toEqual([answer, answer]);
});

test('a child is never taken for a relative, and never for a stranger, however they are written', () => {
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

  /** Brothers, and cousins with the same grandfather. Each name is a list of positions in `spellings`. */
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
    return { names, isLatin, fullName: words.join(' ') };
  }

  const standsIn = (short: number[], long: number[]) =>
    short[0] === long[0] &&
    short.every((name, i) => i === 0 || long.indexOf(name) > long.indexOf(short[i - 1] ?? 0));

  for (let round = 0; round < 2000; round++) {
    const relatives = drawRelatives();
    const [a, b] = [write(random.pick(relatives)), write(random.pick(relatives))];
    const isOne = standsIn(a.names, b.names) || standsIn(b.names, a.names);
    const answer = compareNames(a.fullName, b.fullName);
    const wrong = isOne ? 'other' : 'same';
    expect(answer, JSON.stringify([a, b])).not.toBe(wrong);
    if (a.isLatin !== b.isLatin) expect(answer).toBe('unsure');
  }
});

test('a name made to be compared for ever is compared at once', () => {
  expect(compareNames('ها '.repeat(5000), `${'hai '.repeat(5000)}x`)).toBe('unsure');
});

test('a booking fills in what a known student lacks, overwrites nothing, and shows him again', async () => {
  const first = await make.student({ fullName: 'Ziad', phone: '01055500010', grade: 'First', email: null });
  const again = { fullName: 'Ziad Ali', phone: '+201055500010', grade: 'Second', email: 'ziad@family.test' };
  expect(await matchOrCreateStudent(db, caller, again)).toEqual({
    student: { ...first, email: again.email },
    gained: ['email'],
    inDoubt: [],
  });
  const { id } = await make.student({ fullName: 'Hana', phone: '01055500014', email: 'hana@example.com' });
  const real = { fullName: 'Hana', phone: '01055500014', email: 'hana@family.test' };
  expect(await matchOrCreateStudent(db, caller, real)).toMatchObject({
    student: { id, email: real.email },
    gained: ['email'],
  });
  await make.student({ fullName: 'Lina', phone: '01055500013', archivedForVerticalSwitchAt: new Date() });
  const { student } = await matchOrCreateStudent(db, caller, { fullName: 'Lina', phone: '01055500013' });
  expect(student.archivedForVerticalSwitchAt).toBeNull();
});

test('a student whom staff choose gets the booking’s phone, unless he would become the double of another', async () => {
  const [fullName, parentPhone] = ['محمد شادي', '+201255500016'];
  const chosen = await make.student({ fullName, phone: null, parentPhone });
  await make.student({ fullName, phone: '01055500016', parentPhone });
  const book = (phone: string) =>
    matchOrCreateStudent(db, caller, { fullName: 'Mohamed Shady', phone, parentPhone }, known =>
      known.find(({ id }) => id === chosen.id),
    );
  expect(await book('+201055500016')).toMatchObject({ student: chosen });
  const phone = '+201055500017';
  expect(await book(phone)).toMatchObject({ student: { id: chosen.id, phone, phoneNormalized: phone } });
});

test('without the request’s address, a university’s student takes its phone only if he has none', async () => {
  await ground.database.query(`update tenants set vertical = 'academic'`);
  const [own, booked] = ['+201055500051', '+201055500052'];
  for (const [fullName, stored, kept] of [
    ['Omar Tarek Samy', own, own],
    ['Ziad Tarek Samy', null, booked],
  ] as const) {
    await make.student({ fullName, phone: stored, parentPhone: null });
    const wish = { fullName, phone: booked, parentPhone: null };
    const { student } = await matchOrCreateStudent(db, caller, wish, ([known]) => known, null, false);
    expect(student).toMatchObject({ fullName, phone: kept });
  }
});

test.each<[which: string, isAcademic: boolean, stored: string, booked: string, kept: string]>([
  ['a child keeps the parent’s', false, '- 2', '1 3', '1 2'],
  ['a child keeps his own', false, '1 0', '4 3', '1 3'],
  ['a student’s new one replaces the old', true, '1 2', '4 3', '4 2'],
  ['a student’s stands in the parent’s field', true, '1 2', '- 4', '4 2'],
  ['a student’s is the parent’s', true, '1 2', '- 2', '1 2'],
  ['a student’s only one is replaced', true, '1 -', '4 3', '4 3'],
  ['a student’s only one stands in both fields', true, '1 1', '- 4', '- 4'],
  ['a student’s only one isn’t new', true, '1 -', '- 1', '1 -'],
])('of phones in a request, %s', (_, isAcademic, stored, booked, kept) => {
  const phonesOf = (typed: string) => {
    const [phone, parentPhone] = typed
      .split(' ')
      .map(digit => (digit === '-' ? null : digit === '0' ? '01000000000' : `0101234567${digit}`));
    return { phone, parentPhone } as Record<'phone' | 'parentPhone', string | null>;
  };
  const student = phonesOf(stored);
  expect({ ...student, ...phonesToTake(student, phonesOf(booked), isAcademic) }).toEqual(phonesOf(kept));
});
