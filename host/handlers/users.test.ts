import { afterEach, expect, test } from 'vitest';
import type { StaffRole } from '../../db/schema/auth.ts';
import { ALPHA, BETA, startCentre } from '../../tests/support/centre.ts';

const { ground, api, query, hostOf } = await startCentre();
const admin = (await hostOf('admin@alpha.test')).api;
const password = '12345678';

afterEach(() => {
  ground.control.answer('app-create-user', null);
  ground.control.answer('app-forgot-password', null);
});

const idOf = async (email: string): Promise<string> =>
  (await query('select id from "user" where email = $1', [email]))[0].id;
const logOf = (id: string) =>
  query('select description, metadata from activity_log where resource_id = $1 order by created_at', [id]);
const refusal = (call: Promise<unknown>) =>
  call.then(
    () => 'allowed',
    ({ message }) => message,
  );

test('a new user can sign in, the owner is told, and every change to him is logged', async () => {
  const { id, email, ...user } = await admin.users.create({ email: ' Mona@Alpha.test ', password });
  expect(user).toMatchObject({ name: 'mona@alpha.test', role: 'staff', isActive: true, tenantId: ALPHA });
  await (await ground.startHost()).signIn(email, password);
  expect(await api.notifications.listRecent({})).toMatchObject([
    { body: 'admin@alpha.test added mona@alpha.test as staff', link: '/users' },
  ]);

  const branch = await api.branches.create({ name: 'Dokki' });
  await admin.users.updateRole(id, 'moderator');
  expect(await admin.users.setBranch(id, branch.id)).toMatchObject({ branchId: branch.id });
  await admin.users.setBranch(id, '');
  await admin.users.setActive(id, false);
  expect(await api.users.get(id)).toMatchObject({ role: 'moderator', branchId: null, isActive: false });
  expect(await logOf(id)).toEqual([
    { description: `Created user ${email} (staff)`, metadata: null },
    { description: `Changed ${email} role: staff → moderator`, metadata: { from: 'staff', to: 'moderator' } },
    { description: `Pinned ${email} to a branch`, metadata: { branchId: branch.id } },
    { description: `Unpinned ${email} from branch scope`, metadata: { branchId: null } },
    { description: `Disabled user ${email}`, metadata: null },
  ]);
});

test('a new account is checked in order: seniority, address, password, and whether it exists', async () => {
  const create = (email: string, password: string, role?: StaffRole) =>
    refusal(admin.users.create({ email, password, role }));
  expect(await create('', '', 'admin')).toBe('You do not have permission to create this user');
  expect(await create(' ', '')).toBe('Email is required');
  expect(await create('mona@alpha,test', password)).toBe('mona@alpha,test is no e-mail address');
  expect(await create('new@alpha.test', '1234567')).toBe('Password is required (min 8 chars)');
  await expect(api.users.create({ email: 'staff@beta.test', password })).rejects.toMatchObject({
    code: 'USER_EXISTS',
  });
  expect(
    await api.users.create({ email: 'new@alpha.test', password, role: 'admin', is_active: false }),
  ).toMatchObject({ role: 'admin', isActive: false });
});

test('without the database no account is begun, so the next try finds its address free', async () => {
  const account = { email: 'later@alpha.test', password };
  ground.database.cut();
  await expect(api.users.create(account)).rejects.toBeDefined();
  ground.database.resume();
  expect(await api.users.create(account)).toMatchObject({ isActive: true });
});

test('an account without a centre is taken in; another centre’s, or none, is no success', async () => {
  ground.control.answer('app-create-user', { body: {} });
  await query(`insert into "user" (id, email, is_active) values ('loose', 'loose@alpha.test', false)`);
  expect(await admin.users.create({ email: 'loose@alpha.test', password })).toMatchObject({
    tenantId: ALPHA,
    isActive: true,
  });
  for (const email of ['owner@beta.test', 'nobody@alpha.test']) {
    await expect(admin.users.create({ email, password })).rejects.toMatchObject({
      code: 'USER_STAMP_FAILED',
    });
  }
  expect(await query(`select role, tenant_id from "user" where email = 'owner@beta.test'`)).toEqual([
    { role: 'super_admin', tenant_id: BETA },
  ]);
});

test('seniority holds whatever keys the caller has, and another centre’s users are out of reach', async () => {
  await api.permissions.saveRolePermissions('moderator', ['users.edit', 'users.delete']);
  const moderator = (await hostOf('moderator@alpha.test')).api;
  const attempts = async ({ users }: typeof api, email: string) => {
    const id = await idOf(email);
    return Promise.all(
      [
        users.updateRole(id, 'teacher'),
        users.setActive(id, true),
        users.setBranch(id, null),
        users.sendResetLink(id),
      ].map(refusal),
    );
  };
  const refused = ['edit', 'change', 'scope', 'reset'].map(
    verb => `You do not have permission to ${verb} this user`,
  );

  expect(await attempts(admin, 'teacher@alpha.test')).toEqual(Array(4).fill('allowed'));
  expect(await attempts(admin, 'admin@alpha.test')).toEqual(refused);
  expect(await attempts(moderator, 'staff@alpha.test')).toEqual(refused);
  expect(await attempts(api, 'owner@alpha.test')).toEqual(
    refused.with(2, 'The tenant owner cannot be scoped to a branch.'),
  );
  expect(await attempts(admin, 'staff@beta.test')).toEqual(
    Array(4).fill('User does not belong to your tenant'),
  );

  const staff = await idOf('staff@alpha.test');
  const [theirs] = await query("insert into branches (tenant_id, name) values ($1, 'Theirs') returning id", [
    BETA,
  ]);
  expect(await refusal(admin.users.updateRole(staff, 'admin'))).toBe('You cannot assign this role');
  expect(await refusal(admin.users.setBranch(staff, theirs.id))).toBe('Branch not found');
  expect((await admin.users.list()).filter(({ tenantId }) => tenantId !== ALPHA)).toEqual([]);

  await api.users.updateRole(await idOf('moderator@alpha.test'), 'admin');
  const signInAgain = { reason: 'sign_in_again' };
  await expect(moderator.users.setActive(staff, true)).rejects.toMatchObject(signInAgain);
  await expect(moderator.activity.list({})).rejects.toMatchObject(signInAgain);
});

test('disabling needs the key of deleting, however it is spelt', async () => {
  const id = await idOf('staff@alpha.test');
  await api.permissions.setRolePermission({ role: 'admin', permissionKey: 'users.delete', granted: false });
  expect(await refusal(admin.users.setActive(id, false))).toBe('Permission required: users.delete');
  expect(await refusal(admin.users.setActive(id, 'false' as never))).not.toBe('allowed');
  expect(await admin.users.setActive(id, true)).toMatchObject({ isActive: true });
});

test.each([{ status: 503 }, { body: { mailed: false, reason: 'smtp' } }])(
  'a reset mail that did not go out is a failure: %j',
  async reply => {
    ground.control.answer('app-forgot-password', reply);
    expect(await refusal(api.users.sendResetLink(await idOf('staff@alpha.test')))).not.toBe('allowed');
  },
);
