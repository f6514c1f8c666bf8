import { beforeEach, expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';
import { dayBucketLabel } from './day-groups.ts';

const { page, open, query } = await startScreens({ clock: '2026-03-10T12:00:00Z', timeZone: 'UTC' });
const bell = page.getByRole('button', { name: 'الإشعارات', exact: true });
const panel = page.getByRole('dialog');
const shows = (text: string) => bell.getByText(text, { exact: true }).waitFor();

beforeEach(async () => {
  await query(`truncate notifications;
    insert into notifications (tenant_id, user_id, type, title, i18n_key, i18n_params, link, created_at)
    select tenant_id, id, 'booking_request', 'Stored ' || n,
      'notifications.events.' || case when n = 1 then 'booking_request_new' else 'unknown' end, '{"studentName": "عمر"}',
      case when n = 1 then '/semesters' end, timestamptz '2026-03-10 12:00Z' - n * interval '2 hours'
    from "user", generate_series(1, 101) as n where email = 'owner@alpha.test'`);
});

test('the bell leads to a notice, and counts down as notices are read', async () => {
  await open('/support');
  await shows('99+');
  await bell.click();
  await panel.getByText('Stored 12').waitFor();
  expect(await panel.getByRole('listitem').count()).toBe(12);
  await panel.getByText('عمر قدّم طلب حجز').click();
  await page.waitForURL(/#\/semesters$/);

  await bell.click();
  await panel.getByText('Stored 2', { exact: true }).click();
  await shows('99');

  await bell.click();
  await panel.getByRole('tab').last().click();
  await expect.poll(() => panel.getByRole('listitem').count()).toBe(10);
  await panel.locator('button:has(.lucide-check-check)').click();
  await panel.locator('.empty').waitFor();
  expect(await bell.textContent()).toBe('');
  expect(await query('select from notifications where read_at is null')).toEqual([]);
});

test('the page groups the newest hundred by day, and its unread tab empties when all are read', async () => {
  await open('/notifications', { language: 'en' });
  const main = page.getByRole('main');
  await main.getByText('101 total').waitFor();
  expect(await main.getByRole('heading', { level: 2 }).allTextContents()).toEqual([
    'Today',
    'Yesterday',
    'Last 7 days',
  ]);
  expect(await main.locator('.pager p').textContent()).toBe('Showing 1–25 of 100 notifications');

  await main.getByRole('tab', { name: 'Unread' }).click();
  await main.getByText('Stored 2', { exact: true }).waitFor();
  await main.getByRole('button', { name: 'Mark all read' }).click();
  await main.getByText('No unread notifications right now').waitFor();
});

test.each([
  ['03-11T09:00', 'today'],
  ['03-09T23:59', 'yesterday'],
  ['03-03T00:00', 'last_7_days'],
  ['03-02T23:59', 'last_30_days'],
  ['02-07T23:59', 'older'],
])('a minute after midnight on 10 March, %s is %s', (created, label) => {
  expect(dayBucketLabel(new Date(`2026-${created}`), new Date('2026-03-10T00:01'))).toBe(label);
});
