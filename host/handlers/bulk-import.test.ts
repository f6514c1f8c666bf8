import { afterEach, expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';

const { api, make, query, hostOf } = await startCentre();

afterEach(() => query('truncate students, groups, subjects, teachers, activity_log cascade'));

const logged = () => query("select action, description from activity_log where action like '%.import'");

/** Imports rows that each carry the message that they must be refused with, and answers how many went in. */
async function importing(
  method: keyof typeof api.bulkImport,
  cases: [row: Record<string, string>, refusal?: unknown][],
) {
  const { successCount, failures } = await api.bulkImport[method]({ rows: cases.map(([row]) => row) });
  expect(failures.toSorted((a, b) => a.rowNum - b.rowNum)).toEqual(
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
      commissionType: 'none',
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

test('rows that a failed commit discards are neither counted nor logged', async ({ onTestFinished }) => {
  await query('alter table subjects add constraint at_commit unique (name) deferrable initially deferred');
  onTestFinished(async () => void (await query('alter table subjects drop constraint at_commit')));
  expect(await api.bulkImport.subjects({ rows: [{ name: 'جبر' }, { name: 'جبر' }] })).toEqual({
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
