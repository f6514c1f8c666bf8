import { expect, test } from 'vitest';
import { ALPHA, startScreens } from '../../../tests/support/centre.ts';

const { host, page, open, query, api, make } = await startScreens();
const entries = page.getByRole('main').getByRole('listitem');

test('the log is paged, narrowed, and told in the reader’s language and the centre’s wording', async () => {
  await query("update tenants set vertical = 'academic'");
  await query(
    `insert into activity_log (tenant_id, action, description, created_at)
     select $1::uuid, 'booking_request.approve', 'Approved booking request from طالب ' || n, now() - n * interval '1 hour'
     from generate_series(1, 29) n
     union select $1, 'group.import', 'Imported groups: 4', now() - interval '2 days'`,
    [ALPHA],
  );
  await open('/activity');
  await expect.poll(() => entries.count()).toBe(30); // includes the owner's sign-in
  await page.getByRole('main').getByRole('button', { name: 'الحجوزات' }).click();
  await expect.poll(() => entries.count()).toBe(29);
  await page.getByText('من 1 لـ 30 بس، من أصل 31').waitFor();
  await page.getByRole('main').getByRole('searchbox').fill('حجز من طالب 29');
  await expect
    .poll(() => entries.allInnerTexts())
    .toEqual([expect.stringContaining('قبل طلب حجز من طالب 29')]);

  await page.getByRole('button', { name: 'التالي' }).click();
  await page.getByText('مفيش نشاط مطابق').waitFor();
  await page.getByRole('main').getByRole('searchbox').clear();
  await page.getByRole('button', { name: 'الكل' }).click();
  await page.getByText('استورد شُعب: 4').waitFor();
});

test('an entry says whom it concerns, from what the host really wrote', async () => {
  const [{ id: userId }] = await query(`select id from "user" where email = 'staff@alpha.test'`);
  const [student, from, to] = await Promise.all([
    make.student({ fullName: 'منى سمير' }),
    make.group({ name: 'السبت', capacity: 5 }),
    make.group({ name: 'الأحد', capacity: 5 }),
  ]);
  await query("update tenants set vertical = 'school'");
  await api.users.setActive(userId, false);
  const { id } = await api.subscriptions.create({ studentId: student.id, groupId: from.id });
  const moved = await api.subscriptions.transfer({ subscriptionId: id, targetGroupId: to.id });
  await api.subscriptions.updateStatus(moved.id, 'cancelled');
  await api.subscriptions.delete(moved.id);
  await api.attendance.createSession({ groupId: to.id });
  await api.lessons.cancel({ groupId: from.id, originalDate: '2026-10-10', originalStartTime: '16:00' });

  await open('/activity');
  await expect
    .poll(async () => (await entries.locator('p.muted').allInnerTexts()).slice(0, 7))
    .toEqual([
      'ألغى حصة · السبت',
      'فتح جلسة حضور · الأحد',
      'حذف حجز · منى سمير',
      'غيّر حالة حجز: active → cancelled · منى سمير',
      'نقل طالب من السبت to الأحد · منى سمير',
      'أضاف حجز · منى سمير',
      'وقّف مستخدم · staff@alpha.test',
    ]);
});

test('the address stands beside a name that another account has too', async () => {
  const rename = (email: string, name: string) =>
    query('update "user" set name = $2 where email = $1', [email, name]);
  await rename('owner@alpha.test', 'هاني عادل');
  await rename('moderator@alpha.test', 'ندى');
  await query(
    `insert into activity_log (tenant_id, user_id, user_email, user_name, action, description)
     select tenant_id, id, email, 'هانى عادل', 'booking.delete', 'Deleted booking' from "user" where email = 'moderator@alpha.test'`,
  );
  await open('/activity');
  await entries.filter({ hasText: 'هانى عادل' }).getByText('moderator@alpha.test').waitFor();
  await open('/');
  await entries.filter({ hasText: 'هانى عادل' }).getByText('moderator@alpha.test').waitFor();
});

test('a moderator is sent to the dashboard', async () => {
  await host.signIn('moderator@alpha.test');
  await open('/activity');
  await expect.poll(() => new URL(page.url()).hash).toBe('#/');
});
