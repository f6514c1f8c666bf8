/*
 * Tests the control service over HTTP: who may call what, which keys are allowed, and how uploads
 * and notifications behave. All tests share one ground and the variable `token`, which `call`
 * sends with each request, so a test that changes it has to put it back.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { type Ground, startGround } from '../../tests/support/ground.ts';
import { ALPHA, NEW_CENTRE, PASSWORD } from '../sample/index.ts';

let ground: Ground;
beforeAll(async () => {
  ground = await startGround();
  // `JSON.stringify` leaves out undefined fields, so this request names no centre. With one, the
  // service would ask for a session that doesn't exist yet.
  token = (await call('app-signin', { ...account, tenantId: undefined })).token;
});
// If the start failed, there is no ground to stop.
afterAll(() => ground?.stop());

let token = '';

/**
 * Fields in `body` replace the defaults, and an undefined one removes its default from the
 * request.
 */
async function call(name: string, body: object) {
  const reply = await fetch(`${ground.control.url}/api/public/${name}`, {
    method: 'POST',
    headers: { 'X-Session-Token': token },
    body: JSON.stringify({ tenantId: ALPHA, machineFingerprint: 'desk', ...body }),
  });
  return { status: reply.status, ...(await reply.json()) };
}

/**
 * The capitals are intended: signing in works only if the service ignores case.
 */
const account = { email: 'Owner@Alpha.test', password: PASSWORD };

test('a centre’s id alone gives access to nothing, unless the centre has no users yet', async () => {
  const own = token;
  const another = { email: 'owner@beta.test', password: PASSWORD, tenantId: undefined };
  // No token, an unknown one, and a valid one of another centre's owner must all be refused alike.
  for (const strange of ['', 'guessed', (await call('app-signin', another)).token]) {
    token = strange;
    const key = `tenants/${ALPHA}/exam-questions/1/1.png`;
    for (const name of [
      'db-credentials',
      'integration-key',
      'tickets-list',
      'storage-presign',
      'storage-delete',
    ])
      expect(await call(name, { key }), name).toMatchObject({
        status: 401,
        error: { code: 'SESSION_EXPIRED' },
      });
  }
  token = '';
  // This centre has no users, so its database login is given without a session.
  await ground.database.db.insert(schema.tenants).values(NEW_CENTRE);
  expect(await call('db-credentials', { tenantId: NEW_CENTRE.id })).toHaveProperty('url');
  // The tests below need the owner's session again.
  token = own;
});

// The last key begins with the centre's own folder and is refused only because `..` leads out of
// it.
test.each([
  ['app-create-user', account, 409, 'USER_EXISTS'],
  ['app-create-first-admin', { ...account, email: 'second@alpha.test' }, 409, 'TENANT_HAS_USERS'],
  ['db-credentials', { machineFingerprint: undefined }, 401, 'UNKNOWN_INSTALLATION'],
  ['storage-presign', { key: `tenants/${NEW_CENTRE.id}/a.png` }, 403, 'KEY_NOT_ALLOWED'],
  ['storage-delete', { key: `tenants/${ALPHA}/../${NEW_CENTRE.id}/a.png` }, 403, 'KEY_NOT_ALLOWED'],
])('%s refuses %o', async (name, body, status, code) => {
  await expect(call(name, body)).resolves.toMatchObject({ status, error: { code } });
});

test('an upload address takes one object, of the type that was signed', async () => {
  // The Arabic letters and the space show that a key survives its way through the address.
  const key = `tenants/${ALPHA}/teachers/منى 1.png`;
  const { url } = await call('storage-presign', { key, contentType: 'image/png' });
  const put = (address: string, type: string) =>
    fetch(address, { method: 'PUT', headers: { 'Content-Type': type }, body: 'picture' });

  expect((await put(url, 'text/html')).status).toBe(403);
  // The same signature with another key in the address must not work either.
  expect((await put(url.replace('.png', '.svg'), 'image/png')).status).toBe(403);
  expect((await put(url, 'image/png')).status).toBe(200);
  // The two refused uploads have left nothing behind.
  expect(ground.storage.objects.map(object => object.key)).toEqual([key]);

  await call('storage-delete', { key });
  // The address is the one that took the upload, so 404 shows that the object itself is gone.
  expect((await fetch(url)).status).toBe(404);
});

test('the push inbox gives every entry once', async () => {
  const [owner] = await ground.database.query(`select id from "user" where email = 'owner@alpha.test'`);
  const push = (title: string) =>
    ground.database.query(
      `insert into inbox_notifications (tenant_id, recipient_kind, recipient_id, type, title)
       values ($1, 'staff', $2, 'test', $3)`,
      [ALPHA, owner.id, title],
    );
  // The caller passes the `serverTimeMs` of the last reply as the next `sinceMs`.
  const read = (sinceMs: number) => call('notifications-unread', { userId: owner.id, sinceMs });

  await push('first');
  await push('second');
  const seen = await read(0);
  expect(seen.rows.map((row: { title: string }) => row.title)).toEqual(['second', 'first']);
  await push('third');
  // The first two entries are older than the last reply, so only the new one comes back.
  expect((await read(seen.serverTimeMs)).rows).toMatchObject([{ title: 'third' }]);
});
