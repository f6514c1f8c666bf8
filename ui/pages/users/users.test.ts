import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { page, open, api, query, dialog, row, choose, pick } = await startScreens({
  user: 'admin@alpha.test',
});

test('a user is added, found, sent a reset link, disabled and looked at', async () => {
  await open('/users');
  await page.getByRole('button', { name: 'إضافة مستخدم' }).click();
  await dialog.getByLabel('الإيميل').fill('staff@beta.test');
  await dialog.getByLabel('كلمة المرور').fill('12345678');
  await dialog.getByLabel('الاسم').fill('منى حسن');
  await page.keyboard.press('Enter');
  await page.locator('[data-type=error]').waitFor();
  await dialog.getByLabel('الإيميل').fill('Staff@alpha.test');
  await page.keyboard.press('Enter');
  await dialog.getByText('الإيميل ده ليه حساب في القايمة').waitFor();
  await dialog.getByLabel('الإيميل').fill('Mona@gmial.com');
  await page.keyboard.press('Enter');
  await page
    .locator('.toast')
    .getByText(/قصدك .gmail\.com.؟/)
    .waitFor();

  await page.getByRole('searchbox').fill(' MONA ');
  await page.getByRole('heading', { name: 'المستخدمين (1)' }).waitFor();
  await choose(row('mona@gmial.com'), 'إرسال رابط');
  await page.getByRole('button', { name: 'إرسال', exact: true }).click();
  await page.getByText('تم إرسال الإيميل إلى mona@gmial.com').waitFor();

  await page.getByRole('button', { name: 'نشط' }).click();
  await choose(row('mona@gmial.com'), 'إيقاف');
  await page.getByText('مفيش مستخدمين').waitFor();
  await page.getByRole('button', { name: 'موقوف' }).click();
  await choose(row('mona@gmial.com'), 'عرض الملف');
  await page.getByRole('definition').getByText('منى حسن').waitFor();
});

test('after an edit that failed halfway, setting the role back is saved; a pin on an archived branch stays', async () => {
  const { id: branchId } = await api.branches.create({ name: 'الدقي' });
  await api.branches.archive(branchId);
  await query(`update "user" set branch_id = $1 where email = 'staff@alpha.test'`, [branchId]);
  await query("delete from role_permissions where permission_key = 'users.delete'");
  const stored = () =>
    query(`select role, is_active, branch_id from "user" where email = 'staff@alpha.test'`);

  await open('/users');
  await choose(row('staff@alpha.test'), 'تعديل');
  await pick('الدور', 'مشرف');
  await pick('الحالة', 'موقوف');
  await dialog.getByRole('button', { name: 'حفظ' }).click();
  await page.locator('[data-type=error]').waitFor();
  expect(await stored()).toEqual([{ role: 'moderator', is_active: true, branch_id: branchId }]);

  await pick('الدور', 'موظف');
  await pick('الحالة', 'نشط');
  await dialog.getByRole('button', { name: 'حفظ' }).click();
  await page.getByText('تم تعديل المستخدم').waitFor();
  expect(await stored()).toEqual([{ role: 'staff', is_active: true, branch_id: branchId }]);
});
