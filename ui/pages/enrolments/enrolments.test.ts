import type { Locator } from 'playwright-core';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { addDays, today } from '../../../common/day.ts';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { isolated } from '../../shell/display/format.ts';

const { host, page, open, api, make, query, button, row, choose } = await startScreens();

beforeEach(async () => {
  await query('delete from students');
  await query('delete from groups');
});

const { keyboard } = page;
const card = (name: string) => page.getByRole('article').filter({ has: page.getByRole('heading', { name }) });
const hasFocus = (control: Locator) => control.evaluate(element => element === document.activeElement);

async function tabTo(control: Locator, key = 'Tab') {
  // Looked up only once, since a search by role after every key would take most of the test's time.
  const target = await control.and(page.locator(':not(:disabled)')).elementHandle();
  const isReached = () => page.evaluate(element => element === document.activeElement, target);
  for (let presses = 0; !(await isReached()); presses++) {
    expect(presses, 'the keyboard never reaches it').toBeLessThan(80);
    await keyboard.press(key);
  }
}

async function pick(label: string, text: string) {
  const select = page.getByRole('dialog').getByRole('combobox', { name: label });
  await tabTo(select);
  await keyboard.press('ArrowDown');
  await expect.poll(() => hasFocus(page.locator('.option-list input'))).toBe(true);
  await keyboard.type(text);
  await page.getByRole('option', { name: text }).waitFor();
  await keyboard.press('Enter');
  await expect.poll(() => hasFocus(select)).toBe(true);
}

test('a student is registered and enrolled without touching the mouse', async () => {
  const subject = await make.subject({ name: 'فيزياء' });
  const teacher = await make.teacher({ name: 'محمود حلمي' });
  await make.group({ name: 'مجموعة السبت', subjectId: subject.id, teacherId: teacher.id });
  await make.enrolment();
  await open('/students');

  await tabTo(button('إضافة طالب').first());
  await keyboard.press('Enter');
  await expect.poll(() => hasFocus(page.getByLabel('الاسم بالكامل'))).toBe(true);
  await keyboard.type('يوسف الشافعي');
  await tabTo(page.getByRole('dialog').getByLabel('هاتف ولي الأمر'));
  await keyboard.type('01225550871');
  await keyboard.press('Enter');
  await row('يوسف الشافعي').waitFor();

  await tabTo(page.getByRole('link', { name: 'الحجوزات', exact: true }), 'Shift+Tab');
  await keyboard.press('Enter');
  await tabTo(button('إضافة حجز'));
  await keyboard.press('Enter');
  await pick('الطالب', 'يوسف');
  await pick('المادة', 'فيزياء');
  await pick('المدرس', 'حلمي');
  await pick('المجموعة', 'السبت');
  await tabTo(button('إضافة الحجز'));
  await keyboard.press('Enter');

  await card('مجموعة السبت').getByText('يوسف الشافعي').waitFor();
  await card('مجموعة السبت').getByText('+201225550871').waitFor();
  await card('مجموعة السبت').getByText('1 من 20 طالب').waitFor();
});

test('whoever ends one booking after the other meets the right ones, since no row moves', async () => {
  const { id: groupId } = await make.group();
  for (const fullName of ['مريم', 'زياد', 'سلمى'])
    await make.enrolment({ groupId, studentId: (await make.student({ fullName })).id });
  await open(`/bookings?group=${groupId}`);
  await button('مؤكد').click();
  await choose(row('سلمى'), 'إلغاء');
  await row('سلمى').getByText('ملغي').waitFor();
  await choose(row('زياد'), 'حذف');
  await row('زياد').getByText('تم الحذف').waitFor();
  expect(await page.locator('tbody td:first-child').allInnerTexts()).toEqual(['سلمى', 'زياد', 'مريم']);
  await page.getByText('قائمة الحجوزات (1)').waitFor();
});

test('the keys that cancel a booking never delete it the second time', async () => {
  const { groupId } = await make.enrolment({ studentId: (await make.student({ fullName: 'مريم' })).id });
  await open(`/bookings?group=${groupId}`);
  for (const _ of ['once', 'again']) {
    await row('مريم').getByRole('button').press('Enter');
    await page.getByRole('menuitem').first().waitFor();
    await keyboard.press('ArrowDown');
    await keyboard.press('Enter');
    await row('مريم').getByText('ملغي').waitFor();
    await keyboard.press('Escape');
  }
  expect(await query('select status from subscriptions')).toEqual([{ status: 'cancelled' }]);
});

test("a parent's phone finds the group, whose card shows five students and leads to the rest", async () => {
  const { id: groupId } = await make.group({ name: 'مجموعة السبت' });
  const first = await make.student({ fullName: 'مريم طارق', parentPhone: '01225550871' });
  await make.enrolment({ groupId, studentId: first.id, createdAt: new Date('2026-01-05') });
  for (let i = 0; i < 5; i++) await make.enrolment({ groupId });
  await make.enrolment({ studentId: first.id, status: 'cancelled' });
  await open('/bookings');

  await page.getByPlaceholder('ابحث في المجموعات').fill('01225550871');
  await expect
    .poll(() => page.getByRole('article').getByRole('heading').allInnerTexts())
    .toEqual(['مجموعة السبت']);
  await card('مجموعة السبت').getByText('و1 كمان').waitFor();
  expect(await page.getByText('مريم طارق').count()).toBe(0);
  await button('عرض الكل').click();
  await page.getByRole('dialog').getByText('مريم طارق').waitFor();
});

test("a group's list of names is printed whole, below the group's name", async () => {
  onTestFinished(() => page.emulateMedia({ media: null }));
  const { id: groupId } = await make.group({ name: 'مجموعة الحد', capacity: 30 });
  for (let i = 0; i < 30; i++) await make.enrolment({ groupId });
  await open('/bookings');
  await card('مجموعة الحد').getByRole('button', { name: 'عرض الكل' }).click();
  await page.getByRole('dialog').getByText('ولي الأمر').last().waitFor();
  expect((await page.pdf({ format: 'A4' })).toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(2);
  await page.emulateMedia({ media: 'print' });
  await page.getByRole('heading', { name: 'طلاب مجموعة الحد' }).waitFor();
});

test("a parent's phone that is copied out of a sentence has no invisible marks, a formula in a field keeps them", async () => {
  const parentPhone = '\u202A01225550871\u202C'; // as copied from WhatsApp
  await make.enrolment({ studentId: (await make.student({ parentPhone })).id });
  await open('/bookings');
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const copied = () => page.evaluate(() => navigator.clipboard.readText());
  await page.getByText('01225550871').click({ clickCount: 3 });
  await keyboard.press('ControlOrMeta+c');
  await expect.poll(copied).toMatch(/^ولي الأمر: 01225550871( • |$)/);

  await page.getByRole('searchbox').click();
  await keyboard.insertText(isolated('H₂O'));
  await keyboard.press('ControlOrMeta+a');
  await keyboard.press('ControlOrMeta+c');
  await expect.poll(copied).toBe(isolated('H₂O'));
});

test("confirming, cancelling and deleting show in the group's list and on its card", async () => {
  const { id: groupId } = await make.group({ name: 'مجموعة السبت' });
  for (const [fullName, status] of [
    ['مريم', 'pending'],
    ['كريم', 'active'],
    ['زياد', 'active'],
  ] as const) {
    await make.enrolment({ groupId, status, studentId: (await make.student({ fullName })).id });
  }
  await open('/bookings');
  await button('عرض الحجوزات').click();
  await button('قيد الانتظار').click();
  await page.getByText('قائمة الحجوزات (1)').waitFor();
  await choose(row('مريم'), 'تأكيد');
  await page.getByText('قائمة الحجوزات (0)').waitFor();
  await button('الكل').click();
  await choose(row('كريم'), 'إلغاء');
  await row('كريم').getByText('ملغي').waitFor();
  const changeElsewhere = (status: string) =>
    query(
      `update subscriptions set status = $1 from students where students.id = student_id and full_name = 'زياد'`,
      [status],
    );
  await changeElsewhere('cancelled'); // a colleague has moved him to another group, where he would have stayed
  await choose(row('زياد'), 'إلغاء');
  await page.getByText('اتغيّرت بعد ما ظهرت لك').waitFor();
  await row('زياد').getByText('ملغي').waitFor();
  await changeElsewhere('active');
  await choose(row('زياد'), 'حذف');
  await row('زياد').getByText('مؤكد').waitFor();
  await choose(row('زياد'), 'حذف');
  await page.getByText('قائمة الحجوزات (2)').waitFor();
  expect(await query('select status from subscriptions order by created_at')).toEqual([
    { status: 'active' },
    { status: 'cancelled' },
  ]);

  await button('رجوع للمجموعات').click();
  await card('مجموعة السبت').getByText('1 من 20 طالب').waitFor();
  await card('مجموعة السبت').getByText('مريم').waitFor();
});

test('whoever cancels a booking in its first eight days hears what a trial lesson costs', async () => {
  const groupOf = async (name: string, commissionType: 'percent' | 'fixed_per_lesson') => {
    const { id: teacherId } = await make.teacher({ commissionType, commission: '30' });
    return (await make.group({ name, teacherId, monthlyFeeEgp: 400 })).id;
  };
  const byLesson = await groupOf('سبت 4', 'fixed_per_lesson');
  const shared = await groupOf('تلات 6', 'percent');
  for (const [fullName, days, groupId] of [
    ['سلمى', 0, byLesson],
    ['كريم', 9, shared],
    ['مريم', 8, shared],
    ['هنا', 0, shared],
  ] as const) {
    const { id: studentId } = await make.student({ fullName });
    await make.enrolment({ groupId, studentId, startDate: addDays(today(), -days) });
  }
  await open(`/bookings?group=${byLesson}`);
  await choose(row('سلمى'), 'إلغاء');
  await row('سلمى').getByText('ملغي').waitFor();
  await button('رجوع للمجموعات').click();
  await card('تلات 6').getByRole('button', { name: 'عرض الحجوزات' }).click();
  await choose(row('كريم'), 'إلغاء');
  await row('كريم').getByText('ملغي').waitFor();
  await choose(row('مريم'), 'إلغاء');
  await page.getByRole('alertdialog', { name: 'مريم' }).getByText('احذف الحجز كمان').waitFor();
  await button('حسناً').click();
  await choose(row('مريم'), 'حذف');
  await page.getByText('قائمة الحجوزات (2)').waitFor();

  onTestFinished(async () => void (await host.signIn('owner@alpha.test')));
  await host.signIn('staff@alpha.test'); // may cancel, but not delete
  await open(`/bookings?group=${shared}`);
  await choose(row('هنا'), 'إلغاء');
  await page.getByRole('alertdialog', { name: 'هنا' }).getByText('قول لصاحب السنتر أو المدير').waitFor();
});

test('whoever frees a seat in a full group hears how many families wait for it, once he has read the rest', async () => {
  const { id: teacherId } = await make.teacher({ commissionType: 'percent', commission: '30' });
  const group = await make.group({
    name: 'سبت 4',
    teacherId,
    monthlyFeeEgp: 400,
    capacity: 2,
    status: 'inactive',
  });
  for (const [fullName, days] of [
    ['مريم', 0],
    ['كريم', 9],
    ['هنا', 9],
  ] as const) {
    const { id: studentId } = await make.student({ fullName });
    await make.enrolment({ groupId: group.id, studentId, startDate: addDays(today(), -days) });
  }
  const isFree = page.locator('.toast', { hasText: `بقى فيه مكان في ${isolated('سبت 4')}` });
  const colleagues = await make.group({ name: 'سبت 4' });
  for (const { id: requestedGroupId } of [group, colleagues])
    await make.row(schema.bookingRequests, {
      studentName: 'ندى',
      parentPhone: '+201212345670',
      requestedGroupId,
    });
  await open(`/bookings?group=${group.id}`);
  await choose(row('كريم'), 'إلغاء'); // there are still as many students as seats
  await row('كريم').getByText('ملغي').waitFor();
  await choose(row('مريم'), 'إلغاء');
  await button('حسناً').waitFor();
  expect(await isFree.count()).toBe(0);
  await button('حسناً').click();
  await isFree.getByText('طلبات مستنياها: 1').waitFor();
  await isFree.getByRole('button', { name: 'طلبات الحجز' }).click();
  await page.getByText('الطلبات (1)').waitFor();
  expect(await page.getByPlaceholder('بحث...').last().inputValue()).toBe('سبت 4');
  await page.getByRole('link', { name: 'طلبات الحجز' }).click(); // the open page
  await page.getByText('الطلبات (2)').waitFor();

  await query('update groups set capacity = 1');
  onTestFinished(async () => void (await host.signIn('owner@alpha.test')));
  await host.signIn('staff@alpha.test'); // may not see requests
  await open(`/bookings?group=${group.id}`);
  await choose(row('هنا'), 'إلغاء');
  await isFree.getByText('بلّغ اللي بيقبل الطلبات.').waitFor();
  expect(await isFree.getByRole('button', { name: 'طلبات الحجز' }).count()).toBe(0);
});

test("a transferred student's old booking is confirmed again only knowingly", async () => {
  const { id: groupId, subjectId } = await make.group({ name: 'سبت 4' });
  const next = await make.group({ name: 'تلات 6', subjectId });
  const { id: subscriptionId } = await make.enrolment({
    groupId,
    studentId: (await make.student({ fullName: 'مريم' })).id,
  });
  await api.subscriptions.transfer({ subscriptionId, targetGroupId: next.id });
  await open(`/bookings?group=${groupId}`);
  const question = page.getByRole('alertdialog');
  await choose(row('مريم'), 'تأكيد');
  await question.getByRole('heading', { name: next.name }).waitFor();
  await question.getByText('"نقل"').waitFor();
  await keyboard.press('Enter'); // pressed twice, say
  await keyboard.press('Escape');
  await question.waitFor({ state: 'detached' });
  await row('مريم').getByText('ملغي').waitFor();
  await choose(row('مريم'), 'تأكيد');
  await question.getByRole('button', { name: 'أكّد برضه' }).click();
  await row('مريم').getByText('مؤكد').waitFor();
});

test("a booking that is added while its group's list is open stands on top of it", async () => {
  const subject = await make.subject({ name: 'كيمياء' });
  const teacher = await make.teacher({ name: 'هبة مصطفى' });
  const { id } = await make.group({ name: 'مجموعة السبت', subjectId: subject.id, teacherId: teacher.id });
  await make.enrolment({ groupId: id });
  await make.student({ fullName: 'مريم طارق' });
  await open(`/bookings?group=${id}`);
  await page.getByText('قائمة الحجوزات (1)').waitFor();
  await button('إضافة حجز').click();
  await pick('الطالب', 'مريم');
  await pick('المادة', 'كيمياء');
  await pick('المدرس', 'هبة');
  await pick('المجموعة', 'السبت');
  await page.getByRole('combobox', { name: 'الحالة' }).click();
  await page.getByRole('option', { name: 'قيد الانتظار' }).click();
  await page.getByRole('dialog').getByText('لسه مالوش مكان').waitFor();
  await button('إضافة الحجز').click();
  await page.locator('tbody tr').first().getByText('مريم طارق').waitFor();
});

test('a full group can be chosen, and is refused as full', async () => {
  const { id: subjectId } = await make.subject({ name: 'أحياء' });
  const { id: teacherId } = await make.teacher({ name: 'سلوى عادل' });
  for (const [name, status] of [
    ['مجموعة السبت', 'active'],
    ['مجموعة الأحد', 'inactive'], // as a booking of the last seat leaves it
  ] as const) {
    const { id: groupId } = await make.group({ name, status, subjectId, teacherId, capacity: 1 });
    await make.enrolment({ groupId });
  }
  await make.student({ fullName: 'مريم طارق' });
  await open('/bookings');
  await button('إضافة حجز').click();
  await pick('الطالب', 'مريم');
  await pick('المادة', 'أحياء');
  await pick('المدرس', 'سلوى');
  for (const group of ['السبت', 'الأحد']) {
    await pick('المجموعة', group);
    await button('إضافة الحجز').click();
    const refusal = page.locator('.toast').filter({ hasText: 'المجموعة كاملة العدد.' });
    await refusal.waitFor();
    await refusal.getByRole('button').click();
    await refusal.waitFor({ state: 'detached' });
  }
});

test("a group's card says when it meets on each day", async () => {
  const on = (start_time: string, end_time: string) =>
    ({ mode: 'offline', start_time, end_time, location: null, meeting_url: null }) as const;
  await make.group({
    name: 'مجموعة السبت',
    scheduleJson: { days: ['Tuesday', 'Saturday'], start_time: '10:00', end_time: '17:30', location: null },
    hybridDaySettings: { tuesday: on('10:00', '11:30'), saturday: on('16:00', '17:30') },
  });
  await open('/bookings');
  for (const time of ['الثلاثاء \u206810:00–11:30', 'السبت \u206816:00–17:30']) {
    await card('مجموعة السبت').getByText(`الميعاد: ${time}`).waitFor();
  }
});

test('an archived group keeps its enrolments in view and can be restored', async () => {
  const { id: groupId } = await make.group({ name: 'مجموعة السبت' });
  await make.enrolment({ groupId });
  await open('/bookings');
  await choose(card('مجموعة السبت'), 'أرشفة');
  await page.getByText('لسه مفيش مجموعات').waitFor();
  expect(await button('إضافة حجز').isDisabled()).toBe(true);
  await page.getByPlaceholder('ابحث في المجموعات').fill('مريم');
  await page.getByText('لسه مفيش مجموعات').waitFor();

  await button('طلابها').click(); // they get no message
  await page.getByText('حجوزات: مجموعة السبت').waitFor();
  await page.getByText('قائمة الحجوزات (1)').waitFor();

  await button('المؤرشفة').click();
  await card('مجموعة السبت').getByText('1 طالب مشترك').waitFor();
  await button('عرض الحجوزات').click();
  await page.getByText('قائمة الحجوزات (1)').waitFor();

  await button('المؤرشفة').click();
  await choose(card('مجموعة السبت'), 'استعادة');
  await page.getByText('لا توجد مجموعات مؤرشفة').waitFor();
});
