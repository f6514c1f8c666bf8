import { expect, test } from 'vitest';
import { translate } from '../common/texts.ts';
import { resolveNotification } from '../host/lib/desktop-push/texts.ts';
import { describeActivity } from '../ui/pages/activity/entry.ts';
import type { VerticalT } from '../ui/shell/contexts/language.tsx';

const t: VerticalT = (key, params) => translate('en', key, params);

test('what has no text of its own is shown as the host wrote it', () => {
  expect(describeActivity('moon.landed', 'Landed on the moon', t)).toBe('Landed on the moon');
  expect(resolveNotification({ title: 'Hello', body: '', i18nKey: 'no.such' }, 'en').title).toBe('Hello');
});

test('a notice that lacks what its text names is shown as it is stored', () => {
  const stored = { title: 'New enrollment', body: 'آدم enrolled' };
  const notice = { ...stored, i18nKey: 'notifications.events.subscription_created' };
  expect(resolveNotification(notice, 'en').body).toBe(stored.body);
});

test.for([
  ['user.create', 'Created user a@b.eg (staff)', 'أضاف مستخدم (staff)'],
  ['booking.status_change', 'Booking status: active → cancelled', 'غيّر حالة حجز: active → cancelled'],
  ['booking_request.approve', 'Approved booking request from منى', 'قبل طلب حجز من منى'],
  ['auth.signout', 'a@b.eg signed out', 'سجّل الخروج'],
] as const)('after the name of %s stands what the host wrote', ([action, description, told]) => {
  expect(describeActivity(action, description, (key, params) => translate('ar', key, params))).toBe(told);
});
