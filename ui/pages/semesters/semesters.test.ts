import { afterEach, expect, test } from 'vitest';
import { addDays } from '../../../common/day.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { takePageErrors } from '../../../tests/support/failures.ts';

const { ground, make, page, open, choose } = await startScreens();

afterEach(() => ground.database.query('delete from semesters'));

const card = (name: string) =>
  page.getByRole('article').filter({ has: page.getByRole('heading', { name, exact: true }) });

test('a semester is added, corrected, archived, restored and deleted', async () => {
  await open('/semesters');
  await page.getByRole('button', { name: 'إضافة ترم' }).first().click();
  const dialog = page.getByRole('dialog');
  const save = dialog.getByRole('button', { name: 'حفظ' });

  await save.click();
  await page.getByText('اسم الترم مطلوب').waitFor();
  await dialog.getByLabel('اسم الترم').fill('الترم الأول');
  await save.click();
  await expect.poll(() => dialog.getByRole('alert').allInnerTexts()).toEqual(['مطلوب', 'مطلوب']);
  await dialog.getByLabel('تاريخ البداية').fill('2026-09-19');
  await dialog.getByLabel('تاريخ النهاية').fill('2026-01-22');
  await save.click();
  await page.getByText('تاريخ النهاية لازم يكون بعد تاريخ البداية').waitFor();
  await dialog.getByLabel('تاريخ النهاية').fill('2027-01-22');
  ground.database.cut();
  await save.click();
  const failure = page.locator('[data-sonner-toast][data-type=error]').filter({ hasNotText: /مطلوب|تاريخ/ });
  await failure.first().waitFor();
  ground.database.resume();
  await save.click(); // the form has kept its values
  await card('الترم الأول').getByText('Sep 19, 2026 – Jan 22, 2027').waitFor();

  await choose(card('الترم الأول'), 'تعديل');
  await dialog.getByLabel('اسم الترم').fill('ترم أول 2026');
  await save.click();
  await choose(card('ترم أول 2026'), 'أرشفة');
  await card('ترم أول 2026').waitFor({ state: 'detached' });

  await page.getByRole('button', { name: 'المؤرشفة' }).click();
  await choose(card('ترم أول 2026'), 'استعادة');
  await page.getByText('لا توجد فصول دراسية مؤرشفة').waitFor();
  await page.getByRole('button', { name: 'رجوع للفصول الدراسية' }).click();

  await choose(card('ترم أول 2026'), 'حذف');
  await page.getByRole('alertdialog').getByRole('button', { name: 'إلغاء' }).click();
  await choose(card('ترم أول 2026'), 'حذف');
  const sure = page.getByRole('alertdialog').getByRole('button', { name: 'حذف' });
  await sure.waitFor();
  ground.database.pause();
  await sure.click();
  await page.keyboard.press('Escape'); // too late to cancel
  await sure.and(page.locator('[aria-busy=true]')).waitFor();
  ground.database.resume();
  // While the question is open, the card has no role and can't be found.
  await page.getByRole('alertdialog').waitFor({ state: 'detached' });
  await card('ترم أول 2026').waitFor({ state: 'detached' });
  expect(await ground.database.query('select 1 from semesters')).toEqual([]);
});

test('search and pages show what matches, eight at a time', async () => {
  for (let n = 1; n <= 21; n++)
    await make.semester({ name: `فصل ${n}`, startDate: addDays('2020-01-01', n), endDate: '2020-03-01' });
  await open('/semesters');
  const cards = page.getByRole('article');
  await card('فصل 21').waitFor();
  expect(await cards.count()).toBe(8);

  await page.getByRole('button', { name: 'التالي' }).click();
  await page.getByRole('button', { name: 'التالي' }).click();
  await card('فصل 1').waitFor();
  expect(await cards.count()).toBe(5);

  await page.getByPlaceholder('ابحث في الترمات').fill(' 1');
  await card('فصل 19').waitFor(); // the first page again
  expect(await cards.count()).toBe(8);
});

test('a form that was left while it was saving does not close the next one', async () => {
  await open('/semesters');
  const add = page.getByRole('button', { name: 'إضافة ترم' }).first();
  const dialog = page.getByRole('dialog');
  const name = dialog.getByLabel('اسم الترم');
  await add.click();
  await name.fill('صيف 2026');
  await dialog.getByLabel('تاريخ البداية').fill('2026-07-01');
  await dialog.getByLabel('تاريخ النهاية').fill('2026-08-31');
  ground.database.pause();
  await dialog.getByRole('button', { name: 'حفظ' }).click();
  await dialog.getByRole('button', { name: 'Close' }).click();
  await page.getByRole('button', { name: 'اخرج دلوقتي' }).click();
  await add.click();
  await name.fill('خريف 2026');
  ground.database.resume();
  await page.getByText('تم إضافة الترم').waitFor();
  expect(await name.inputValue()).toBe('خريف 2026');
});

test('a semester with groups is not offered for deletion, and a failure says so', async () => {
  const { id } = await make.semester({ name: 'فصل 1' });
  await make.group({ semesterId: id });
  await open('/semesters');
  await choose(card('فصل 1'), 'حذف');
  await page.getByText('مينفعش الحذف: الترم عنده مجموعات').waitFor();
  expect(await page.getByRole('alertdialog').count()).toBe(0);

  await ground.database.query('delete from semesters');
  await choose(card('فصل 1'), 'أرشفة');
  await page.getByText('فشلت الأرشفة').waitFor();
});

test('a page that cannot be drawn says so and can be tried again, and the window lives', async () => {
  await make.semester({ name: 'فصل 1', endDate: 'infinity' });
  await open('/semesters');
  const retry = page.getByRole('main').getByRole('alert').getByRole('button');
  await retry.waitFor();
  await page.getByRole('link', { name: 'لوحة التحكم' }).waitFor();
  await expect.poll(takePageErrors).toEqual([expect.stringContaining('Invalid time value')]);

  await ground.database.query('update semesters set end_date = start_date');
  await retry.click();
  await card('فصل 1').waitFor();
});
