import { expect, test } from 'vitest';
import { ALPHA, startScreens } from '../../../tests/support/centre.ts';

const { ground, page, open, api, query } = await startScreens();

const save = page.getByRole('button', { name: 'حفظ التغييرات' });
const box = (name: string) => page.getByRole('checkbox', { name, exact: true });
const chooseRole = (name: string) => page.getByRole('button', { name, exact: true }).click();
const grantsOf = async (role: string): Promise<string[]> =>
  (
    await query('select permission_key from role_permissions where tenant_id = $1 and role = $2', [
      ALPHA,
      role,
    ])
  )
    .map(row => row.permission_key)
    .sort();

test('a save stores one role, and "select all" acts on what the search leaves', async () => {
  const before = await grantsOf('moderator');
  await open('/permissions');
  await box('الطلاب: حذف').uncheck(); // for the admin role, and never saved
  await chooseRole('مشرف');
  await page.getByRole('searchbox').fill('semesters');
  await box('تحديد الكل').uncheck();
  await save.click();
  await page.getByText('تم الحفظ').waitFor();

  expect(await grantsOf('moderator')).toEqual(before.filter(key => !key.startsWith('semesters.')));
  expect(await grantsOf('admin')).toContain('students.delete');
  await page.getByRole('searchbox').fill('');
  await chooseRole('مدير');
  await expect.poll(() => box('الطلاب: حذف').isChecked()).toBe(true);
});

test('another role that is chosen during a save, or cannot be loaded, never gets the ticks of the first', async () => {
  await open('/permissions');
  await box('الطلاب: عرض').uncheck(); // the staff role has this one too
  ground.database.pause();
  await save.click();
  await chooseRole('موظف');
  ground.database.resume();
  await page.getByText('تم الحفظ').waitFor();
  expect(await grantsOf('admin')).not.toContain('students.view');
  await expect.poll(() => box('الطلاب: عرض').isChecked()).toBe(true);

  ground.database.cut();
  await chooseRole('مدرس');
  const retry = page.getByRole('button', { name: 'تحديث' });
  await retry.waitFor();
  expect(await save.isDisabled()).toBe(true);
  ground.database.resume();
  await retry.waitFor({ state: 'detached' });
  expect(await box('الطلاب: حذف').isChecked()).toBe(false);
});

test('what was ticked outlasts a refusal and a colleague’s change, which stands too; leaving the page asks', async () => {
  await open('/permissions');
  await chooseRole('مدرس');
  await expect.poll(() => box('الطلاب: حذف').isChecked()).toBe(false); // as for the admin role
  await box('الطلاب: حذف').check();
  ground.database.cut();
  await save.click();
  await page.locator('[data-type=error]').waitFor();
  ground.database.resume();

  await api.permissions.setRolePermission({ role: 'teacher', permissionKey: 'groups.delete', granted: true });
  await page.getByRole('link', { name: 'الصلاحيات', exact: true }).click();
  await expect.poll(() => box('المجموعات: حذف').isChecked()).toBe(true);
  expect(await box('الطلاب: حذف').isChecked()).toBe(true);
  await page.getByRole('link', { name: 'الطلاب', exact: true }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'كمّل كتابة' }).click();
  await api.permissions.setRolePermission({ role: 'teacher', permissionKey: 'exams.delete', granted: true });
  await save.click();
  await page.getByText('تم الحفظ').waitFor();
  expect(await grantsOf('teacher')).toEqual(
    expect.arrayContaining(['exams.delete', 'groups.delete', 'students.delete']),
  );
});

test('the word about rights that come back pushes no box away from under the pointer', async () => {
  await open('/permissions');
  const tick = box('الطلاب: حذف');
  await tick.scrollIntoViewIfNeeded();
  const place = await tick.boundingBox();
  await tick.uncheck();
  await page.getByText('دي هترجع لوحدها').waitFor();
  expect(await tick.boundingBox()).toEqual(place);
});

test('a right that a colleague has granted too can be taken back again', async () => {
  await open('/permissions');
  await chooseRole('موظف');
  const tick = box('الفروع: حذف');
  await tick.check();
  await api.permissions.setRolePermission({ role: 'staff', permissionKey: 'branches.delete', granted: true });
  const follow = () => page.getByRole('link', { name: 'الصلاحيات', exact: true }).click();
  await api.permissions.setRolePermission({ role: 'staff', permissionKey: 'groups.delete', granted: true });
  await follow();
  await expect.poll(() => box('المجموعات: حذف').isChecked()).toBe(true);
  await tick.uncheck();
  await save.click();
  await expect.poll(() => grantsOf('staff')).not.toContain('branches.delete');
});
