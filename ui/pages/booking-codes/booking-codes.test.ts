import { expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';

const { page, open, api, make, query, button, choose, dialog, pick, row } = await startScreens();

test('only codes that contain the search are selected and deleted together', async () => {
  for (const name of ['أحمد محمد', 'أحمد سيد محمد']) {
    const { id: teacherId } = await make.teacher({ name });
    const { id: groupId } = await make.group({ teacherId });
    await api.bookingCodes.create({ code: name, groupId });
  }
  await open('/booking-codes');
  await page.getByText('الأكواد (2)').waitFor();
  await page.getByRole('main').getByRole('searchbox').fill('احمد محمد');
  await page.getByText('الأكواد (1)').waitFor();
  await page.getByRole('checkbox').first().click();
  await button('حذف المحدد').click();
  await page.getByText('لا توجد نتائج').waitFor();
  expect(await api.bookingCodes.list()).toMatchObject([{ code: 'أحمد سيد محمد' }]);
});

test('whoever deletes one code after the other meets the right ones', async () => {
  await query('delete from booking_codes');
  const { id: groupId } = await make.group({ name: 'الأحد' });
  for (const code of ['BK-1', 'BK-2', 'BK-3']) await api.bookingCodes.create({ code, groupId });
  await open('/booking-codes');
  await button('نشط').click();
  await choose(row('BK-3'), 'تعطيل');
  await row('BK-3').getByText('معطّل').waitFor();
  await choose(row('BK-2'), 'حذف');
  await row('BK-2').getByText('تم الحذف').waitFor();
  const codes = () => page.locator('tbody td:nth-child(2)').allInnerTexts();
  expect(await codes()).toEqual(['BK-3', 'BK-2', 'BK-1']);
  await page.getByText('الأكواد (1)').waitFor();
});

test('a code says for which term it is, in the dialog and in the list: copied groups have the same name', async () => {
  const [teacher, subject] = [await make.teacher({ name: 'سميرة' }), await make.subject()];
  for (const [name, endDate] of [
    ['نوفمبر', '2090-11-30'],
    ['ديسمبر', '2090-12-31'],
  ] as const) {
    const { id: semesterId } = await make.semester({ name, endDate });
    await make.group({ name: 'سبت 4', teacherId: teacher.id, subjectId: subject.id, semesterId });
  }
  await open('/booking-codes');
  await button('إنشاء كود').first().click();
  await pick('المدرس', teacher.name);
  await pick('المادة', subject.name);
  await pick('المجموعة', 'ديسمبر');
  await dialog.getByText(/الترم: .ديسمبر.، وآخره .Dec 31, 2090.\. اللي يحجز/).waitFor();
  await button('إنشاء').click();
  await page.locator('tbody tr').first().getByText('ديسمبر').waitFor();
  await page.getByRole('main').getByRole('searchbox').fill('سبت 4 نوفمبر');
  await page.getByText('الأكواد (0)').waitFor();
  await page.getByRole('main').getByRole('searchbox').fill('سبت 4 ديسمبر');
  await page.getByText('الأكواد (1)').waitFor();
});

test('a search finds the next term’s group for a code before the full one of its name, unless that is open to members', async () => {
  const [teacher, subject] = [await make.teacher({ name: 'منى' }), await make.subject()];
  const shared = { name: 'حد 6', teacherId: teacher.id, subjectId: subject.id };
  const { id: semesterId } = await make.semester({ startDate: '2090-01-01', endDate: '2090-05-31' });
  await make.group({ ...shared, semesterId });
  const full = await make.group({ ...shared, capacity: 1 });
  const { studentId } = await make.enrolment({ groupId: full.id });
  const group = page.getByRole('combobox', { name: 'المجموعة' });
  const search = async () => {
    await open('/booking-codes');
    await button('إنشاء كود').first().click();
    await pick('المدرس', teacher.name);
    await pick('المادة', subject.name);
    await group.click();
    await page.keyboard.type('حد 6');
    await page.keyboard.press('Enter');
  };
  await search();
  await group.getByText('هتبدأ').waitFor();
  const tier = { name: 'ذهبية', rank: 1, priorityBooking: true, priorityBookingExtraSeats: 1 };
  const { id: tierId } = await make.row(schema.membershipTiers, tier);
  await make.row(schema.studentMemberships, { studentId, tierId });
  await search();
  await group.getByText('لأصحاب العضويات بس').waitFor();
});

test('before codes are deleted together, their groups are named, and one word of their term finds none', async () => {
  const { id: semesterId } = await make.semester({ name: 'الترم الأول' });
  for (const name of ['مجموعة 10', 'مجموعة 1']) {
    const { id: groupId } = await make.group({ name, semesterId });
    await api.bookingCodes.create({ code: name, groupId });
  }
  await open('/booking-codes');
  for (const [search, found] of [
    ['الأول', 0],
    ['الترم', 2],
    ['مجموعة 1', 2],
  ] as const) {
    await page.getByRole('main').getByRole('searchbox').fill(search);
    await page.getByText(`الأكواد (${found})`).waitFor();
  }
  await page.getByRole('checkbox').first().click();
  await page
    .getByRole('status')
    .getByText(/مجموعة 10. \(1\)/)
    .waitFor();
});
