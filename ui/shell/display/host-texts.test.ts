/*
 * Checks that activities and notifications fall back to the words they came with when their key
 * has no translation, so that an unknown kind still reads as a sentence.
 */
import { expect, test } from 'vitest';
import { translate } from '../../../common/texts.ts';
import type { Translate } from '../contexts/language.tsx';
import { describeActivity } from './activity.ts';
import { notificationTitle } from './notification.ts';

const t: Translate = (key, params) => translate('en', key, params);

test('what has no text of its own is shown as the host wrote it', () => {
  expect(describeActivity('moon.landed', 'Landed on the moon', t)).toBe('Landed on the moon');
  expect(notificationTitle({ title: 'Hello', body: '', i18nKey: 'no.such' }, t)).toBe('Hello');
});
