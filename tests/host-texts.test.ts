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
  ['user.create', 'Created user a@b.eg (staff)', 'أضاف مستخدم (موظف)'],
  ['user.role_change', 'Changed a@b.eg role: staff → ghost', 'غيّر دور مستخدم: موظف ← ghost'],
  ['user.set_branch', 'Unpinned a@b.eg from branch scope', 'غيّر فرع مستخدم (كل الفروع)'],
  ['booking.status_change', 'Booking status: active → cancelled', 'غيّر حالة حجز: نشط ← ملغي'],
  [
    'student.delete',
    'Deleted student: staff (with 3 attendance record(s))',
    'حذف طالب: staff (ومعاه 3 سجلات حضور)',
  ],
  ['booking.transfer', 'Transferred علي from السبت to الأحد', 'نقل طالب من السبت إلى الأحد'],
] as const)('%s is told in Arabic but for its names', ([action, description, told]) => {
  expect(describeActivity(action, description, (key, params) => translate('ar', key, params))).toBe(told);
});
