/*
 * Drives the subject screens through a browser page and checks results through the API as well.
 * Each test makes its own data, opens a path, and then waits for visible text or roles, so those
 * waits are assertions too. The interface is in Arabic, hence the Arabic names and labels.
 */
import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { page, open, api, make, dialog, row, choose } = await startScreens();

test('editing keeps what the form does not offer: an archived teacher, an old level, the course code', async () => {
  const archived = await make.teacher({ name: 'أمجد', active: false });
  await make.teacher({ name: 'بسمة' });
  const kept = { name: 'جبر', level: 'صف قديم', courseCode: 'M1' };
  // The level is one that this test creates no grade for, and the only teacher is inactive, so
  // neither comes from the lists that the form loads.
  const { id } = await api.subjects.create({ ...kept, teacherIds: [archived.id] });

  await open('/subjects');
  await choose(row('جبر'), 'تعديل');
  await dialog.getByRole('combobox', { name: 'الصف' }).filter({ hasText: 'صف قديم' }).waitFor();
  await dialog.getByRole('searchbox').press('Enter'); // must not submit the form yet
  await dialog.getByRole('checkbox', { name: 'بسمة' }).click();
  // The order matters: the teacher assigned before comes first, and the one just ticked is
  // appended.
  expect(await dialog.getByRole('listitem').allInnerTexts()).toEqual(['أمجد', 'بسمة']);
  await dialog.getByRole('button', { name: 'تحديث' }).click();
  await row('جبر').getByRole('button', { name: 'بسمة' }).waitFor();
  expect(await api.subjects.get(id)).toMatchObject({
    ...kept,
    assignedTeachers: [{ name: 'أمجد' }, { name: 'بسمة' }],
  });
});

test('a subject with groups cannot be switched off, and comes back from the archive to be switched on', async () => {
  const [{ id: subjectId }, { id: teacherId }] = await Promise.all([
    make.subject({ name: 'أحياء' }),
    make.teacher({ name: 'إيمان' }),
  ]);
  await make.group({ subjectId, teacherId });
  await open('/subjects');
  // Typed without the hamza that the teacher's name has, so the search must treat both spellings
  // alike. It also has to reach the subject through its teacher, as the subject's own name doesn't
  // match.
  await page.getByPlaceholder('ابحث في المواد').fill('ايمان');
  await page.getByText('المواد (1)').waitFor();
  // The group made above is what blocks the switch.
  expect(await row('أحياء').getByRole('switch').isDisabled()).toBe(true);

  await choose(row('أحياء'), 'أرشفة');
  await page.getByText('مفيش مواد').waitFor();
  await page.getByRole('button', { name: 'الأرشيف' }).click();
  await row('أحياء').getByRole('button', { name: 'استعادة' }).click();
  // The restored row stays on the archive page with a note instead of its buttons.
  await row('أحياء').getByText('مابقاش في الأرشيف').waitFor();
  // Restoring brings the subject back as inactive, so it has to be switched on separately below.
  expect(await api.subjects.list()).toContainEqual(
    expect.objectContaining({ name: 'أحياء', status: 'inactive' }),
  );
  await page.getByRole('button', { name: 'رجوع للمواد' }).click();
  await row('أحياء').getByRole('switch', { checked: false }).waitFor();
  await row('أحياء').getByRole('switch').click();
  await row('أحياء').getByRole('switch', { checked: true }).waitFor();
});

test('a level is found by any of its words, for all begin alike', async () => {
  for (const year of ['الأول', 'الثاني', 'الثالث']) await api.grades.create({ name: `الصف ${year} الثانوي` });
  await open('/subjects');
  await page.getByRole('button', { name: 'إضافة مادة' }).first().click();
  await page.keyboard.type('تاريخ');
  for (const key of ['Tab', 'ArrowDown']) await page.keyboard.press(key);
  // All three grades start with the same word; the second word singles out one of them.
  await page.keyboard.type('الصف الثاني');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  // Focus on the status field shows that Enter picked the level without submitting the form, and
  // that Tab then moved on to the next field.
  await page.getByRole('combobox', { name: 'الحالة' }).and(page.locator(':focus')).waitFor();
  await dialog.getByRole('button', { name: 'حفظ' }).click();
  await row('تاريخ').getByText('الصف الثاني الثانوي').waitFor();
});

test('courses with one name show their codes', async () => {
  // Same name, different codes: the code is all that tells the two apart on each of the four
  // pages.
  for (const courseCode of ['PHYS101', 'PHYS151']) {
    const { id: subjectId } = await make.subject({ name: 'Physics', courseCode });
    await make.group({ subjectId });
    await api.exams.create({ title: 'Midterm', subjectId, openAt: '2026-11-01', closeAt: '2026-11-08' });
  }
  for (const path of ['/subjects', '/groups', '/exams', '/reports']) {
    await open(path);
    if (path === '/reports') await page.getByRole('tab', { name: 'حسب المادة' }).click();
    for (const code of ['PHYS101', 'PHYS151']) await page.getByText(code).first().waitFor();
  }

  for (const { id, name } of await api.subjects.list())
    if (name === 'Physics') await api.subjects.archive(id);
  await open('/subjects/archive');
  await row('PHYS101').getByRole('button', { name: 'استعادة' }).click();
  await row('PHYS101').getByText('مابقاش في الأرشيف').waitFor();
  // PHYS151 is now the only one left in the archive, yet it must keep its code while the restored
  // PHYS101 still stands beside it.
  await row('PHYS151').getByRole('button', { name: 'استعادة' }).waitFor();
});
