import { readFileSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { SMTPServer } from 'smtp-server';
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { correctClock, now } from '../../../common/clock.ts';
import { getPool } from '../../../db/client.ts';
import { ALPHA, BETA } from '../../../local/sample/index.ts';
import { listen } from '../../../local/stand-ins/listen.ts';
import { startGround } from '../../../tests/support/ground.ts';
import { clearCurrentSession, type SessionContext, setCurrentSession } from '../identity/session.ts';
import { sendMail } from '../mail/send.ts';
import { connectionOptions, isSmtpConfigured } from '../mail/transport.ts';
import { notifyAdmins, notifyUsers } from './inbox.ts';
import type { NotificationRecipient } from './notice.ts';
import { sendNotification } from './service.ts';

const ground = await startGround();
const { mail, whatsApp } = ground;
const { query } = ground.database;
vi.stubEnv('DATABASE_URL', ground.database.url);
vi.stubEnv('WHATSAPP_GATEWAY_URL', whatsApp.url);
const usualAuthorities = getCACertificates();

afterAll(async () => {
  await getPool().end();
  await ground.stop();
});

beforeEach(async () => {
  setDefaultCACertificates([readFileSync(mail.settings.NODE_EXTRA_CA_CERTS, 'utf8')]);
  clearCurrentSession();
  mail.refuse(null);
  mail.hangUp();
  whatsApp.answer(null);
  Object.assign(whatsApp.phone, { state: 'authenticated', strangers: [] });
  mail.messages.length = mail.logins.length = whatsApp.messages.length = 0;
  await query(`truncate email_log, center_settings; update tenants set vertical = 'school'`);
  await ground.pointAtStandIns();
});

const change = (key: string, fields: object) =>
  query('update center_settings set value = value || $2 where key = $1', [key, JSON.stringify(fields)]);
const logged = () => query(`select * from email_log order by to_address like '%@%' desc, sent_at`);

const omar: NotificationRecipient = {
  name: 'Omar',
  email: 'omar@family.test',
  phone: '010 0123 4567',
  locale: 'en',
};
const reference = { type: 'lesson_override', id: 'override-1' };

async function cancelLesson(...recipients: NotificationRecipient[]) {
  const lesson = { groupName: 'Physics', lessonDate: '2025-03-07', lessonTime: '16:00', centerName: 'Nile' };
  const payload = { event: 'lesson_cancelled', ...lesson, _vertical: 'school' } as const;
  const sent = await sendNotification({ tenantId: ALPHA, recipients, payload, reference });
  return { ...sent, statuses: sent.results.map(({ channel, status }) => `${channel} ${status}`) };
}

test('each family is told on both channels in turn, in the wording of the centre', async () => {
  await query(`update tenants set vertical = 'academic'`);
  const { statuses, anySent } = await cancelLesson(
    omar,
    { ...omar, email: null, phone: '0100' },
    { ...omar, email: ' ', phone: null },
  );

  expect(statuses).toEqual([
    'email sent',
    'whatsapp sent',
    'email skipped',
    'whatsapp failed',
    'email skipped',
    'whatsapp skipped',
  ]);
  expect(anySent).toBe(true);
  const subject = 'Session cancelled — Physics on Friday, 7/3/2025';
  expect(mail.messages).toMatchObject([{ to: omar.email, subject, secure: true }]);
  expect(whatsApp.messages).toMatchObject([
    { to: '201001234567', priority: '10', body: expect.stringContaining('*Physics* session') },
  ]);
  expect(await logged()).toMatchObject([
    {
      tenant_id: ALPHA,
      kind: 'lesson_cancelled',
      status: 'sent',
      subject,
      reference_id: reference.id,
      error_message: null,
    },
    { to_address: '201001234567', kind: 'lesson_cancelled', status: 'sent', reference_id: reference.id },
  ]);
});

test('a mail server that never greets keeps WhatsApp waiting not at all, and is tried by one mail at a time', async () => {
  const connections: Socket[] = [];
  const silent = createServer(socket => connections.push(socket));
  onTestFinished(() => void silent.close());
  await change('default', { smtpPort: await listen(silent) });

  const round = cancelLesson(
    ...Array.from({ length: 12 }, (_, child) => ({ ...omar, name: `Omar ${child}` })),
  );
  await expect.poll(() => whatsApp.messages.length).toBe(12);
  expect(connections).toHaveLength(1);
  await change('default', { smtpEnabled: false });
  silent.on('connection', socket => socket.destroy());
  connections[0]?.destroy();
  const { statuses, results } = await round;
  expect(statuses).toEqual(Array(12).fill(['email failed', 'whatsapp sent']).flat());
  expect(results[22]?.recipient.name).toBe('Omar 11');
});

test.each<[object, string[]]>([
  [{ enabled: false }, []],
  [{ events: { lesson_cancelled: false } }, ['whatsapp skipped']],
  [{ events: { lesson_rescheduled: false } }, ['whatsapp sent']],
  [{ token: '' }, ['whatsapp failed']],
])('with the WhatsApp record changed to %j', async (fields, expected) => {
  await change('whatsapp_integration', fields);
  expect((await cancelLesson(omar)).statuses).toEqual(['email sent', ...expected]);
  expect(whatsApp.messages).toHaveLength(expected.includes('whatsapp sent') ? 1 : 0);
});

test.each([
  [{ body: { sent: true } }, undefined],
  [{ body: { sent: 'false', error: 'Wrong token any-token' } }, 'Wrong token __redacted__'],
  [{ body: { error: [{ to: 'invalid' }] } }, '[{"to":"invalid"}]'],
  [{ status: 500, body: '<html>' }, 'HTTP 500'],
])('a refused mail and the gateway answering %j fail nothing else', async (reply, error) => {
  mail.refuse('recipients');
  whatsApp.answer(reply);
  const { results, anySent } = await cancelLesson(omar);

  expect(results.map(result => result.error)).toEqual([
    expect.stringContaining('Mailbox unavailable'),
    error,
  ]);
  expect(anySent).toBe(!error);
  expect(await logged()).toMatchObject([
    { status: 'failed', error_message: results[0]?.error },
    { status: error ? 'failed' : 'sent', error_message: error ?? null },
  ]);
});

test('who has no WhatsApp counts as not told, and nobody does while the phone is not linked', async () => {
  const stranger = { ...omar, email: null, phone: '010 0123 4599' };
  whatsApp.phone.strangers = ['201001234599'];
  expect((await cancelLesson(stranger, omar, stranger)).statuses).toEqual([
    ...['email skipped', 'whatsapp failed'],
    ...['email sent', 'whatsapp sent'],
    ...['email skipped', 'whatsapp failed'],
  ]);
  whatsApp.phone.strangers = []; // he installs it, which the gateway says only if it is asked anew
  expect((await cancelLesson(stranger)).anySent).toBe(true);

  whatsApp.phone.state = 'qr';
  whatsApp.messages.length = 0;
  const { statuses, outages } = await cancelLesson(omar, omar);
  expect(statuses).toEqual(['email sent', 'whatsapp failed', 'email sent', 'whatsapp failed']);
  expect(outages).toEqual([{ reason: 'whatsapp_unlinked' }]);
  expect(whatsApp.messages).toEqual([]);
});

const message = {
  to: 'omar@family.test',
  subject: 'Your code: 482913',
  text: 'text',
  html: 'html',
  logKind: 'booking_otp',
};

test("mail is the signed-in user's centre's, under any sender name, and its code stays out of the log", async () => {
  await expect(sendMail(message)).rejects.toThrow('SMTP is not enabled in Settings → Emails');
  setCurrentSession({ user: { tenantId: ALPHA } } as SessionContext);
  expect(await isSmtpConfigured()).toBe(true);
  await change('default', { smtpFromName: 'The "Nile"\r\nBcc: spy@else.test' });
  await sendMail({ ...message, logSubject: 'Your code' });

  expect(mail.messages).toMatchObject([
    { to: message.to, subject: message.subject, from: expect.stringMatching(/Nile.*<info@centre.test>$/s) },
  ]);
  expect(await logged()).toMatchObject([
    { tenant_id: null, status: 'failed', error_message: 'SMTP is not enabled in Settings → Emails' },
    { tenant_id: ALPHA, status: 'sent', subject: 'Your code' },
  ]);
});

test('a mail has the right date even if the computer has a wrong one', async () => {
  onTestFinished(() => correctClock(0));
  correctClock(30 * 24 * 60 * 60_000);
  await sendMail({ ...message, tenantId: ALPHA });
  expect(Math.abs(+now() - Number(mail.messages[0]?.date))).toBeLessThan(60_000);
});

test('mail goes through an antivirus whose certificate only the system trusts', async () => {
  setDefaultCACertificates(usualAuthorities);
  vi.stubEnv('SSL_CERT_FILE', mail.settings.NODE_EXTRA_CA_CERTS); // the system's list
  await sendMail({ ...message, tenantId: ALPHA });
  expect(mail.messages).toHaveLength(1);
});

test('no mail goes to a server whose certificate nobody vouches for', async () => {
  setDefaultCACertificates(usualAuthorities);
  await expect(sendMail({ ...message, tenantId: ALPHA })).rejects.toMatchObject({
    reason: 'mail_certificate',
  });
});

test.each<[string, object, 'login' | null]>([
  ['mail_server_unknown', { smtpHost: 'smtp.nowhere.invalid' }, null],
  ['mail_server_silent', { smtpPort: 1 }, null],
  ['mail_security_differs', { smtpSecure: 'ssl' }, null],
  ['mail_certificate_of', { smtpHost: 'localhost' }, null],
  ['mail_login_refused', {}, 'login'],
])('a mail that cannot go out says why: %s', async (reason, fields, refused) => {
  await change('default', fields);
  mail.refuse(refused);
  await expect(sendMail({ ...message, tenantId: ALPHA })).rejects.toMatchObject({ reason });
});

const DISABLED = '535 5.7.139 Authentication unsuccessful, basic authentication is disabled.';
const NOT_ACCEPTED = '535 5.7.8 Username and Password not accepted. a1-2b.3 - gsmtp';
const LETTERS = 'abcdefghijklmnop';

test.each<[string, 'login' | 'recipients', string, object?]>([
  ['mail_passwords_off', 'login', DISABLED],
  [
    'mail_login_refused',
    'login',
    '535 5.7.139 Authentication unsuccessful, the user credentials were incorrect.',
  ],
  ['mail_app_password', 'login', NOT_ACCEPTED],
  ['mail_login_refused', 'login', NOT_ACCEPTED, { smtpPassword: LETTERS }],
  ['mail_limit', 'recipients', '550 5.4.5 Daily user sending limit exceeded. a1-2b.3 - gsmtp'],
  ['mail_limit', 'recipients', '554 5.2.0 STOREDRV.Submission.Exception:SubmissionQuotaExceededException'],
  ['mail_address_refused', 'recipients', '552 5.2.2 The recipient 5.4.5 is out of storage space'],
])('a server’s refusal is told as %s: %s, %s', async (reason, refused, reply, fields = {}) => {
  await change('default', fields);
  mail.refuse(refused, reply);
  await expect(sendMail({ ...message, tenantId: ALPHA })).rejects.toMatchObject({ reason });
});

test('once the account has reached its limit, the others of a round are not tried, and the reason is given', async () => {
  mail.refuse('recipients', '550 5.4.5 Daily user sending limit exceeded');
  const { outages } = await cancelLesson(omar, omar, omar);
  expect(outages).toEqual([{ reason: 'mail_limit' }]);
  expect(mail.logins).toHaveLength(1);
});

test('mails that follow each other share a login, ten at most, and go out anew if the server has hung up', async () => {
  await cancelLesson(...Array.from({ length: 12 }, () => omar));
  expect(mail.logins).toHaveLength(2);
  mail.hangUp();
  expect((await cancelLesson(omar)).statuses).toContain('email sent');
  expect(mail.messages).toHaveLength(13);
});

test('a server without STARTTLS gets the password only where none is demanded, and cannot quote it into the log', async () => {
  const logins: unknown[] = [];
  const plain = new SMTPServer({
    disabledCommands: ['STARTTLS'],
    allowInsecureAuth: true,
    disableReverseLookup: true,
    onAuth({ password }, _session, done) {
      logins.push(password);
      done(new Error(`${password} is wrong${'!'.repeat(1500)}`));
    },
  });
  onTestFinished(() => plain.close());
  await change('default', { smtpPort: await listen(plain.server) });

  await expect(sendMail({ ...message, tenantId: ALPHA })).rejects.toThrow(/STARTTLS/);
  expect(logins).toEqual([]);

  await change('default', { smtpSecure: 'none' });
  await expect(sendMail({ ...message, tenantId: ALPHA })).rejects.toThrow('__redacted__ is wrong');
  const [, { error_message }] = await logged();
  expect(error_message).toHaveLength(1000);
  expect(error_message).not.toContain('any-password');
});

test.each([
  ['none', 465, { secure: true, requireTLS: false }],
  ['ssl', 587, { secure: true, requireTLS: false }],
  ['tls', 0, { secure: false, requireTLS: true, port: 587 }],
] as const)('security %s on port %i connects with %j', (smtpSecure, smtpPort, expected) => {
  expect(connectionOptions({ smtpSecure, smtpPort })).toMatchObject(expected);
});

test("a notice to staff reaches the centre's active holders of the roles, all of them or none", async () => {
  await query(`update "user" set is_active = false where role = 'admin'`);
  await notifyAdmins(BETA, { type: 'user_created', title: 'New user added' });
  const owners = await query('select id from "user" where tenant_id = $1 and role = $2', [
    BETA,
    'super_admin',
  ]);
  await notifyUsers(BETA, [owners[0].id, 'nobody'], { type: 'user_created', title: 'Lost' });

  expect(await query('select user_id as id from notifications')).toEqual(owners);
});
