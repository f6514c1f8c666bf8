import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';
import { makeCountedCentre } from '../../../tests/support/counted-centre.ts';
import { personAt } from '../../../tests/support/person.ts';

const { api, host, make, page, open, query } = await startScreens({ clock: '2026-03-20T10:00Z' });

const card = (title: string) => page.locator('section', { has: page.getByRole('heading', { name: title }) });
const { figures } = personAt(page);
const dismissal = () => page.evaluate(() => localStorage.getItem('morvelo:getting-started-dismissed'));

test('a new centre is led to its next step, and sees calm empty cards', async () => {
  await make.teacher({ active: false });
  const past = await make.group({ status: 'inactive', teacherId: null, subjectId: null, semesterId: null });
  await make.enrolment({ groupId: past.id, createdAt: new Date(0) });
  await open('/');
  await page.getByText('خلصت 2 من 6').waitFor();
  await card('نمو التسجيل').getByText('لسه مفيش بيانات').waitFor();
  expect(await page.getByRole('main').innerText()).not.toMatch(/NaN|عمولات/);

  await page.locator('[aria-current=step]').getByRole('button', { name: 'ابدأ' }).click();
  await page.waitForURL(/#\/subjects$/);
  await page.goBack();
  await page.getByRole('button', { name: 'إخفاء' }).click();
  await card('ابدأ هنا').waitFor({ state: 'detached' });
  await expect.poll(dismissal).toBe('1');
});

test('a running centre sees its figures, charts and commissions, and no checklist', async () => {
  const { amr } = await makeCountedCentre(make);
  await query(`update teachers set commission_type = 'percent' where id = $1`, [amr.id]);
  const { results } = await api.commissions.settle({ periodStart: '2026-02-01', periodEnd: '2026-02-28' });
  await api.commissions.updateEntry({ id: results[0]?.entryId as string, patch: { adjustment: 1234.5 } });

  await open('/', { language: 'en' });
  await expect
    .poll(figures)
    .toEqual([
      'Total Students 5 67% 3 previous semester',
      'Active Subscriptions 5 of 10 seats',
      'Occupancy Rate 50% 5 / 10 filled',
      'Top Subject 5 Physics',
    ]);
  await card('Enrollment Growth').getByText('Mar 26').waitFor();
  await card('Group Capacity').getByText('1 full').waitFor();
  await card('Pending Requests')
    .getByRole('link', { name: /Applicant 4.*Physics B.*E-wallet/ })
    .waitFor();
  await card('Recent Activity').waitFor();
  await expect.poll(dismissal).toBe('1');

  const commissions = card('Teacher commissions');
  await commissions.getByText('1,235 EGP').waitFor();
  await commissions.getByRole('button', { name: 'Current semester' }).click();
  await commissions.getByText('Nobody has settled this period yet.').waitFor();
});

test('the first page says that nobody is owed anything only so far, and that it counts all branches', async () => {
  await query(`update teacher_commission_entries set settled_at = '2026-02-27T10:00Z', paid_at = settled_at`);
  await api.branches.create({ name: 'المعادي' });
  await open('/');
  await card('عمولات المدرسين').getByText('الفترة دي اتحسبت يوم').waitFor();
  const ofAll = page.getByRole('main').getByText('(كل الفروع)');
  expect(await ofAll.count()).toBe(0);
  await page.getByTitle('الفرع', { exact: true }).click();
  await page.getByRole('menuitem', { name: 'المعادي' }).click();
  await ofAll.waitFor();
});

test('a failure replaces the page, which can be tried again', async () => {
  await query('alter table booking_requests rename to gone');
  await open('/');
  await page
    .getByText('فشل تحميل لوحة التحكم')
    .waitFor()
    .finally(() => query('alter table gone rename to booking_requests'));
  await page.getByRole('button', { name: 'تحديث' }).click();
  await card('أداء المدرسين').waitFor();
});

test('a teacher sees neither the pay of the others nor what they did', async () => {
  await host.signIn('teacher@alpha.test');
  await open('/');
  await card('نمو التسجيل').getByText('Mar 26').waitFor();
  expect(await page.getByRole('main').innerText()).not.toMatch(/عمولات|النشاط الأخير/);
});
