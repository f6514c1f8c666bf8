/*
 * Checks the lookup of texts and the messages for errors against the program's own locale files.
 * `translate` is called directly in both languages, while `errToMessage` gets it through `t`,
 * which is fixed to English, so the expected messages are the English wordings.
 */
import { expect, test } from 'vitest';
import type { VerticalT } from '../ui/shell/contexts/language.tsx';
import { errToMessage } from '../ui/shell/data/errors.ts';
import { type TextKey, translate } from './texts.ts';

const t: VerticalT = (key, params) => translate('en', key, params);

// The Arabic range gets no `total`, so `{total}` stays in the text. `login` is a group of texts
// and no text itself, so it comes back as an unknown key does.
test.each([
  ['en', 'login.reset_sent_title', undefined, 'Check your email'],
  ['ar', 'common.showing_range', { from: 1, to: 10 }, 'عرض 1-10 من {total}'],
  ['ar', 'action.save_settings', undefined, 'حفظ الإعدادات'],
  ['en', 'no.such.text', { name: 'x' }, 'no.such.text'],
  ['en', 'login', undefined, 'login'],
] as const)('%s %s', (language, key, params, text) => {
  expect(translate(language, key, params)).toBe(text);
});

const LOST = 'Network error. Please try again.';

// A code that has a text wins over the fallback and the message. `HTTP_502` falls through to the
// fallback, and the host's own message is told where there is neither.
test.each<[object | null, TextKey | undefined, string]>([
  [{ code: 'GROUP_FULL', message: 'x' }, 'login.err_login_failed', 'This group is full.'],
  [{ code: 'OTP_TOKEN_INVALID' }, undefined, 'That code is not correct.'],
  [{ code: '22003' }, undefined, 'One of the numbers is too large. Check it and try again.'],
  [{ code: 'HTTP_502', message: 'x' }, 'login.err_login_failed', 'Login failed'],
  [{ message: 'Branch not found' }, undefined, 'Branch not found'],
  [{ name: 'NetworkError', message: 'x' }, 'login.err_login_failed', LOST],
  [{ code: 'CONNECTION_LOST', message: 'connect ECONNRESET' }, 'attendance.toast.delete_failed', LOST],
  [
    { code: 'OUTCOME_UNKNOWN', message: 'Connection terminated before' },
    'users.toast.reset_failed',
    t('errors.outcome_unknown'),
  ],
  [{ message: '' }, undefined, 'Something went wrong. Please try again.'],
  [null, undefined, 'Something went wrong. Please try again.'],
])('%o is told as its code, the screen or the host says it', (error, fallback, message) => {
  expect(errToMessage(error, t, fallback)).toBe(message);
});
