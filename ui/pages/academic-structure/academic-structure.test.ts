import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, page, open, api, make, query, button } = await startScreens();

test('a school has no ladder; a grade level is added, renamed and deleted', async () => {
  await open('/academic-structure?subTab=ladder&from=menu');
  await button('إضافة ترم').first().waitFor();
  await button('الصفوف').click();
  await page.waitForURL(/subTab=grades&from=menu/);
  await page.getByRole('navigation').getByRole('link', { name: 'البنية الدراسية' }).click();
  await button('إضافة ترم').first().waitFor();
  await button('الصفوف').click();

  await page.getByRole('main').getByRole('textbox').fill(' أولى ');
  await button('إضافة').click();
  await make.student({ grade: 'أولى' });
  await make.subject({ name: 'جبر', level: 'أولى' });
  await button('تعديل').click();
  const name = page.getByRole('listitem').getByRole('textbox');
  expect(await name.inputValue()).toBe('أولى');
  await name.fill('تانية');
  await name.press('Enter');
  await page.getByText(/لسه بالاسم القديم .*أولى.*الطلاب \(1\).*المواد \(1\)/).waitFor();
  await page.getByText('تانية').waitFor();
  await make.student({ grade: 'تانية' });
  await button('حذف').click();
  await page
    .getByRole('alertdialog')
    .or(page.getByRole('dialog'))
    .getByRole('button', { name: 'حذف' })
    .click();
  await page.getByText(/لسه باسم .*تانية.*الطلاب \(1\)/).waitFor();
  expect(await api.grades.listAll()).toEqual([]);
});

test.each([0, 300])('grade levels are added as fast as they are typed, %i ms away', async delayMs => {
  await open('/academic-structure?subTab=grades');
  await page.getByRole('main').getByRole('textbox').click();
  ground.database.delay(delayMs);
  const names = ['أولى', 'تالتة', 'تانية'];
  for (const name of names) {
    await page.keyboard.type(name);
    await page.keyboard.press('Enter'); // only the button adds
    await button('إضافة').click();
  }
  await expect.poll(async () => (await api.grades.listAll()).map(({ name }) => name).sort()).toEqual(names);
  expect(await page.getByText('اسم الصف مطلوب').count()).toBe(0);
  await query('delete from grades');
});

test("after a failed load the editor waits for the centre's own ladder, and saves only a whole one", async () => {
  const only = { min: 0, max: 100, label_ar: 'ناجح', label_en: 'Homegrown', color: 'gold', passed: true };
  await api.settings.save({ key: 'grade_ladder', value: { ladder: [only] } });
  await query("update tenants set vertical = 'academic'; alter table center_settings rename to hidden");
  await open('/academic-structure?subTab=ladder', { language: 'en' });
  await button('Refresh').waitFor();
  await query('alter table hidden rename to center_settings');
  await button('Years').click();
  await page.getByText('No grades yet').waitFor();
  await button('Grade ladder').click();
  await page.getByText('Homegrown').waitFor();

  await button('Add tier').click();
  await page.getByText('Every tier needs an Arabic and English label.').waitFor();
  expect(await button('Save ladder').isDisabled()).toBe(true);
  await page.getByLabel('Arabic label').last().fill('متفوق');
  await page.getByLabel('English label').last().fill('Top');
  await button('Save ladder').click();
  await page.getByText('Grade ladder saved').waitFor();
  expect((await api.settings.get('grade_ladder')).ladder).toMatchObject([
    { ...only, max: 50 },
    { min: 51, label_en: 'Top' },
  ]);

  await button('Reset to default').click();
  await button('Reset to default').last().click();
  await page.getByText('Excellent with Honor').waitFor();
});
