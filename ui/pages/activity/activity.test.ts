import { expect, test } from 'vitest';
import { ALPHA, startScreens } from '../../../tests/support/centre.ts';

const { host, page, open, query } = await startScreens();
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
  await expect.poll(() => entries.count()).toBe(30); // with the owner's sign-in
  await page.getByRole('main').getByRole('button', { name: 'الحجوزات' }).click();
  await expect.poll(() => entries.count()).toBe(29);
  await page.getByRole('main').getByRole('searchbox').fill('طالب 29');
  await expect
    .poll(() => entries.allInnerTexts())
    .toEqual([expect.stringContaining('قبل طلب حجز من طالب 29')]);

  await page.getByRole('button', { name: 'التالي' }).click();
  await page.getByText('مفيش نشاط مطابق').waitFor();
  await page.getByRole('main').getByRole('searchbox').clear();
  await page.getByRole('button', { name: 'الكل' }).click();
  await page.getByText('استورد شُعب: 4').waitFor();
});

test('a moderator is sent to the dashboard', async () => {
  await host.signIn('moderator@alpha.test');
  await open('/activity');
  await expect.poll(() => new URL(page.url()).hash).toBe('#/');
});
