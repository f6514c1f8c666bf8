/*
 * Puts hosts through refused or malformed database credentials, a cut or silent line and a changed
 * password, and checks what callers then get. The control service's answer for `db-credentials`
 * and the state of the database line are the two switches. Some tests share one host, while those
 * that depend on a first sign-in or their own login start another.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startCentre } from './support/centre.ts';
import type { Host } from './support/ground.ts';
import { PATIENCE_MS } from './support/patience.ts';

const { ground, host, api } = await startCentre();
// The first test leaves its 403 in place, so the answer is cleared before each test rather than
// after it.
beforeEach(() => ground.control.answer('db-credentials', null));

const works = (host: Host) =>
  vi.waitFor(async () => expect(await host.api.semesters.list()).toEqual([]), { timeout: PATIENCE_MS });

test('where nobody has ever signed in the booking page has nothing to offer, and asks no database for it', async () => {
  ground.control.answer('db-credentials', { status: 403 });
  const { api } = await ground.startHost();
  const offer = [api.subjects.listPublic(), api.subjects.listPublicTree(), api.grades.list()];
  // One rejection would fail `Promise.all`, so these calls must resolve with empty lists even
  // though the credentials are refused.
  expect(await Promise.all([...offer, api.subjects.listGroupsPublic('any')])).toEqual([[], [], [], []]);
  expect(await Promise.all([api.settings.get(), api.formConfig.get()])).toEqual([{}, null]);
});

test('a control service that answers badly once costs one attempt to sign in', async () => {
  const fresh = await ground.startHost();
  // An address that can't be parsed. Signing in again on the same host shows that it didn't keep
  // the bad answer.
  ground.control.answer('db-credentials', { body: { url: 'postgres://[' } });
  await expect(fresh.signIn('owner@alpha.test')).rejects.toMatchObject({ code: 'CONNECTION_LOST' });
  ground.control.answer('db-credentials', null);
  await fresh.signIn('owner@alpha.test');
  expect(await fresh.api.semesters.list()).toEqual([]);
});

test('a user stays signed in after a start without the database, and can work once it is back', async () => {
  // Cut before the restart, so the host has to find the session without the database.
  ground.database.cut();
  await host.restart();
  expect(await api.auth.getSession()).toMatchObject({ user: { email: 'owner@alpha.test' } });
  await expect(api.semesters.list()).rejects.toMatchObject({ code: 'CONNECTION_LOST' });
  ground.database.resume();
  await works(host);
});

test('a silent database holds up a sign-in for seconds only', async () => {
  ground.database.pause();
  const startedAt = performance.now();
  await host.signIn('owner@alpha.test');
  // A paused line gives no error, so the sign-in has to stop waiting by itself, and still succeed.
  expect(performance.now() - startedAt).toBeLessThan(20_000);
});

test("an open window says to open it again once the database's password has changed", async () => {
  const { url, query } = ground.database;
  // Roles belong to the whole database server, so the process id keeps this name apart from that
  // of another test process.
  const login = `clerk_${process.pid}`;
  const own = Object.assign(new URL(url), { username: login, password: 'old' });
  await query(`create role ${login} superuser login password 'old'`);
  const { api, signIn } = await ground.startHost({ env: { DATABASE_URL: own.href } });
  await signIn('owner@alpha.test');
  await query(`alter role ${login} password 'new'`);
  // A new password doesn't end connections that are already open. Closing them after the change
  // forces the host to log in again with `old`.
  await query('select pg_terminate_backend(pid) from pg_stat_activity where usename = $1', [login]);
  await expect(api.semesters.list()).rejects.toMatchObject({ reason: 'database_login_changed' });
  await query(`drop role ${login}`);
});
