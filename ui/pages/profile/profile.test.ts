import { expect, test } from 'vitest';
import { PASSWORD } from '../../../local/sample/index.ts';
import { startScreens } from '../../../tests/support/centre.ts';

const { host, page, open } = await startScreens({ user: 'staff@alpha.test' });

test('a saved name is still there at the next visit', async () => {
  await open('/profile');
  const name = page.getByLabel('الاسم');
  await name.fill(' أحمد سمير ');
  await name.press('Enter');
  await page.getByText('تم تعديل الملف الشخصي').waitFor();

  await open('/profile');
  expect(await name.inputValue()).toBe('أحمد سمير');
  expect(await page.getByRole('button', { name: 'حفظ' }).isDisabled()).toBe(true);
});

test('the password changes once it is typed twice alike and the current one is right', async () => {
  await open('/profile');
  await page.getByRole('button', { name: 'تغيير كلمة المرور' }).click();
  for (const [current, confirmation, told] of [
    [PASSWORD, 'new secret', 'مش زي بعض'],
    ['wrong', 'new secret ', 'راجع كلمة المرور الحالية'],
    [PASSWORD, 'new secret ', 'تم تغيير كلمة المرور'],
  ] as const) {
    await page.getByLabel('كلمة المرور الحالية').fill(current);
    await page.getByLabel('كلمة المرور الجديدة', { exact: true }).fill('new secret ');
    await page.getByLabel('تأكيد كلمة المرور').fill(confirmation);
    await page.keyboard.press('Enter');
    await page.getByText(told).waitFor();
  }
  expect(await host.signIn('staff@alpha.test', 'new secret ')).toMatchObject({ user: { role: 'staff' } });
});
