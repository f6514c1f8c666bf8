import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { ALPHA, BETA } from '../../../local/sample/index.ts';
import { type Ground, startGround } from '../../../tests/support/ground.ts';

const user = { id: '1', email: 'owner@alpha.test', tenantId: ALPHA };

let ground: Ground;
beforeAll(async () => {
  ground = await startGround();
});
afterAll(() => ground.stop());

let session: typeof import('./session.ts');
let tenant: typeof import('./tenant.ts');
let restore: typeof import('./session-restore.ts').restoreSessionFromDisk;
let auth: typeof import('../../handlers/auth.ts').authOperations;

beforeEach(async () => {
  vi.resetModules(); // like a host that has just started, the modules remember nothing
  vi.stubEnv('DATABASE_URL', ground.database.url);
  vi.stubEnv('CONTROL_SERVICE_URL', ground.control.url);
  const { useTestDesktop } = await import('../../../tests/support/desktop.ts');
  useTestDesktop();
  session = await import('./session.ts');
  tenant = await import('./tenant.ts');
  restore = (await import('./session-restore.ts')).restoreSessionFromDisk;
  auth = (await import('../../handlers/auth.ts')).authOperations;
  await session.persistSessionToken('saved');
  return async () => (await import('../../../db/client.ts')).resetPool();
});

const FAILURE = { status: 502 };
const SIGN_IN_PAGE = { body: '<html>' };
const SESSION = { body: { user, session: { id: 's' } } };

it.each([
  ['refuses three times', [FAILURE, FAILURE, FAILURE], null, 'saved'],
  ['answers at the third attempt', [FAILURE, FAILURE, SESSION], user, 'saved'],
  ["is hidden behind a network's sign-in page", [SIGN_IN_PAGE, SIGN_IN_PAGE, SIGN_IN_PAGE], null, 'saved'],
  ["names another centre's user", [{ body: { user: { ...user, tenantId: BETA } } }], null, null],
  ['knows no such session', [{ body: { user: null } }], null, null],
])('restores what it can when the service %s', async (_, replies, restored, kept) => {
  tenant.keepTenantId(ALPHA);
  ground.control.answer('app-session', () => replies.shift() ?? FAILURE);
  expect(await restore()).toEqual(restored);
  expect(replies).toEqual([]);
  expect(session.getCurrentSession()?.user ?? null).toEqual(restored);
  expect(await session.loadPersistedSessionToken()).toBe(kept);
});

it('lets an unbound installation work for the centre of the restored user, for this run', async () => {
  ground.control.answer('app-session', SESSION);
  await restore();
  expect(tenant.getActiveTenantName()).toBe('Alpha');
  expect(tenant.readKeptTenantId()).toBeNull();
});

it.each([
  ['still has the session', SESSION],
  ['has no such session', { body: { user: null } }],
])('leaves the last word to whoever signs in or out meanwhile when the service %s', async (_, reply) => {
  const answerAfter = async (change: () => Promise<unknown>) => {
    const answer = Promise.withResolvers<typeof reply>();
    ground.control.answer('app-session', () => answer.promise);
    const restored = restore();
    await change();
    answer.resolve(reply);
    expect(await restored).toBeNull();
  };

  const signIn = () => auth.signIn({ email: 'teacher@alpha.test', password: 'Passw0rd!' });
  await answerAfter(signIn);
  expect((await auth.getSession()).user?.email).toBe('teacher@alpha.test');
  const begunBefore = signIn();
  await answerAfter(() => begunBefore);
  expect((await auth.getSession()).user?.email).toBe('teacher@alpha.test');
  expect(await session.loadPersistedSessionToken()).toBe(session.getCurrentSession()?.token);

  await answerAfter(() => auth.signOut());
  expect(await auth.getSession()).toEqual({ user: null });
});
