import { beforeEach, expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { ALPHA, BETA, startCentre } from '../../tests/support/centre.ts';

const START = '2026-03-01T10:00:00Z';
const { ground, api, make, query, hostOf } = await startCentre();

const setCentre = (changes: string) => query(`update tenants set ${changes} where id = $1`, [ALPHA]);
const addStudents = (count: number) => Promise.all(Array.from({ length: count }, () => make.student()));
const visibleStudents = async (tenantId = ALPHA) =>
  query(
    'select id from students where tenant_id = $1 and archived_for_vertical_switch_at is null order by id',
    [tenantId],
  );
const switchTo = (newVertical: string, confirmationText = 'switch mode') =>
  api.tenants.setVertical({ newVertical, confirmationText, reason: 'private' });

beforeEach(async () => {
  await ground.setClock(START);
  await query('truncate students, groups, subjects, teachers, products, activity_log cascade');
  await setCentre(`vertical = 'school', vertical_changed_at = null, vertical_changed_count = 0,
    vertical_unlimited_switching = false, created_at = '2026-01-01T00:00:00Z'`);
});

test('each wording keeps its own rows, and an established centre waits 30 days between switches', async () => {
  await addStudents(5);
  const [teacher, subject] = await Promise.all([make.teacher(), make.subject()]);
  await make.group({ teacherId: teacher.id, subjectId: subject.id });
  await make.row(schema.products, { name: 'مذكرة', archived: true });
  await make.student({ tenantId: BETA });
  const school = await visibleStudents();
  expect(await api.tenants.checkVerticalSwitchEligibility()).toMatchObject({
    freeWindow: false,
    daysSinceCreated: 59,
    archivePreview: { students: 5, groups: 1, subjects: 1, teachers: 1, products: 1 },
    restoreAvailable: false,
  });

  await expect(switchTo('academic', '  ')).rejects.toMatchObject({ code: 'CONFIRMATION_REQUIRED' });
  const change = { from: 'school', to: 'academic', archivedRows: 9, restoredRows: 0 };
  expect(await switchTo(' Academic ')).toEqual({ changed: true, ...change, cooldownStarted: true });
  expect(await query('select metadata from activity_log')).toEqual([
    { metadata: { ...change, unlimited: false, freeWindow: false } },
  ]);
  expect(await visibleStudents()).toEqual([]);
  expect(await visibleStudents(BETA)).toHaveLength(1);

  // With one student, switching is free again, but only after the running cooldown.
  await addStudents(1);
  await ground.setClock('2026-03-31T09:00:00Z');
  await expect(switchTo('school')).rejects.toMatchObject({
    code: 'VERTICAL_COOLDOWN_ACTIVE',
    details: { daysLeft: 1 },
  });
  await ground.setClock('2026-03-31T11:00:00Z');
  expect(await switchTo('school', '')).toMatchObject({
    archivedRows: 1,
    restoredRows: 9,
    cooldownStarted: false,
  });
  expect(await visibleStudents()).toEqual(school);
  expect(await api.tenants.getVertical()).toMatchObject({
    vertical: 'school',
    changedAt: null,
    changedCount: 2,
  });
});

test.each([
  ['a centre in its first week', `created_at = '2026-02-25T00:00:00Z'`, 5],
  ['a test account', `vertical_unlimited_switching = true, vertical_changed_at = '${START}'`, 0],
])('%s switches without phrase and cooldown', async (_, changes, archivedRows) => {
  await addStudents(5);
  await setCentre(changes);
  expect(await switchTo('academic', '')).toMatchObject({
    changed: true,
    archivedRows,
    cooldownStarted: false,
  });
  expect(await visibleStudents()).toHaveLength(5 - archivedRows);
});

test('nobody adds a hidden student again, and an import finds no hidden subject', async () => {
  const student = { fullName: 'سلمى رضا', phone: '01001234567' };
  const subject = await make.subject({ name: 'فيزياء' });
  const { name: semester } = await make.semester({ name: 'الترم الأول' });
  await api.students.create(student);
  await switchTo('academic');

  await expect(api.students.create(student)).rejects.toMatchObject({ code: 'STUDENT_IDENTITY_TAKEN' });

  const group = { name: 'أ', capacity: '20', subject: subject.name, semester };
  const unknown = [{ rowNum: 2, message: 'Unknown subject: "فيزياء"' }];
  expect(await api.bulkImport.groups({ rows: [group] })).toMatchObject({ failures: unknown });
});

test('of two switches at once, the second finds the work done', async () => {
  await addStudents(2);
  const replies = await ground.database.db.transaction(async db => {
    await db.select().from(schema.tenants).for('no key update');
    const both = [switchTo('academic'), switchTo('academic')];
    await expect.poll(ground.database.countWaiting).toBe(2);
    return both;
  });
  expect(await Promise.all(replies)).toContainEqual({ changed: false, alreadyOnVertical: true });
  expect(await visibleStudents()).toEqual([]);
  expect(await api.tenants.getVertical()).toMatchObject({ vertical: 'academic', changedCount: 1 });
});

test('only the owner switches, and only to a wording that there is', async () => {
  await query(
    `insert into user_permissions (user_id, permission_key, allowed)
     select id, 'tenants.manage', true from "user" where email = 'admin@alpha.test'`,
  );
  const admin = await hostOf('admin@alpha.test');
  await expect(admin.api.tenants.setVertical({ newVertical: 'academic' })).rejects.toMatchObject({
    code: 'FORBIDDEN',
  });
  await expect(switchTo('college')).rejects.toMatchObject({
    message: 'newVertical must be "school" or "academic"',
  });
});
