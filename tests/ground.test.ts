import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Ground, type Host, startGround } from './support/ground.ts';

let ground: Ground;
let host: Host;
beforeAll(async () => {
  ground = await startGround();
  host = await ground.startHost();
  await host.signIn('owner@alpha.test');
});
afterAll(() => ground?.stop());

test('an operation that does not exist answers an error reply', async () => {
  await expect(host.call('teleport.now')).rejects.toEqual({
    name: 'Error',
    code: 'UNKNOWN_OPERATION',
    message: 'Unknown operation: teleport.now',
  });
});

test('a test can speak for the control service', async () => {
  const email = 'someone@beta.test';
  ground.control.answer('app-change-password', {
    status: 409,
    body: { error: { code: 'BUSY', message: 'Wait' } },
  });
  const change = () =>
    host.call('auth.changePassword', { currentPassword: 'Passw0rd!', newPassword: 'Passw0rd!' });
  await expect(change()).rejects.toMatchObject({ code: 'BUSY', message: 'Wait' });
  ground.control.answer('app-change-password', null);
  await expect(change()).resolves.toEqual({ ok: true });

  await host.call('auth.forgetPassword', { email: 'teacher@beta.test', locale: 'ar' });
  await host.call('auth.forgetPassword', { email, locale: 'ar' });
  expect(ground.control.requests.at(-1)).toMatchObject({ name: 'app-forgot-password', body: { email } });
  expect(ground.mail.messages.map(message => message.to)).toEqual(['teacher@beta.test']);
});

test('the line to the database breaks, hangs and recovers', async () => {
  ground.database.cut();
  await expect(host.call('semesters.list')).rejects.toMatchObject({ message: expect.any(String) });
  ground.database.resume();
  await expect(host.call('semesters.list')).resolves.toEqual([]);

  ground.database.pause();
  let answered = false;
  const late = host.call('semesters.list').then(() => {
    answered = true;
  });
  await host.call('auth.getSession');
  expect(answered).toBe(false);
  ground.database.resume();
  await late;
});

test('the clock reaches the host, and a restart keeps clock, session and address', async () => {
  const { origin } = host;
  await ground.setClock('2031-05-01T10:00:00Z');
  await host.restart();
  expect(host.origin).toBe(origin);

  const [teacher] = await ground.database.query(
    `insert into teachers (tenant_id, name) select id, 'منى' from tenants where slug = 'alpha' returning id`,
  );
  const file = { fileName: 'mona.png', contentType: 'image/png', bytes: new Uint8Array([1, 2, 3]) };
  const { url } = await host.api.storage.uploadTeacherAvatar({ teacherId: teacher.id, ...file });
  const uploadedAt = new Date(Number(/(\d+)\.png$/.exec(url)?.[1]));
  expect(uploadedAt.toISOString()).toMatch(/^2031-05-01T10:00/);
  expect(ground.storage.objects).toMatchObject([{ contentType: 'image/png', bytes: Buffer.from([1, 2, 3]) }]);
  await expect(fetch(url).then(reply => reply.bytes())).resolves.toEqual(file.bytes);
});
