import { afterEach, expect, test } from 'vitest';
import { asOneTransaction } from '../../db/connection.ts';
import { ALPHA, startCentre } from '../../tests/support/centre.ts';

const { ground, host, api, make, query, hostOf } = await startCentre();

afterEach(async () => {
  ground.control.answer('app-create-user', null);
  ground.control.answer('app-forgot-password', null);
  await query('delete from groups; delete from teachers');
});

const names = async (rows: Promise<{ name: string }[]>) => (await rows).map(row => row.name).sort();

test('the lists tell active, archived and parked teachers apart', async () => {
  const archivedForVerticalSwitchAt = new Date();
  await make.teacher({ name: 'active' });
  await api.teachers.archive((await make.teacher({ name: 'archived' })).id);
  await make.teacher({ name: 'parked', archivedForVerticalSwitchAt });
  await make.teacher({ name: 'both', active: false, archivedForVerticalSwitchAt });

  expect(await names(api.teachers.list())).toEqual(['active', 'archived']);
  expect(await names(api.teachers.listActive())).toEqual(['active']);
  expect(await names(api.teachers.listArchived())).toEqual(['archived', 'both']);
});

test('in a patch null clears and absent leaves alone; the commission type is always one of three', async () => {
  const record = {
    name: 'منى',
    commission_type: 'percent',
    commission: 12.5,
    academicTitle: 'أ.د',
    academic_title: 'x',
  };
  const { id, ...created } = await host.call('teachers.create', record);
  const kept = { name: 'منى', commissionType: 'percent', commission: '12.5' };
  expect(created).toMatchObject({ ...kept, academicTitle: 'أ.د', dashboardAccess: { status: 'no_email' } });
  expect(await api.teachers.update(id, { academicTitle: null })).toMatchObject({
    ...kept,
    academicTitle: null,
  });

  const invalid = { message: 'Invalid commission_type' };
  await expect(host.call('teachers.update', { id, patch: { commissionType: null } })).rejects.toMatchObject(
    invalid,
  );
  await expect(host.call('teachers.create', { name: 'x', commissionType: 'half' })).rejects.toMatchObject(
    invalid,
  );
});

test.for([
  ['teacher', 'teachers'],
  ['subject', 'subjects'],
] as const)(
  'a %s isn’t deleted if a group is being linked to it at the same moment',
  async ([kind, table]) => {
    const { id } = await make[kind]();
    const { refused } = await asOneTransaction(ground.database.url, async linking => {
      await linking.query(`insert into groups (tenant_id, name, ${kind}_id) values ($1, 'x', $2)`, [
        ALPHA,
        id,
      ]);
      const refused = expect(api[table].delete(id)).rejects.toMatchObject({
        message: `Cannot delete: ${kind} has groups`,
      });
      await expect.poll(ground.database.countWaiting).toBe(1);
      return { refused };
    });
    await refused;

    await query('delete from groups');
    await api[table].delete(id);
    expect(await api[table].get(id)).toBeNull();
  },
);

test.for([
  ['who is entered', (email: string) => api.teachers.create({ name: 'هالة', email })],
  ['of a sheet', (email: string) => api.bulkImport.teachers({ rows: [{ name: 'هالة', email }] })],
  [
    'who gets it later',
    async (email: string) =>
      api.teachers.update((await make.teacher({ email: 'old@alpha.test' })).id, { email }),
  ],
] as const)('a hidden teacher loses his address, and nothing else, to one %s', async ([, give]) => {
  const email = 'hidden@alpha.test';
  const hidden = await make.teacher({ email, commission: '30', archivedForVerticalSwitchAt: new Date() });
  await expect(api.teachers.create({ name: 'هالة', email, commission: 'half' })).rejects.toThrow();
  expect(await api.teachers.get(hidden.id)).toMatchObject({ email });

  await give(email);
  expect(await api.teachers.get(hidden.id)).toEqual({ ...hidden, email: null });
  expect(await api.teachers.list()).toMatchObject([{ email }]);
});

test('of two desks that enter a hidden teacher at once, one gets his address', async () => {
  const email = 'hidden@alpha.test';
  await make.teacher({ email, archivedForVerticalSwitchAt: new Date() });
  const other = await hostOf('admin@alpha.test');
  const enter = ({ teachers }: typeof api) => teachers.create({ name: 'هالة', email });
  const results = await Promise.allSettled([enter(api), enter(other.api)]);
  expect(results.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  expect(await api.teachers.list()).toMatchObject([{ email }]);
});

test('another centre reaches no teacher, and the permission is asked before anything else', async () => {
  const { id } = await make.teacher();
  const [beta, teacher] = await Promise.all([hostOf('owner@beta.test'), hostOf('teacher@alpha.test')]);
  expect(await beta.api.teachers.list()).toEqual([]);
  for (const method of ['archive', 'restore', 'delete', 'sendDashboardInvite'] as const) {
    await expect(beta.api.teachers[method](id)).rejects.toThrow('Teacher does not belong to your tenant');
    await expect(teacher.api.teachers[method]('no id')).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  }
});

test('a new teacher gets an account and one invitation', async () => {
  const { id, ...created } = await api.teachers.create({
    name: 'هالة',
    email: 'Hala@Alpha.test',
    locale: 'fr',
  });
  const email = 'hala@alpha.test';
  expect(created).toMatchObject({ email: 'Hala@Alpha.test', dashboardAccess: { status: 'invited', email } });
  expect(await query('select role, is_active, tenant_id from "user" where email = $1', [email])).toEqual([
    { role: 'teacher', is_active: true, tenant_id: ALPHA },
  ]);

  expect(await api.teachers.sendDashboardInvite(id)).toEqual({ status: 'already_existed' });
  const mails = ground.control.requests.filter(
    ({ name, body }) => name === 'app-forgot-password' && body.email === email,
  );
  expect(mails).toMatchObject([{ body: { locale: 'ar' } }]);
});

test.for([
  [
    'app-create-user',
    { status: 409, body: { error: { code: 'USER_EXISTS' } } },
    { status: 'already_existed', elsewhere: true },
  ],
  ['app-create-user', { status: 502 }, { status: 'failed', reason: 'signup_exception' }],
  ['app-create-user', { body: {} }, { status: 'failed', reason: 'user_not_visible' }],
  ['app-forgot-password', { status: 502 }, { status: 'created_email_failed' }],
  [
    'app-forgot-password',
    { body: { mailed: false, reason: 'smtp' } },
    { status: 'created_email_failed', reason: 'smtp' },
  ],
] as const)('the teacher is created though %s answers %j', async ([call, reply, dashboardAccess]) => {
  ground.control.answer(call, reply);
  const created = await api.teachers.create({ name: 'سامي', email: `${crypto.randomUUID()}@alpha.test` });
  expect(created).toMatchObject({ name: 'سامي', dashboardAccess });
});

test('a new e-mail address leaves the account of the old one open, and invites nobody', async () => {
  const { id } = await api.teachers.create({ name: 'رانيا', email: 'rnia@alpha.test' });
  expect(await api.teachers.update(id, { email: 'rania@alpha.test' })).not.toHaveProperty('dashboardAccess');
  expect(await query(`select email, is_active from "user" where email like 'r%nia@alpha.test'`)).toEqual([
    { email: 'rnia@alpha.test', is_active: true },
  ]);
  expect(await api.teachers.sendDashboardInvite(id)).toEqual({
    status: 'invited',
    email: 'rania@alpha.test',
  });
});

test('an address that is none stays on the card and gets no account', async () => {
  const { id, dashboardAccess } = await api.teachers.create({ name: 'سامي', email: 'sami@alpha,test' });
  expect(dashboardAccess).toEqual({ status: 'failed', reason: 'invalid_email' });
  await api.teachers.update(id, { email: 'sami.nabil@alpha.test' });
  expect(await api.teachers.sendDashboardInvite(id)).toMatchObject({ status: 'invited' });
});

test('the teacher is created though the look-up of accounts fails', async ({ onTestFinished }) => {
  await query('alter table "user" rename to hidden');
  onTestFinished(async () => void (await query('alter table hidden rename to "user"')));
  const { dashboardAccess } = await api.teachers.create({ name: 'سامي', email: 'sami@alpha.test' });
  expect(dashboardAccess).toEqual({ status: 'failed', reason: 'signup_exception' });
});

test('inviting all reaches archived teachers unless only active ones are meant, and never parked ones', async () => {
  await make.teacher({ email: 'archived@alpha.test', active: false });
  await make.teacher({ email: 'parked@alpha.test', archivedForVerticalSwitchAt: new Date() });
  await make.teacher({ email: 'owner@alpha.test' });
  await make.teacher({ email: 'owner@beta.test', name: 'هالة' });
  await make.teacher({ email: 'disabled@alpha.test', name: 'منى' });
  await query(
    `insert into "user" (id, email, tenant_id, is_active) values ('disabled', 'disabled@alpha.test', $1, false)`,
    [ALPHA],
  );
  await make.teacher({ email: ' ' });
  expect(await api.teachers.backfillDashboardAccess('ar', true)).toMatchObject({ total: 4, invited: 0 });
  expect(await api.teachers.backfillDashboardAccess('ar')).toMatchObject({
    total: 5,
    invited: 1,
    alreadyExisted: 1,
    noEmail: 1,
    failed: 0,
    results: expect.arrayContaining([
      expect.objectContaining({ teacherName: 'هالة', isBlocked: true }),
      expect.objectContaining({ teacherName: 'منى', isBlocked: true }),
    ]),
  });
});
