import { afterEach, expect, test, vi } from 'vitest';
import { schema } from '../../db/client.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';
import { PATIENCE_MS } from '../../tests/support/patience.ts';
import type { ImportMethod } from '../lib/import/recognize.ts';

const { ground, api, make, query, hostOf } = await startCentre();

afterEach(() =>
  query('truncate students, groups, subjects, teachers, grades, semesters, activity_log cascade'),
);

const logged = () => query("select action, description from activity_log where action like '%.import'");

/** Imports the rows, and expects those with a `refusal` to be refused with it. Returns how many were imported. */
async function importing(method: ImportMethod, cases: [row: Record<string, string>, refusal?: unknown][]) {
  const { successCount, failures } = await api.bulkImport[method]({ rows: cases.map(([row]) => row) });
  expect(failures.toSorted((a, b) => a.rowNum - b.rowNum)).toMatchObject(
    cases.flatMap(([, message], i) => (message ? [{ rowNum: i + 2, message }] : [])),
  );
  return successCount;
}

test('every student is kept or refused on his own, whatever stands around him', async () => {
  await make.student({ fullName: 'Old Friend', phone: null, parentPhone: null });
  const duplicate = 'Duplicate student (same name + phone)';
  const count = await importing('students', [
    [{ full_name: ' علي حسن ', phone: '0100 123 4567' }],
    [{ full_name: 'ع' }, 'full_name is required (min 2 chars)'],
    [{ full_name: 'old friend' }, duplicate],
    [{ full_name: 'منى', parent_phone: 'لا يوجد' }, 'parent_phone has invalid format'],
    ...Array.from({ length: 600 }, (_, n): [Record<string, string>] => [{ fullName: `طالب ${n}` }]),
    [{ full_name: 'هدى', notes: 'x'.repeat(20_001) }, 'A cell holds too long a text'],
    [{ full_name: 'no\0text' }, expect.stringContaining('refused')],
    [{ full_name: 'علي حسن', phone: '0100 123 4567' }, duplicate],
    [{ full_name: 'سارة' }],
    [{ full_name: 'سارة' }, duplicate],
  ]);
  expect(count).toBe(602);
  expect(await query('select from students')).toHaveLength(603);
  expect(await query("select phone_normalized from students where full_name = 'علي حسن'")).toEqual([
    { phone_normalized: '+201001234567' },
  ]);
  expect(await logged()).toEqual([{ action: 'student.import', description: 'Bulk-imported 602 students' }]);
});

test('teachers get a portrait of their gender, and an e-mail belongs to one of them', async () => {
  await importing('teachers', [
    [{ name: 'هالة', email: 'Hala@x.eg', gender: 'Female', commission: '40.0' }],
    [{ commission: '150' }, 'commission must be a number between 0 and 100'],
    [{ name: 'هالة', email: 'hala@x.eg' }, expect.stringContaining('uniq_teachers_email_per_tenant')],
    [{ name: 'هالة', email: 'hala@x' }, 'email has invalid format'],
    [{ name: 'هالة', gender: 'mixed' }, "gender must be 'male' or 'female'"],
    [{ name: 'سامي' }],
  ]);
  expect(await api.teachers.list()).toMatchObject([
    { commission: null, imagePath: expect.stringMatching(/^bundled:teacher-avatars\/Male [1-3]\.webp$/) },
    {
      email: 'hala@x.eg',
      commission: '40',
      commissionType: 'percent',
      imagePath: expect.stringContaining('Female'),
    },
  ]);
});

test('names are looked up in the centre, and of namesakes the one in use is meant', async () => {
  const teacher = await make.teacher({ name: 'Adel' });
  await make.teacher({ name: 'adel', active: false });
  await make.teacher({ name: 'adel', archivedForVerticalSwitchAt: new Date() });
  await make.teacher({ name: 'Stranger', tenantId: BETA });
  const { name: semester } = await make.semester();

  await importing('subjects', [
    [{ name: 'Algebra', teachers: ' ADEL ;' }],
    [{ name: 'Physics', teachers: 'Adel;; Stranger;X' }, 'Unknown teacher: "Stranger"; Unknown teacher: "X"'],
    [{ name: 'Twice', teachers: 'Adel;adel' }, expect.stringContaining('subject_teachers')],
  ]);
  expect(await api.subjects.list()).toMatchObject([
    { name: 'Algebra', assignedTeachers: [{ id: teacher.id }] },
  ]);

  const group = { name: 'A', capacity: '20.0', subject: 'algebra', teacher: 'adel', semester };
  await importing('groups', [
    [group],
    [{ ...group, capacity: '' }, 'capacity must be a positive integer'],
    [{ ...group, capacity: '3000000000' }, expect.stringContaining('22003')],
    [{ ...group, subject: 'Physics', semester: '' }, 'Unknown subject: "Physics"'],
    [{ ...group, teacher: '', semester: '' }, 'semester is required'],
    [{ ...group, status: 'archived' }, "status must be 'active' or 'inactive'"],
  ]);
  expect(await api.groups.list()).toMatchObject([{ capacity: 20, teacherId: teacher.id, gender: 'mixed' }]);

  const { id: branchId } = await make.row(schema.branches, { name: 'Dokki' });
  await api.bulkImport.groups({ rows: [{ ...group, name: 'B' }], branchId });
  await api.bulkImport.students({ rows: [{ full_name: 'Hala' }], branchId });
  expect(await api.groups.list({ branchId })).toMatchObject([{ name: 'B' }]);
  expect(await api.students.list({ branchId })).toMatchObject([{ fullName: 'Hala' }]);
});

test('a subject that shares its name is named with its grade or code', async () => {
  const { name: semester } = await make.semester();
  const second = await make.subject({ name: 'أحياء', level: 'الصف الثاني' });
  await make.subject({ name: 'أحياء', level: 'الصف الأول', status: 'inactive' });
  await make.subject({ name: 'أحياء', level: 'الصف الثالث', status: 'archived' });
  const group = { name: 'أ', capacity: '20', semester };
  await importing('groups', [
    [
      { ...group, subject: 'أحياء' },
      'Several subjects are called "أحياء": أحياء (الصف الثاني) · أحياء (الصف الأول)',
    ],
  ]);

  const typed = { ...group, subject: 'احياء (الصف التانى)' };
  const named = { ...group, subject: 'احياء(الصف الثانى)' };
  const rows = [typed, named, { ...group, name: 'ب', subject: 'آحياء' }];
  const recognize = () => api.bulkImport.recognize({ method: 'groups', rows });
  const [unknown, spelt, vague] = (await recognize()).rows;
  await importing('groups', [
    [unknown?.values ?? {}, 'Unknown subject: "احياء (الصف التانى)"'],
    [spelt?.values ?? {}],
    [vague?.values ?? {}, expect.stringContaining('Several subjects')],
  ]);
  expect(await api.groups.list()).toMatchObject([{ subjectId: second.id }]);
  expect((await recognize()).rows).toMatchObject([{ isKnown: false }, { isKnown: true }, {}]);

  const physics = [
    { level: 'First', courseCode: 'PHYS101' },
    { level: 'First', courseCode: 'PHYS151' },
    { level: 'First' },
    { level: 'Second', courseCode: 'PHYS201' },
  ];
  await make.subject({ name: 'Physics', level: 'First', courseCode: 'phys101' }); // entered twice
  const ids = [];
  for (const course of physics) ids.push((await make.subject({ name: 'Physics', ...course })).id);
  const names = ['(PHYS101)', '(PHYS151)', '(First · —)', '(Second)'].map(end => `Physics ${end}`);
  const ofPhysics = (subject: string) => ({ ...group, name: subject, subject });
  await importing('groups', [
    [ofPhysics('Physics'), `Several subjects are called "Physics": ${names.join(' · ')}`],
    [ofPhysics('Physics (First)'), expect.stringContaining(names.slice(0, 3).join(' · '))],
    ...names.map((name): [Record<string, string>] => [ofPhysics(name)]),
  ]);
  const stored = new Map((await api.groups.list()).map(({ name, subjectId }) => [name, subjectId]));
  expect(names.map(name => stored.get(name))).toEqual(ids);
});

test('of two teachers with one name, none is taken for the other', async () => {
  const { name: semester } = await make.semester();
  const { name: subject } = await make.subject();
  for (const active of [true, true, false]) await make.teacher({ name: 'أحمد علي', active });
  const group = { name: 'أ', capacity: '20', semester, subject };
  const refusal = 'Several teachers are called "أحمد علي"';
  await importing('groups', [[{ ...group, teacher: 'أحمد علي' }, refusal], [group]]);
  await importing('subjects', [[{ name: 'جبر', teachers: 'أحمد علي' }, refusal]]);
});

test('two desks that import a long list in opposite orders don’t block each other', async () => {
  const rows = Array.from({ length: 1200 }, (_, n) => ({ full_name: `طالب ${n}` }));
  const second = await hostOf('admin@alpha.test');
  const start = performance.now();
  const results = await Promise.all([
    api.bulkImport.students({ rows }),
    second.api.bulkImport.students({ rows: rows.toReversed() }),
  ]);
  expect(performance.now() - start).toBeLessThan(10_000);
  expect(results.map(({ successCount }) => successCount).sort()).toEqual([0, 1200]);
});

test('a long import that is under way is hidden with the rest when the centre switches its wording', async ({
  onTestFinished,
}) => {
  onTestFinished(() => ground.database.delay(0));
  const rows = Array.from({ length: 1200 }, (_, n) => ({ full_name: `طالب ${n}` }));
  await api.bulkImport.students({ rows: rows.splice(0, 1) });
  ground.database.delay(100);
  const importing = api.bulkImport.students({ rows });
  const turn = "select from center_settings where key = 'turn_import' for update skip locked";
  const begins = vi.waitFor(async () => expect(await query(turn)).toEqual([]), { timeout: PATIENCE_MS });
  await Promise.race([begins, importing]);
  await api.tenants.setVertical({ newVertical: 'academic', confirmationText: 'x' });
  expect(await importing).toMatchObject({ successCount: 1199 });
  expect(await query('select from students where archived_for_vertical_switch_at is null')).toEqual([]);
  await api.tenants.setVertical({ newVertical: 'school', confirmationText: 'x' });
});

test('before an import the rows that are there are known, and names in any spelling', async () => {
  const recognize = async (method: ImportMethod, rows: Record<string, string>[], branchId?: string) => {
    const answer = await api.bulkImport.recognize({ method, rows, branchId });
    return { ...answer, known: answer.rows.map(row => row.isKnown) };
  };
  const { id: branchId } = await make.row(schema.branches, { name: 'Maadi' });
  await make.row(schema.grades, { name: 'تانية ثانوي' });
  await make.semester({ name: 'الترم الأول' });
  const teachers = [
    { name: 'إيمان  علي', phone: '01001234567', gender: 'female', commission: '40' },
    { name: 'أمل', email: 'amal@x.eg' },
    { name: 'آمل' },
  ];
  await api.bulkImport.teachers({ rows: teachers });
  const subjects = [
    { name: 'فيزياء', level: 'تانيه ثانوى', teachers: 'ايمان على;امل;آمل' },
    { name: 'جبر', level: 'رابعة', teachers: '' },
  ];
  const spelt = await recognize('subjects', subjects);
  expect(spelt).toMatchObject({
    rows: [{ values: { level: 'تانية ثانوي', teachers: 'إيمان  علي;امل;آمل' } }, {}], // امل can be either teacher
    known: [false, false],
    unknownLevels: ['رابعة'],
  });
  const stored = { ...spelt.rows[0]?.values, teachers: 'إيمان  علي;آمل' };
  await api.bulkImport.subjects({ rows: [stored] });
  expect(await recognize('subjects', [stored, { ...stored, level: 'رابعة' }])).toMatchObject({
    known: [true, false],
  });

  const group = {
    name: 'أ',
    capacity: '20',
    subject: 'فيزياء',
    teacher: 'ايمان على',
    semester: 'الترم الاول',
  };
  const [first] = (await recognize('groups', [group])).rows;
  expect(await api.bulkImport.groups({ rows: [first?.values ?? {}], branchId })).toMatchObject({
    successCount: 1,
  });
  expect(await recognize('groups', [group, { ...group, teacher: '' }], branchId)).toMatchObject({
    known: [true, false],
  });
  const { id: other } = await make.row(schema.branches, { name: 'Giza' });
  expect(await recognize('groups', [group], other)).toMatchObject({ known: [false] });

  await api.bulkImport.students({ rows: [{ full_name: 'أحمد سمير', phone: '01112345678' }] });
  expect(
    await recognize('students', [
      { full_name: 'احمد  سمير', phone: '+201112345678', grade: 'تانية ثانوي' },
      { full_name: 'احمد سمير', phone: '01112345679' },
    ]),
  ).toMatchObject({ known: [true, false], unknownLevels: [] });
});

test('students who may exist already are named, and only added on purpose', async () => {
  const phone = '01001234567';
  await make.student({ fullName: 'شيماء محمد', phone: null, parentPhone: phone });
  await make.student({ fullName: 'نور ماجد', phone: null, parentPhone: null });
  await make.teacher({ name: 'هالة منصور', commission: '40' });
  const peopleOf = async (method: ImportMethod, rows: Record<string, string>[]) =>
    (await api.bulkImport.recognize({ method, rows })).rows.map(row => row.people?.map(({ name }) => name));
  const rows: Record<string, string>[] = [
    { full_name: 'شيما محمد', parent_phone: phone },
    { full_name: 'شيماء محمد' },
    { full_name: 'شيماء محمد', phone: '01112345678' },
    { full_name: 'نور ماجد', phone },
    { full_name: 'شيماء محمد', phone: '0100123456' },
    { full_name: 'شيماء محمد', phone: '+201001234576' },
  ];
  const [shaimaa, nour] = [['شيماء محمد'], ['نور ماجد']];
  expect(await peopleOf('students', rows)).toEqual([shaimaa, shaimaa, [], nour, shaimaa, shaimaa]);
  // The father's phone is stored, and another list has the mother's.
  const grade = 'أولى ثانوي';
  await make.student({ fullName: 'ملك هاني فؤاد', grade, phone: null, parentPhone: '01001234568' });
  const malak = { full_name: 'ملك هاني فؤاد علي', parent_phone: '01112345678' };
  for (const name of [grade, 'تانية ثانوي', 'تالتة ثانوي']) await make.row(schema.grades, { name });
  const inGrades = [grade, 'تانية ثانوي', 'تالتة ثانوي', ''].map(grade => ({ ...malak, grade }));
  expect(await peopleOf('students', inGrades)).toEqual([['ملك هاني فؤاد'], ['ملك هاني فؤاد'], [], []]);
  expect(await peopleOf('teachers', [{ name: 'هاله منصور', commission: '50' }, { name: 'هدى' }])).toEqual([
    ['هالة منصور'],
    undefined,
  ]);
});

test('a student who is in a sheet twice is recognised, with his other parent’s phone too', async () => {
  const repeats = async (method: ImportMethod, rows: Record<string, string>[]) =>
    (await api.bulkImport.recognize({ method, rows })).rows.map(row => row.repeats);
  const child = { full_name: 'منى علي', phone: '01001234567', parent_phone: '' };
  expect(
    await repeats('students', [
      child,
      { ...child, phone: '0100 123 4567', grade: 'أولى' },
      { ...child, phone: '' },
      { full_name: 'مني على', phone: '+201001234567' },
      { full_name: 'سارة علي', phone: '01001234567', parent_phone: '01001234567' },
      { full_name: 'سارة علي', phone: '', parent_phone: '01001234567' },
      { full_name: 'ملك هاني فؤاد', parent_phone: '01001234568', grade: 'أولى' },
      { full_name: 'ملك هاني فؤاد علي', parent_phone: '01112345678', grade: 'أولى' },
      { full_name: 'ملك هاني فؤاد', parent_phone: '01112345670', grade: 'تانية' },
      { full_name: 'ملك هاني النجار', parent_phone: '01001234568', grade: 'تانية' },
      { full_name: 'مالك هاني فؤاد', parent_phone: '01001234568', grade: 'أولى' },
      { full_name: 'أحمد محمد علي', phone: '01001234571', parent_phone: '01001234572', grade: 'أولى' },
      { full_name: 'أحمد محمد علي', phone: '01001234573', parent_phone: '01001234574', grade: 'أولى' },
    ]),
  ).toEqual([undefined, 0, undefined, 0, undefined, 4, undefined, 6, undefined, 6, ...Array(3)]);
  expect(
    await repeats('teachers', [
      { name: 'سامي', phone: '01001234567' },
      { name: 'سامى', email: 'sami@x.eg' },
      { name: 'سامي', phone: '01112345678' },
    ]),
  ).toEqual([undefined, 0, 0]);
});

test('rows that a failed commit discards are neither counted nor logged', async ({ onTestFinished }) => {
  await query('alter table subjects add constraint at_commit unique (name) deferrable initially deferred');
  onTestFinished(async () => void (await query('alter table subjects drop constraint at_commit')));
  expect(await api.bulkImport.subjects({ rows: [{ name: 'جبر' }, { name: 'جبر' }] })).toMatchObject({
    successCount: 0,
    failures: [{ rowNum: 2, message: expect.stringContaining('at_commit') }],
  });
  expect(await logged()).toEqual([]);
});

test('an import needs the permission to create, even an empty one', async () => {
  const teacher = await hostOf('teacher@alpha.test');
  await expect(teacher.api.bulkImport.teachers({ rows: [] })).rejects.toThrow(
    'Permission required: teachers.create',
  );
});
