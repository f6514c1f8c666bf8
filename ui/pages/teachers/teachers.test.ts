import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, page, open, api, make, dialog, button, choose, pick } = await startScreens();
const told = (text: string) => page.getByText(text).first().waitFor();

const card = (name: string) => page.getByRole('article').filter({ hasText: name });
const question = page.getByRole('alertdialog');
const ofAccount = question.getByText(/حساب .* هيفضل شغال/);
const ofGroups = question.getByText(/مجموعات .* هيفضل الحجز فيها شغال/);

test('a teacher is added with photo and commission, invited, corrected, archived and restored', async () => {
  await open('/teachers');
  await button('إضافة مدرس').first().click();
  await dialog.getByLabel('الاسم بالكامل').fill(' هالة سمير ');
  await dialog.getByLabel('التخصص').fill('كيمياء');
  await dialog.getByLabel('البريد الإلكتروني').fill('Hala@alpha.test');
  await dialog.getByLabel('التليفون').fill('01001234567');
  await dialog.getByLabel('العمولة').click();
  await page.getByRole('option', { name: 'نسبة من إيراد المجموعة' }).click();
  await dialog.getByLabel('النسبة').fill('100.5');
  await button('حفظ').click();
  await told('العمولة لازم تكون بين 0 و 100');

  await dialog.getByLabel('النسبة').fill('62.5');
  const picker = dialog.locator('input[type=file]');
  await picker.setInputFiles({ name: 'a.bmp', mimeType: 'image/bmp', buffer: Buffer.from('BM') });
  await told('PNG');
  await picker.setInputFiles('ui/public/teacher-avatars/Female 1.webp');
  await button('حفظ').click();
  await told('دعوة لوحة المدرس اتبعتت لـ hala@alpha.test');

  await page.getByRole('link', { name: 'عرض الملف' }).click();
  await button('تعديل').click();
  await dialog.getByLabel('التخصص').fill('فيزياء');
  await dialog.getByLabel('التخصص').press('Enter');
  await told('فيزياء');
  expect(await api.teachers.list()).toMatchObject([
    {
      name: 'هالة سمير',
      phone: '+201001234567',
      commissionType: 'percent',
      commission: '62.5',
      imagePath: expect.stringMatching(/^tenants\/.*\.webp$/),
    },
  ]);

  await button('أرشفة').click();
  await ofAccount.waitFor();
  expect(await ofGroups.count()).toBe(0);
  await page.keyboard.press('ArrowDown'); // whoever presses it has seen the question
  await page.mouse.click(5, 5); // on the next teacher, say
  await question.getByRole('button', { name: 'أرشفة' }).click();
  await button('الأرشيف').click();
  await page.getByRole('heading', { name: 'أرشيف المدرسين' }).waitFor();
  await choose(card('هالة سمير'), 'استعادة');
  await expect.poll(() => api.teachers.listArchived()).toEqual([]);
});

test('a teacher with groups is not deleted; those without an account are invited together, and get a new link', async () => {
  const { id } = await make.teacher({ name: 'سامي نبيل', email: 'sami@alpha.test' });
  await make.group({ teacherId: id });
  await open('/teachers');
  await choose(card('سامي نبيل'), 'حذف');
  await told('المدرس عنده مجموعات');

  await button('إرسال دعوات اللوحة').click();
  await button('ابعت الدعوات').click();
  await told('دعوات اتبعتت: 1');

  await open(`/teachers/${id}`);
  await button('إعادة إرسال دعوة اللوحة').click();
  await question.getByRole('button', { name: 'إرسال' }).click();
  await told('تم إرسال الإيميل إلى sami@alpha.test');

  const { name } = await make.teacher({ email: 'owner@beta.test' });
  await open('/teachers');
  await button('إرسال دعوات اللوحة').click();
  await button('ابعت الدعوات').click();
  await page
    .getByText(/حساب في سنتر تاني/)
    .filter({ hasText: name })
    .waitFor();
});

test("the profile's form takes a per-lesson amount above 100, and a photo that fails undoes nothing", async () => {
  const { id } = await make.teacher({
    email: 'nader@alpha.test',
    phone: '01001234567',
    specialization: 'Physics',
    commissionType: 'fixed_per_lesson',
    commission: '250',
  });
  await open(`/teachers/${id}`, { language: 'en' });
  await button('Edit').click();
  await dialog.getByLabel('Amount per lesson').fill('300');
  await told('Commission of days not paid yet uses the new terms too.');
  await dialog.getByLabel('Email').fill('nader@gmial.com');
  await dialog.locator('input[type=file]').setInputFiles('ui/public/teacher-avatars/Male 1.webp');
  ground.control.answer('storage-presign', { status: 503 });
  await button('Update').click();
  await page.locator('.toast').getByText('Did you mean').waitFor();
  await told('Image upload failed');
  await told('300 EGP / lesson');
});

test('archiving, by the menu or a form, asks first while groups run, and not once they are archived', async () => {
  const { id } = await make.teacher({ name: 'نهى' });
  const group = await make.group({ teacherId: id });
  await open('/teachers');
  await choose(card('نهى'), 'أرشفة');
  await ofGroups.waitFor();
  expect(await ofAccount.count()).toBe(0);
  await page.keyboard.press('Escape');

  await choose(card('نهى'), 'تعديل');
  await pick('الحالة', 'غير نشط');
  await button('تحديث').click();
  await ofGroups.waitFor();
  await question.getByRole('button', { name: 'إلغاء' }).click();
  await question.waitFor({ state: 'detached' });
  expect(await api.teachers.get(id)).toMatchObject({ active: true });

  await api.groups.archive(group.id);
  await button('تحديث').click();
  await card('نهى').getByText('غير نشط').waitFor();
});

test('before a teacher who was paid is deleted, the lost payments and the open account are named, and archiving is offered', async () => {
  const { id } = await make.teacher({
    name: 'رامي فتحي',
    email: 'ramy@alpha.test',
    commissionType: 'fixed_per_lesson',
    commission: '9',
  });
  await api.teachers.sendDashboardInvite(id);
  for (const periodEnd of ['2026-01-31', '2026-02-28']) {
    const { results } = await api.commissions.settle({
      periodStart: `${periodEnd.slice(0, 7)}-01`,
      periodEnd,
    });
    const entryId = results.find(({ teacherId }) => teacherId === id)?.entryId as string;
    await api.commissions.updateEntry({ id: entryId, patch: { adjustment: 1250, paid: true } });
  }
  await open('/teachers');
  await choose(card('رامي فتحي'), 'حذف');
  await ofAccount.waitFor();
  await question.getByText(/رامي فتحي.*\(2\).*2026-\u206001.*2026-\u206002.*2,500 جنيه/).waitFor();
  await question.getByRole('button', { name: 'أرشفة بدل الحذف' }).click();
  await told('اتنقل للأرشيف');
  expect(await api.commissions.listEntries({ teacherId: id })).toHaveLength(2);
});

test("an imported teacher's profile is saved without an e-mail and with half a number, and says that a rate without a type pays nothing", async () => {
  const { id } = await make.teacher({ name: 'وليد', commission: '40', phone: '0122555' });
  await open(`/teachers/${id}`);
  await button('تعديل').click();
  await dialog.getByText('مش هيتحسب بيها حاجة').waitFor();
  await dialog.getByLabel('التخصص').fill('تاريخ');
  await button('تحديث').click();
  await told('تاريخ');
  expect(await api.teachers.get(id)).toMatchObject({
    email: null,
    phone: '0122555',
    specialization: 'تاريخ',
  });
});

test('the account at a former address is named when the address changes, and before its teacher is archived', async () => {
  const { id } = await make.teacher({ name: 'سلمى', email: 'salma@old.test' });
  await api.teachers.sendDashboardInvite(id);
  await open(`/teachers/${id}`);
  await button('تعديل').click();
  await dialog.getByLabel('البريد الإلكتروني').fill('salma@new.test');
  await dialog.getByText(/حساب .*salma@old.test.* هيفضل شغال/).waitFor();
  await dialog.getByLabel('التخصص').fill('تاريخ');
  await button('تحديث').click();
  await dialog.waitFor({ state: 'detached' });
  await button('أرشفة').click();
  await ofAccount.waitFor();
});
