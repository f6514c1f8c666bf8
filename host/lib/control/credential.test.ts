/*
 * Checks which database login an installation ends up with, given the one in its cache and the one
 * that the control service offers. The logins are made once on a real database, while the modules
 * under test are loaded anew for each test, so that only the cache and the environment which a
 * test prepares can decide. Results are read in three places: the return value, `DATABASE_URL` and
 * the cache; the number of requests shows whether the service was asked at all.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { createTenantLogin } from '../../../db/roles.ts';
import { startGround } from '../../../tests/support/ground.ts';

// Centres of this file alone, since logins belong to the whole server, which other test files use too.
const [OWN, OTHER] = [randomUUID(), randomUUID()];

let ground: Awaited<ReturnType<typeof startGround>>;
/**
 * `own` and `other` are logins of the two centres, and `shared` is the URL of the database itself,
 * which belongs to no centre. The last three are faulty in different ways: a wrong password, a
 * wrong address and a text that is no URL.
 */
let urls: Record<'shared' | 'own' | 'other' | 'dead' | 'unreachable' | 'damaged', string>;

beforeAll(async () => {
  ground = await startGround();
  const shared = ground.database.url;
  const own = await createTenantLogin(shared, OWN, 'secret');
  const other = await createTenantLogin(shared, OTHER, 'secret');
  const dead = own.replace(':secret@', ':rotated@');
  const unreachable = own.replace(/@[^/]+/, '@127.0.0.1:1');
  urls = { shared, own, other, dead, unreachable, damaged: 'postgres://[' };
});
afterAll(() => ground.stop());

/**
 * Only the types are imported here. A normal import would keep the first copy of the modules, with
 * all they remember, through all tests.
 */
let credential: typeof import('./credential.ts');
let tenant: typeof import('../identity/tenant.ts');

beforeEach(async () => {
  vi.resetModules(); // like a host that has just started, the modules remember nothing
  const { useTestDesktop } = await import('../../../tests/support/desktop.ts');
  useTestDesktop();
  credential = await import('./credential.ts');
  tenant = await import('../identity/tenant.ts');
  // Removes the variable. A login left there by the test before would count as set from outside
  // and be left alone.
  vi.stubEnv('DATABASE_URL', undefined);
  vi.stubEnv('INTEGRATION_TOKEN_KEY', undefined);
  vi.stubEnv('CONTROL_SERVICE_URL', ground.control.url);
  // The service is shared by the tests, so its list is emptied for the counts to start at zero.
  ground.control.requests.length = 0;
});

type Url = keyof typeof urls | null;

// The cached login, the one that the service offers, the one in use afterwards, the one cached then, and the requests.
it.each<[string, Url, Url | 'blank', Url, Url, number]>([
  ['no login cached', null, 'own', 'own', 'own', 1],
  ["no login cached, another centre's offered", null, 'other', null, null, 1],
  ['no login cached, a damaged one offered', null, 'damaged', null, null, 1],
  ['a damaged login', 'damaged', 'own', 'own', 'own', 1],
  ['its own login', 'own', 'shared', 'own', 'own', 0],
  ['its own login, out of reach, nothing offered', 'unreachable', null, 'unreachable', 'unreachable', 1],
  ['its own login, out of reach, another one offered', 'unreachable', 'own', 'own', 'own', 1],
  ['a shared login, the own one offered', 'shared', 'own', 'own', 'own', 1],
  ['a shared login, offered again', 'shared', 'shared', 'shared', 'shared', 1],
  ["a shared login, another centre's offered", 'shared', 'other', 'shared', 'shared', 1],
  ['a shared login, a dead one offered', 'shared', 'dead', 'shared', 'shared', 1],
  ['a shared login, nothing offered', 'shared', null, 'shared', 'shared', 1],
  ["another centre's login", 'other', 'own', 'own', 'own', 1],
  ["another centre's login, nothing offered", 'other', null, null, null, 1],
  ['a dead login', 'dead', 'own', 'own', 'own', 1],
  ['a dead login, a blank one offered', 'dead', 'blank', 'dead', 'dead', 1],
  ['a dead login, nothing offered', 'dead', null, null, 'dead', 1],
])('starts with %s', async (_, cached, offered, used, kept, requests) => {
  tenant.keepTenantId(OWN);
  if (cached) await credential.writeCachedDbUrl(urls[cached]);
  // The blank is a truthy string, so it goes out as a successful reply, whose URL is empty once
  // trimmed. With null the service fails with status 500 instead.
  const url = offered === 'blank' ? ' ' : offered && urls[offered];
  ground.control.answer('db-credentials', url ? { body: { url } } : { status: 500 });

  expect(await credential.ensureDbCredential()).toBe(used !== null);
  expect(process.env.DATABASE_URL).toBe(used ? urls[used] : undefined);
  // With nothing kept this expects null, not undefined.
  expect(await credential.readCachedDbUrl()).toBe(kept && urls[kept]);
  expect(ground.control.requests).toHaveLength(requests);
});

it('asks for no credential without a centre', async () => {
  expect(await credential.ensureDbCredential()).toBe(false);
  expect(ground.control.requests).toEqual([]);
});

it('leaves a connection string alone that was set from outside', async () => {
  tenant.keepTenantId(OWN);
  // Out of the cache, another centre's login would be refused. Set from outside, it stays, even
  // when managed logins are dropped.
  process.env.DATABASE_URL = urls.other;
  expect(await credential.ensureDbCredential()).toBe(true);
  credential.dropManagedDbUrl();
  expect(process.env.DATABASE_URL).toBe(urls.other);
  expect(ground.control.requests).toEqual([]);
});

it('keeps its login for the run, and connects anew once the installation works for another centre', async () => {
  // Imported here, after the reset, so that the pool comes from the same fresh modules as
  // `credential`.
  const { getPool } = await import('../../../db/client.ts');
  const login = async () => (await getPool().query('select current_user as name')).rows[0].name;
  ground.control.answer('db-credentials', body => ({
    body: { url: body.tenantId === OWN ? urls.own : urls.other },
  }));

  tenant.keepTenantId(OWN);
  await credential.ensureDbCredential();
  // The role is named after the centre's id without its hyphens. The database itself is asked,
  // since a pool still open for the old centre would not show in the environment.
  expect(await login()).toBe(`morvelo_t_${OWN.replaceAll('-', '')}`);
  await credential.ensureDbCredential();
  expect(ground.control.requests).toHaveLength(1);

  tenant.keepTenantId(OTHER);
  await credential.ensureDbCredential();
  expect(await login()).toBe(`morvelo_t_${OTHER.replaceAll('-', '')}`);
  // The next test loads new modules and could no longer reach this pool, so it is ended here.
  await getPool().end();
});

it('drops what it fetched for a centre when the installation was bound to another one meanwhile', async () => {
  tenant.keepTenantId(OWN);
  ground.control.answer('db-credentials', { body: { url: urls.own }, delayMs: 100 });
  // Not awaited, so that the other centre is bound during the 100 ms that the reply takes.
  const step = credential.ensureDbCredential();
  tenant.keepTenantId(OTHER);
  expect(await step).toBe(false);
  expect(process.env.DATABASE_URL).toBeUndefined();
});

it('gives the upgrade of a shared login three seconds', async () => {
  tenant.keepTenantId(OWN);
  await credential.writeCachedDbUrl(urls.shared);
  ground.control.answer('db-credentials', { body: { url: urls.own }, delayMs: 10_000 });
  const startedAt = Date.now();
  expect(await credential.ensureDbCredential()).toBe(true);
  // Three seconds plus slack for a slow machine. Waiting for the reply, or for the client's usual
  // ten seconds, would exceed it. The shared login stays in use.
  expect(Date.now() - startedAt).toBeLessThan(8000);
  expect(process.env.DATABASE_URL).toBe(urls.shared);
});

it('tells a dead credential from a database that is out of reach', () => {
  const { classifyDbProbeError: classify } = credential;
  expect(classify({ code: '28P01', message: '' })).toBe('auth');
  expect(classify({ code: '28000', message: '' })).toBe('auth');
  // 08P01 is a general protocol error, so here the message decides; the same code with another
  // message below is no dead login.
  expect(classify({ code: '08P01', message: 'SASL authentication failed' })).toBe('auth');
  expect(classify({ message: 'Role "morvelo_t_1" does not exist' })).toBe('auth');
  expect(classify({ code: '08P01', message: 'invalid message format' })).toBe('error');
  // A missing database is worded like a missing role, but a new login would not help.
  expect(classify({ code: '3D000', message: 'database "morvelo" does not exist' })).toBe('error');
});

it("recognises a centre's own login by its whole name", () => {
  const { isDbUrlForOtherTenant, tenantIdOfDbUrl } = credential;
  expect(tenantIdOfDbUrl(urls.own)).toBe(OWN);
  // A name with the prefix but no whole id, a broken percent escape and a text that is no URL all
  // give null rather than an error.
  for (const url of [urls.shared, 'postgres://morvelo_t_abc@db/x', 'postgres://%zz@db/x', 'no address']) {
    expect(tenantIdOfDbUrl(url)).toBeNull();
  }
  // Ids are compared regardless of case. Without a centre, as in the next line, no login counts as
  // another's.
  expect(isDbUrlForOtherTenant(urls.own, OWN.toUpperCase())).toBe(false);
  expect(isDbUrlForOtherTenant(urls.own, null)).toBe(false);
  expect(isDbUrlForOtherTenant(urls.own, OTHER)).toBe(true);
});

it('asks for the integration key once per installation, only for a centre, and keeps nothing else', async () => {
  const key = 'a'.repeat(64);
  // Something cached that is no key must not be used, and without a centre the service is not
  // asked for a better one.
  await credential.writeCachedIntegrationKey('<html>');
  expect(await credential.ensureIntegrationKey()).toBe(false);
  expect(ground.control.requests).toEqual([]);

  tenant.keepTenantId(OWN);
  ground.control.answer('integration-key', { body: { key: 'maintenance' } });
  expect(await credential.ensureIntegrationKey()).toBe(false);
  ground.control.answer('integration-key', { body: { key: ` ${key} ` } });
  expect(await credential.ensureIntegrationKey()).toBe(true);
  expect(process.env.INTEGRATION_TOKEN_KEY).toBe(key);
  // With the variable gone, the key has to come from the cache: the two requests counted below are
  // those for the refused reply and for the accepted one, whose spaces were trimmed.
  delete process.env.INTEGRATION_TOKEN_KEY;
  expect(await credential.ensureIntegrationKey()).toBe(true);
  expect(process.env.INTEGRATION_TOKEN_KEY).toBe(key);
  expect(ground.control.requests).toHaveLength(2);
});
