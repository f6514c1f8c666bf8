/*
 * Checks that a change made by the owner on a second host reaches a moderator's open page, either
 * when he presses an entry or when the window gets the focus back. The tests share that page and
 * the rows of the centre. A permission that one test sets is still set in the next, so a test that
 * depends on one sets it first.
 */
import { expect, test } from 'vitest';
import type { PermissionKey } from '../db/permission-catalog.ts';
import { ALPHA, startScreens } from './support/centre.ts';

const { page, open, make, query, hostOf, button, dialog } = await startScreens({
  user: 'moderator@alpha.test',
});
const owner = (await hostOf('owner@alpha.test')).api;

const grant = (permissionKey: PermissionKey, granted: boolean) =>
  owner.permissions.setRolePermission({ role: 'moderator', permissionKey, granted });

test('a right that was just granted is there at the next press on the page’s own entry', async () => {
  const group = await make.group();
  await query(
    `insert into booking_requests (tenant_id, requested_group_id, subject_id, student_name, parent_phone)
     values ($1, $2, $3, 'سارة', '01001234567')`,
    [ALPHA, group.id, group.subjectId],
  );
  await grant('booking_requests.approve', false);
  await open('/booking-requests');
  const approve = button('قبول');
  // Waiting for the disabled button first proves that the page was shown without the right, so the
  // enabled one below can only be due to the grant.
  await approve.and(page.locator(':disabled')).waitFor();
  await grant('booking_requests.approve', true);
  await page.getByRole('link', { name: 'طلبات الحجز' }).click();
  await approve.and(page.locator(':enabled')).waitFor();
});

test('a branch that a colleague has just opened is there at the next entry that is pressed', async () => {
  await open('/students');
  // Leaves the students page before the branch exists, so that the next press opens that page
  // anew.
  await page.getByRole('link', { name: 'المجموعات' }).click();
  await owner.branches.create({ name: 'فرع سموحة' });
  await page.getByRole('link', { name: 'الطلاب' }).click();
  await button('كل الفروع').waitFor();
});

test('a half-filled form outlasts the right to its page, which does not open again', async () => {
  await grant('users.view', true);
  await open('/users');
  await button('إضافة مستخدم').click();
  const name = dialog.getByLabel('الاسم');
  await name.fill('منى');
  await grant('users.view', false);
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  // The open dialog hides the rest of the page from the accessibility tree. Without
  // `includeHidden`, the link would count as detached at once.
  await page.getByRole('link', { name: 'المستخدمين', includeHidden: true }).waitFor({ state: 'detached' });
  expect(await name.inputValue()).toBe('منى');

  await button('إلغاء').click();
  await page.getByRole('link', { name: 'الطلاب' }).click();
  await page.getByRole('main', { name: 'الطلاب' }).waitFor(); // until then, the old page is still open
  // The page is still in the history, but without the right, going back to it ends at the start
  // page.
  await page.goBack();
  await expect.poll(() => new URL(page.url()).hash).toBe('#/');
});
