/*
 * Tries out the test support itself: the control service, the database line, the clock, file
 * storage, mail and the builders of rows. Each test sets something through `ground` or `make`,
 * then looks at the effect through the host, the page or the database. They share one host, so a
 * test that cuts or pauses the line, or overrides an answer, undoes that before it ends.
 */
import { readFileSync } from 'node:fs';
import { createTransport } from 'nodemailer';
import { expect, test } from 'vitest';
import { BETA, startScreens } from './support/centre.ts';

const { ground, host, make, query, page, open } = await startScreens({ timeZone: 'Africa/Cairo' });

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
  // `null` removes the override, and the same call then gets the service's usual answer.
  ground.control.answer('app-change-password', null);
  await expect(change()).resolves.toEqual({ ok: true });

  await host.call('auth.forgetPassword', { email: 'teacher@beta.test', locale: 'ar' });
  // Both addresses reach the service, but only the first one leads to a message. The checks below
  // tell the two apart: the last request carries `email`, the mailbox holds only the other.
  await host.call('auth.forgetPassword', { email, locale: 'ar' });
  // The open page asks the service for the user's tickets at any time.
  const asked = ground.control.requests.filter(({ name }) => name === 'app-forgot-password');
  expect(asked.at(-1)).toMatchObject({ body: { email } });
  expect(ground.mail.messages.map(message => message.to)).toEqual(['teacher@beta.test']);
});

test('the line to the database breaks, hangs and recovers', async () => {
  ground.database.cut();
  await expect(host.call('semesters.list')).rejects.toMatchObject({ message: expect.any(String) });
  ground.database.resume();
  // A slow line must still deliver, unlike the cut one before it and the paused one after it.
  ground.database.delay(20);
  await expect(host.call('semesters.list')).resolves.toEqual([]);

  ground.database.pause();
  let answered = false;
  const late = host.call('semesters.list').then(() => {
    answered = true;
  });
  // Waiting for another reply gives the list time to answer, so `false` below isn't just the
  // result of looking too early. It also shows that the host goes on serving while the database is
  // silent.
  await host.call('auth.getSession');
  expect(answered).toBe(false);
  ground.database.resume();
  await late;
});

test('the clock reaches host and window, and a restart keeps clock, session and address', async () => {
  const { origin } = host;
  await ground.setClock('2031-05-01T10:00:00Z');
  await host.restart();
  expect(host.origin).toBe(origin);
  await open('/semesters', { language: 'en' });
  await page.getByRole('heading', { name: 'Semesters', exact: true }).first().waitFor();
  // 10:00 UTC is 13:00 in Cairo, which has summer time in May. The pattern leaves the clock ten
  // minutes to run on.
  expect(await page.evaluate(() => String(new Date()))).toMatch(/May 01 2031 13:0/);

  const teacher = await make.teacher();
  const file = { fileName: 'mona.png', contentType: 'image/png', bytes: new Uint8Array([1, 2, 3]) };
  const { url } = await host.api.storage.uploadTeacherAvatar({ teacherId: teacher.id, ...file });
  // The file name ends in the upload time in milliseconds, which reveals the clock of the host.
  // Without a match the date is invalid and `toISOString` throws, so the test fails.
  const uploadedAt = new Date(Number(/(\d+)\.png$/.exec(url)?.[1]));
  expect(uploadedAt.toISOString()).toMatch(/^2031-05-01T10:00/);
  expect(ground.storage.objects).toMatchObject([{ contentType: 'image/png', bytes: Buffer.from([1, 2, 3]) }]);
  await expect(fetch(url).then(reply => reply.bytes())).resolves.toEqual(file.bytes);
});

test("a centre's mail settings lead to a server that proves who it is, and can refuse", async () => {
  await ground.pointAtStandIns();
  // Read back from the database, so the message goes out with the settings that are stored for the
  // centre.
  const [{ value }] = await query(`select value from center_settings where key = 'default'`);
  const send = (ca?: Buffer) =>
    createTransport({
      host: value.smtpHost,
      port: value.smtpPort,
      auth: { user: value.smtpUsername, pass: value.smtpPassword },
      requireTLS: true,
      tls: { ca },
    }).sendMail({ from: value.smtpUsername, to: 'mona@example.test', text: 'أهلاً' });
  // Node reads `NODE_EXTRA_CA_CERTS` only when a process starts, so this one, already running, has
  // to pass the certificate itself.
  const trusted = readFileSync(ground.mail.settings.NODE_EXTRA_CA_CERTS);

  // Without the certificate the connection must fail. Only then does the success below show that
  // the server was checked.
  await expect(send()).rejects.toThrow('self-signed');
  await send(trusted);
  expect(ground.mail.messages.at(-1)).toMatchObject({ to: 'mona@example.test', secure: true });
  ground.mail.refuse('mona@example.test');
  await expect(send(trusted)).rejects.toThrow('Mailbox unavailable');
});

test('what a built row refers to is made in its own centre', async () => {
  // Only the centre is given, so the builder has to make the student, group and teacher itself.
  // Had one landed in another centre, its column would differ; had one been missing, the joins
  // would return no row.
  const { id } = await make.enrolment({ tenantId: BETA });
  const centres = await query(
    `select s.tenant_id student, g.tenant_id "group", t.tenant_id teacher from subscriptions e
     join students s on s.id = student_id join groups g on g.id = group_id join teachers t on t.id = teacher_id
     where e.id = $1`,
    [id],
  );
  expect(centres).toEqual([{ student: BETA, group: BETA, teacher: BETA }]);
});
