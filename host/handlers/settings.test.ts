import { beforeEach, describe, expect, test } from 'vitest';
import { REDACTED } from '../../common/centre-settings.ts';
import { ALPHA, startCentre } from '../../tests/support/centre.ts';

const { ground, api, query, hostOf } = await startCentre();
const [teacher, beta] = await Promise.all([hostOf('teacher@alpha.test'), hostOf('owner@beta.test')]);

// Tests compare whole tables and message lists, so a leftover row or message would make them fail.
// Setting `length` to 0 empties the arrays in place.
beforeEach(async () => {
  await query(
    `delete from center_settings; delete from form_configs; delete from activity_log; delete from email_log`,
  );
  ground.mail.messages.length = 0;
  ground.whatsApp.messages.length = 0;
});

const WHATSAPP = 'whatsapp_integration';

describe('the store', () => {
  test('keeps a record whole for its own centre and key, and logs the save', async () => {
    // Without a record, settings read as an empty object but the form config as null.
    expect([await api.settings.get(), await api.formConfig.get()]).toEqual([{}, null]);
    await api.settings.save({ key: 'grade_ladder', value: { ladder: [1], old: true } });
    // A save without `changes` replaces the whole record, so `old` must be gone and not merged.
    await api.settings.save({ key: 'grade_ladder', value: { ladder: [2] } });
    await api.formConfig.save({ config: { version: 1, old: true } });
    await api.formConfig.save({ config: { version: 2 } });

    expect(await api.settings.get('grade_ladder')).toEqual({ ladder: [2] });
    expect(await teacher.api.formConfig.get()).toEqual({ version: 2 });
    expect(await api.settings.get()).toEqual({});
    expect([await beta.api.settings.get('grade_ladder'), await beta.api.formConfig.get()]).toEqual([
      {},
      null,
    ]);
    // Two equal entries, one for each settings save; the form-config saves leave none.
    const entry = { action: 'settings.update', description: 'Updated settings (grade_ladder)' };
    expect(await query('select action, description from activity_log')).toEqual([entry, entry]);
  });

  test('shows the secrets of every record to those who manage settings, and to nobody else', async () => {
    // The empty key shows that a blank secret is not masked: readers get '' and not the marker.
    const main = { smtpHost: 'mail', smtpPassword: 'secret', smsApiKey: '' };
    await api.settings.save({ value: main });
    await api.settings.save({ key: WHATSAPP, value: { token: 'secret' } });
    expect(await api.settings.get()).toEqual(main);

    // This host knows its centre from the environment, but nobody signs in on it.
    const signedOut = await ground.startHost({
      env: { TENANT_ID: ALPHA, DATABASE_URL: ground.database.url },
    });
    for (const reader of [teacher, signedOut]) {
      await expect.poll(() => reader.api.settings.get()).toEqual({ ...main, smtpPassword: REDACTED });
      expect(await reader.api.settings.get(WHATSAPP)).toEqual({ token: REDACTED });
    }
  });

  test('keeps the stored secret for the marker, and never stores the marker', async () => {
    // No password is stored yet, so the marker has nothing to stand for and the field is dropped.
    await api.settings.save({ value: { smtpPassword: REDACTED, smsApiKey: 'sms', whatsappApiKey: 'old' } });
    expect(await api.settings.get()).toEqual({ smsApiKey: 'sms', whatsappApiKey: 'old' });
    // The marker now brings back the stored 'sms', while the empty string really clears
    // `whatsappApiKey`.
    await api.settings.save({ value: { smtpPassword: REDACTED, smsApiKey: REDACTED, whatsappApiKey: '' } });
    expect(await api.settings.get()).toEqual({ smsApiKey: 'sms', whatsappApiKey: '' });
  });

  test('loses the blanks that were pasted around a name or a key, but for those of a password', async () => {
    // Only `smtpHost` loses its blank and line break; those in ' secret ' may belong to the
    // password.
    const typed = { smtpHost: ' mail.test\n', smtpPassword: ' secret ', smtpPort: 25 };
    const meant = { ...typed, smtpHost: 'mail.test' };
    await api.settings.save({ value: typed });
    expect(await query('select value from center_settings')).toEqual([{ value: meant }]);
    // Written past the save operation, so the next read shows that reading trims as well.
    await query('update center_settings set value = $1', [typed]); // as an earlier version stored it
    expect(await api.settings.get()).toEqual(meant);
  });

  test('keeps what each of several people changes at once, from the first save on', async () => {
    const usual = { currency: 'EGP', smtpHost: '', events: { cancelled: true, moved: true } };
    // Two of the changes name different members of `events`. Merging must go below the top level,
    // or one of them would be lost.
    const changes = [{ currency: 'USD' }, { events: { cancelled: false } }, { events: { moved: false } }];
    const changed = { currency: 'USD', smtpHost: '', events: { cancelled: false, moved: false } };
    // Six saves start with nothing stored. The first to arrive in each table supplies `usual` as
    // the base, and the others must add their change to it rather than write their own `usual`
    // over it. The marker sent as `token` has no stored secret and must not appear.
    await Promise.all(
      changes.flatMap(change => [
        api.settings.save({ value: usual, changes: { ...change, token: REDACTED } }),
        api.formConfig.save({ config: usual, changes: change }),
      ]),
    );
    expect([await api.settings.get(), await api.formConfig.get()]).toEqual([changed, changed]);

    // A stored JSON string cannot be merged into, so the save starts from the given `value` and
    // applies the change to that.
    await query(`update center_settings set value = '"text"'`); // as another program may store it
    const { value } = await api.settings.save({ value: usual, changes: { smtpHost: 'mail' } });
    expect(value).toEqual({ ...usual, smtpHost: 'mail' });
  });

  test('takes several first saves at once', async () => {
    // Three saves for each table compete to create the same missing row, and one row in each must
    // remain.
    const saves = [1, 2, 3].flatMap(n => [
      api.settings.save({ value: { n } }),
      api.formConfig.save({ config: { n } }),
    ]);
    await Promise.all(saves);
    expect(
      await query('select key from center_settings union all select key from form_configs'),
    ).toHaveLength(2);
  });

  test("reads the user's centre after a start without the database", async () => {
    await api.settings.save({ value: { smtpHost: 'mail' } });
    await api.formConfig.save({ config: { version: 1 } });
    // The host starts while the database is unreachable, so it cannot have read the centre at
    // startup and must still find it after the sign-in.
    ground.database.cut();
    const late = await ground.startHost({
      env: { TENANT_ID: ALPHA, DATABASE_URL: ground.database.url },
    });
    ground.database.resume();
    await late.signIn('owner@alpha.test');
    expect([await late.api.settings.get(), await late.api.formConfig.get()]).toEqual([
      { smtpHost: 'mail' },
      { version: 1 },
    ]);
  });
});

test('without the right, nothing is saved or sent', async () => {
  // Mail is configured here, so the refusal of the test mail comes from the missing right and not
  // from missing settings.
  await ground.pointAtStandIns();
  for (const call of [
    () => teacher.api.settings.save({ value: {} }),
    () => teacher.api.formConfig.save({ config: {} }),
    () => teacher.api.settings.sendSmtpTest('mona@example.com'),
    () => teacher.api.settings.sendWhatsAppTest('201001234567'),
  ])
    await expect(call()).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  // The record from the setup must survive the refused save of `{}`, which would have replaced it.
  expect(await api.settings.get()).toMatchObject({ smtpEnabled: true });
  expect([...ground.mail.messages, ...ground.whatsApp.messages]).toEqual([]);
});

test("the test mail goes to the sender's own address unless another is given, and every attempt is logged", async () => {
  // The reset left no settings, so this attempt fails, yet it must appear in the mail log below.
  await expect(api.settings.sendSmtpTest('mona@example.com')).rejects.toMatchObject({
    message: 'SMTP is not enabled in Settings → Emails',
  });
  await ground.pointAtStandIns();
  expect(await api.settings.sendSmtpTest('  ')).toEqual({ ok: true, to: 'owner@alpha.test' });

  const centre = await api.tenants.getCurrent();
  expect(ground.mail.messages).toMatchObject([
    { subject: 'Morvelo Pro — SMTP test ✅', html: expect.stringContaining(String(centre?.name)) },
  ]);
  expect(await query('select kind, to_address, status from email_log order by status')).toEqual([
    { kind: 'smtp_test', to_address: 'mona@example.com', status: 'failed' },
    { kind: 'smtp_test', to_address: 'owner@alpha.test', status: 'sent' },
  ]);
});

describe('the WhatsApp test', () => {
  const PHONE = '01001234567';
  // The slash must reach the gateway as part of the id and not split it.
  const gateway = { enabled: false, provider: 'ultramsg', instanceId: 'in/stance', token: 'secret' };

  test('dials as a notice does, also while WhatsApp is switched off', async () => {
    await api.settings.save({ key: WHATSAPP, value: gateway });
    // Arabic digits, the dash and the blank are normalised, and the leading 0 gives way to the
    // country code: the input is read as 01001234567 and dialled as 201001234567.
    expect(await api.settings.sendWhatsAppTest('٠١٠٠-123 4567')).toEqual({
      ok: true,
      to: '201001234567',
      providerMessageId: 1,
    });
    expect(ground.whatsApp.messages).toMatchObject([
      { instanceId: 'in/stance', token: 'secret', to: '201001234567' },
    ]);
  });

  // Each row holds the code, the phone typed, what differs from the complete `gateway` record, and
  // the message. The last row changes nothing, so it alone gets as far as the gateway's refusal.
  test.each([
    ['INVALID_PHONE', '0100', {}, 'Phone number is required'],
    [
      'UNSUPPORTED_PROVIDER',
      PHONE,
      { provider: 'cloud_api' },
      'Only the UltraMSG provider is supported in this build',
    ],
    ['WHATSAPP_CONFIG_INCOMPLETE', PHONE, { token: '' }, 'Instance ID and token are required'],
    ['WHATSAPP_TEST_FAILED', PHONE, {}, 'WhatsApp test failed: no credit'],
  ])('fails with %s', async (code, phone, change, message) => {
    ground.whatsApp.answer({ body: { sent: false, error: 'no credit' } });
    await api.settings.save({ key: WHATSAPP, value: { ...gateway, ...change } });
    await expect(api.settings.sendWhatsAppTest(phone)).rejects.toMatchObject({ code, message });
  });
});
