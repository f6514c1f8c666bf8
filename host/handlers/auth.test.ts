import { existsSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';

const EMPTY_CENTRE = 'c3c3c3c3-0000-4000-8000-000000000003';

const { ground, host } = await startCentre({ ownLogins: false });
await ground.database.query(
  `insert into tenants (id, name, slug, owner_email) values ($1, 'Gamma', 'gamma', 'owner@gamma.test')`,
  [EMPTY_CENTRE],
);

beforeEach(() => {
  ground.control.requests.length = 0;
});

const asked = () => ground.control.requests.map(({ name }) => name);
const sessionFile = () => join(host.userData, 'session.bin');
const whoIsSignedIn = async (asking = host) => (await asking.call('auth.getSession')).user?.email ?? null;
const activities = () =>
  ground.database.query(`select tenant_id, user_email, description from activity_log order by created_at`);

it('keeps a user signed in over a restart, until he signs out', async () => {
  const { user } = await host.signIn('teacher@alpha.test');
  expect(user).toMatchObject({ email: 'teacher@alpha.test', role: 'teacher', isActive: true });
  await host.restart();
  expect(await host.call('auth.me')).toEqual(user);

  await host.call('auth.signOut');
  expect(asked()).toContain('app-signout');
  await expect(host.call('auth.me')).rejects.toMatchObject({ code: 'AUTH_REQUIRED' });
  await host.restart();
  expect(await whoIsSignedIn()).toBeNull();

  const [{ tenant_id }] = await ground.database.query(`select tenant_id from "user" where id = $1`, [
    user.id,
  ]);
  expect((await activities()).slice(-2)).toEqual([
    { tenant_id, user_email: user.email, description: 'teacher@alpha.test signed in' },
    { tenant_id, user_email: user.email, description: 'teacher@alpha.test signed out' },
  ]);
  expect(await host.call('auth.signOut')).toEqual({ ok: true });
  expect(await activities()).toHaveLength(3);
});

it('signs in for this run when the session cannot be kept', async () => {
  mkdirSync(sessionFile());
  await host.signIn('owner@alpha.test');
  expect(await whoIsSignedIn()).toBe('owner@alpha.test');
  expect(host.log).toContain('session.bin could not be written');
  rmSync(sessionFile(), { recursive: true });

  await host.signIn('owner@alpha.test');
  await host.restart({ env: { TEST_KEY_STORE: 'none' } });
  await host.signIn('teacher@alpha.test');
  expect(await whoIsSignedIn()).toBe('teacher@alpha.test');
  expect(existsSync(sessionFile())).toBe(false); // or the next start would sign in the owner
  await host.restart({ env: { TEST_KEY_STORE: join(host.userData, 'test-keys.json') } });
  expect(await whoIsSignedIn()).toBeNull();
});

it('admits only users of its own centre, also after a start without the database', async () => {
  const before = await activities();
  const refusal = { message: 'This account belongs to a different organization than this installation.' };
  await expect(host.signIn('owner@beta.test')).rejects.toMatchObject(refusal);
  expect(asked()).toEqual(['app-signin', 'app-signout']);

  ground.database.cut();
  await host.restart();
  await expect(host.signIn('owner@beta.test')).rejects.toMatchObject(refusal);
  ground.database.resume();
  expect(await whoIsSignedIn()).toBeNull();
  expect(await activities()).toEqual(before);

  await host.signIn('owner@alpha.test');
  expect(await host.call('diagnostics.snapshot')).toMatchObject({ tenant: { activeName: 'Alpha' } });
});

it('ends the session of an account without a centre', async () => {
  ground.control.answer('app-signin', { body: { token: 'lonely', user: { id: '1', tenantId: null } } });
  await expect(host.signIn('a@b.test')).rejects.toMatchObject({ code: 'USER_HAS_NO_TENANT' });
  expect(ground.control.requests.at(-1)).toMatchObject({ name: 'app-signout', body: { token: 'lonely' } });
  ground.control.answer('app-signin', { body: { user: { id: '1' } } });
  await expect(host.signIn('a@b.test')).rejects.toMatchObject({ message: 'No session token returned' });
  ground.control.answer('app-signin', null);
  await expect(host.signIn('owner@alpha.test', 'wrong')).rejects.toMatchObject({
    code: 'INVALID_EMAIL_OR_PASSWORD',
  });
});

it('creates the owner of a centre without users, once', async () => {
  const bound = await ground.startHost({ env: { TENANT_ID: EMPTY_CENTRE } });
  await bound.restart({ env: { TENANT_ID: '' } });
  const status = { needed: true, tenantName: 'Gamma', ownerEmail: 'owner@gamma.test' };
  expect(await bound.call('auth.getFirstAdminStatus')).toEqual(status);

  const create = (input: object) => bound.call('auth.createFirstAdmin', input);
  await expect(create({ password: 'long enough' })).rejects.toMatchObject({ message: 'Email is required' });
  await expect(create({ email: 'a@gamma.test', password: '1234567' })).rejects.toMatchObject({
    message: 'Password must be at least 8 characters',
  });
  expect(asked()).not.toContain('app-create-first-admin');

  const { user, autoSignedIn } = await create({ email: 'a@gamma.test', password: '12345678' });
  expect(user).toMatchObject({ name: 'a@gamma.test', role: 'super_admin', tenantId: EMPTY_CENTRE });
  expect(autoSignedIn).toBe(true);
  expect(await whoIsSignedIn(bound)).toBe('a@gamma.test');
  expect((await activities()).at(-1).description).toBe('a@gamma.test created as the first admin');

  await ground.database.query(`update "user" set is_active = false where tenant_id = $1`, [EMPTY_CENTRE]);
  const nobodysBusiness = { needed: false, tenantName: '', ownerEmail: null };
  expect(await bound.call('auth.getFirstAdminStatus')).toEqual(nobodysBusiness);
  await expect(create({ email: 'b@gamma.test', password: '12345678' })).rejects.toMatchObject({
    code: 'TENANT_HAS_USERS',
  });
});

it('lets users change their name and password', async () => {
  const { user } = await host.signIn('staff@alpha.test');
  expect(await host.call('auth.updateProfile', { name: 'سلمى' })).toMatchObject({
    id: user.id,
    name: 'سلمى',
  });
  expect(await host.call('auth.updateProfile', {})).toMatchObject({ name: 'سلمى' });
  expect(await host.call('auth.me')).toEqual(user);

  const change = (currentPassword: string, newPassword: string) =>
    host.call('auth.changePassword', { currentPassword, newPassword });
  await expect(change('', '12345678')).rejects.toMatchObject({ message: 'Current password is required' });
  await expect(change('Passw0rd!', '1234567')).rejects.toMatchObject({
    message: 'New password must be at least 8 characters',
  });
  await expect(change('wrong', '12345678')).rejects.toMatchObject({ code: 'INVALID_PASSWORD' });
  await change('Passw0rd!', '12345678');
  await host.signIn('staff@alpha.test', '12345678');
});

it('has a reset link mailed, and never tells whether there was someone to write to', async () => {
  await host.api.auth.forgetPassword('owner@alpha.test', 'ar');
  await host.api.auth.forgetPassword('nobody@alpha.test', 'fr');
  expect(ground.control.requests.map(({ body }) => body)).toEqual([
    { email: 'owner@alpha.test', locale: 'ar' },
    { email: 'nobody@alpha.test', locale: 'en' },
  ]);
  ground.control.answer('app-forgot-password', { status: 500 });
  expect(await host.api.auth.forgetPassword('owner@alpha.test', 'ar')).toEqual({ ok: true });
  await expect(host.api.auth.forgetPassword('', 'ar')).rejects.toMatchObject({
    message: 'Email is required',
  });
  await expect(host.api.auth.resetPassword('t', 'p')).rejects.toMatchObject({ code: 'RESET_FLOW_RETIRED' });
});

it('lets a disabled user neither sign in nor come back with a kept session', async () => {
  await host.signIn('teacher@alpha.test');
  await ground.database.query(`update "user" set is_active = false where email = 'teacher@alpha.test'`);
  await host.restart();
  expect(await whoIsSignedIn()).toBeNull();
  expect(existsSync(sessionFile())).toBe(false);

  await expect(host.signIn('teacher@alpha.test')).rejects.toMatchObject({ code: 'ACCOUNT_DISABLED' });
  expect(asked().at(-1)).toBe('app-signout');
  expect(await whoIsSignedIn()).toBeNull();
});
