import { expect, test } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';

const { ground, api, query } = await startCentre();
await ground.pointAtStandIns();
await query(`update center_settings set value = value || '{"bookingEmailOtpRequired": true}'`);

async function issue(email: string, locale?: string) {
  const { otpId } = await api.bookingOtp.request(email, locale);
  const mail = ground.mail.messages.at(-1);
  return { otpId, mail, code: mail?.text.match(/\d{6}/)?.[0] ?? '' };
}

let families = 0;
const submit = (gate: { otpVerifiedToken?: string; verifiedEmail?: string }) =>
  api.bookingRequests.create({ studentName: 'Omar', parentPhone: `0100${++families}`, ...gate });

const codesOf = async (calls: Promise<unknown>[]) =>
  (await Promise.allSettled(calls))
    .map(call => (call.status === 'rejected' ? call.reason.code : 'ok'))
    .sort();

test('a mailed code proves the address for one submission, and is stored and logged nowhere', async () => {
  const { otpId, code, mail } = await issue(' Mona@Example.test ', 'ar');
  expect(mail).toMatchObject({
    to: 'mona@example.test',
    subject: expect.stringMatching(`^كود تأكيد .*${code}$`),
  });
  const kept = await query(`select subject from email_log union all select code_hash from booking_otps`);
  expect(kept).toHaveLength(2);
  expect(JSON.stringify(kept)).not.toMatch(new RegExp(`\\b${code}\\b`));

  await expect(api.bookingOtp.verify(otpId, 'wrong')).rejects.toMatchObject({ details: { attemptsLeft: 4 } });
  const { verifiedToken: otpVerifiedToken, email } = await api.bookingOtp.verify(otpId, ` ${code} `);
  await expect(api.bookingOtp.verify(otpId, code)).rejects.toMatchObject({ code: 'OTP_CONSUMED' });

  expect(
    await codesOf([submit({}), submit({ otpVerifiedToken, verifiedEmail: 'else@example.test' })]),
  ).toEqual(['OTP_EMAIL_MISMATCH', 'OTP_REQUIRED']);
  const twice = [submit({ otpVerifiedToken, verifiedEmail: email }), submit({ otpVerifiedToken })];
  expect(await codesOf(twice)).toEqual(['OTP_TOKEN_INVALID', 'ok']);
  expect(await query('select parent_email from booking_requests')).toEqual([{ parent_email: email }]);
});

test('guesses sent at once get five tries between them', async () => {
  const { otpId, code } = await issue('guessed@example.test');
  const answers = await codesOf(Array.from({ length: 12 }, () => api.bookingOtp.verify(otpId, 'wrong')));
  expect(answers).toEqual([
    ...Array(4).fill('INVALID_OTP_CODE'),
    ...Array(7).fill('OTP_CONSUMED'),
    'OTP_TOO_MANY_ATTEMPTS',
  ]);
  await expect(api.bookingOtp.verify(otpId, code)).rejects.toMatchObject({ code: 'OTP_CONSUMED' });
});

test('an address gets one code a minute, even when its mail was refused', async () => {
  const ask = () => api.bookingOtp.request('eager@example.test');
  ground.mail.refuse('recipients');
  expect(await codesOf([ask(), ask(), api.bookingOtp.request('no@domain')])).toEqual([
    'INVALID_EMAIL',
    'OTP_RATE_LIMITED',
    'OTP_SEND_FAILED',
  ]);
  ground.mail.refuse(null);
  await query(`update booking_otps set created_at = created_at - interval '60 seconds'`);
  await expect(ask()).resolves.toMatchObject({ resendAfterSeconds: 60 });
});

test('a code lasts ten minutes and its token thirty', async () => {
  const [late, timely] = [await issue('late@example.test'), await issue('timely@example.test')];
  const { verifiedToken: otpVerifiedToken } = await api.bookingOtp.verify(timely.otpId, timely.code);
  await ground.setClock(new Date(Date.now() + 601_000));
  await expect(api.bookingOtp.verify(late.otpId, late.code)).rejects.toMatchObject({ code: 'OTP_EXPIRED' });
  await ground.setClock(new Date(Date.now() + 1_801_000));
  await expect(submit({ otpVerifiedToken })).rejects.toMatchObject({ code: 'OTP_TOKEN_EXPIRED' });
  await ground.setClock(null);
});

test('settings that cannot be read do not open the gate', async () => {
  await query('alter table center_settings rename to hidden');
  await expect(submit({})).rejects.toThrow('center_settings');
  await query('alter table hidden rename to center_settings');
});
