import { afterEach, expect, onTestFinished, test } from 'vitest';
import { WEEKDAYS } from '../../../common/schedule.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { holdCalls } from '../../../tests/support/held-calls.ts';

// A Monday; groups meet on Saturday the 7th and Tuesday the 10th.
const NOW = '2026-03-09T10:00:00Z';
const { ground, host, page, open, api, make, query, dialog } = await startScreens({
  clock: NOW,
  timeZone: 'Africa/Cairo',
});
await ground.pointAtStandIns();

afterEach(async () => {
  await query('delete from groups');
  await ground.setClock(NOW);
});

const lessonsOn = (day: string) => page.locator(`td[data-date="${day}"] .lesson-event`);
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
/** The dialog with the families to call. */
const toCall = page.getByRole('alertdialog', { name: 'كلّم الأهالي دول' });

test('a cancelled lesson reaches the families and shows so, until it is undone; full groups are there too', async () => {
  const { id: groupId } = await make.group({ name: 'فيزياء', status: 'inactive', capacity: 2 });
  await Promise.all([make.enrolment({ groupId }), make.enrolment({ groupId })]);
  await make.enrolment({ groupId: (await make.group({ status: 'inactive', archivedAt: new Date() })).id });
  await open('/schedule');

  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  await dialog.getByLabel('السبب').fill('المدرس مسافر');
  await press('تأكيد الإلغاء');
  await page.getByText('تم إرسال الإشعارات لـ 2 طالب').waitFor();
  for (const inbox of [ground.mail.messages, ground.whatsApp.messages]) {
    expect(inbox.filter(message => JSON.stringify(message).includes('المدرس مسافر'))).toHaveLength(2);
  }

  await page.getByText('فيزياء — ❌').click();
  await dialog.getByText('المدرس مسافر').waitFor();
  await press('تراجع عن التعديل');
  await toCall
    .getByText(
      'حصة \u2068فيزياء\u2069 هتبقى يوم \u20682026-\u206003-\u206010\u2069 الساعة \u206816:00\u2069.',
    )
    .waitFor();
  await toCall.getByText('لو كلّمت حد').waitFor();
  await press('حسناً');
  await page.getByText('فيزياء — ❌').waitFor({ state: 'detached' });
  await lessonsOn('2026-03-10').click();
  await dialog.getByText('آخر رسالة وصلتهم كانت بالإلغاء').waitFor();
});

test('a month stays where it was scrolled to when a lesson changes', async () => {
  const { id: groupId } = await make.group({ name: 'فيزياء' });
  await page.setViewportSize({ width: 1400, height: 500 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await open('/schedule');
  await press('شهر');
  // Scrolls to the day, not to a lesson: lessons are drawn again when the month's changes are loaded.
  await page.locator('td[data-date="2026-03-31"]').scrollIntoViewIfNeeded();
  const place = () => page.getByRole('main').evaluate(main => main.scrollTop);
  const before = await place();
  expect(before).toBeGreaterThan(0);
  await api.lessons.cancel({ groupId, originalDate: '2026-03-31', originalStartTime: '16:00' });
  await page.getByRole('link', { name: 'الجدول', exact: true }).click(); // reloads the page's data
  await lessonsOn('2026-03-31').getByText('❌').waitFor();
  expect(await place()).toBe(before);
});

test('a cancelled lesson shows so while families are still being told, and only then who was not reached is named', async () => {
  const { id: groupId } = await make.group();
  const students = [
    await make.student({ fullName: 'منى', email: 'mona@family.test' }),
    await make.student({ fullName: 'عمر', email: 'omar@family.test' }),
  ] as const;
  for (const { id: studentId } of students) await make.enrolment({ groupId, studentId });
  const gateway = Promise.withResolvers<object>();
  ground.mail.refuse('mona@family.test');
  ground.whatsApp.answer(() => gateway.promise);
  await open('/schedule');
  await page.locator('.fc-next-button').click();
  await lessonsOn('2026-03-17').click();
  await press('إلغاء الحصة');
  await dialog.getByLabel('السبب').fill('المدرس مسافر');
  await press('تأكيد الإلغاء');
  const sent = `select from email_log where status = 'sent' and to_address = $1`;
  await expect.poll(() => query(sent, ['omar@family.test'])).toHaveLength(1);
  await lessonsOn('2026-03-17').getByText('❌').click();
  await dialog.getByText('المدرس مسافر').waitFor();
  await page.getByText(/^بنبلّغ أهالي/).waitFor();
  const unreached = '\u2068منى\u2069 — لسه ما وصلتهمش رسالة';
  expect(await page.getByText(unreached).count()).toBe(0);

  gateway.resolve({ status: 500 });
  await page.getByText('تم الإرسال لـ 1 من 2 طالب').waitFor();
  await page.getByText(/^بنبلّغ أهالي/).waitFor({ state: 'detached' });
  await toCall.getByText(unreached).waitFor();
  await press('حسناً');
  await lessonsOn('2026-03-17').click();
  await dialog.getByText(unreached).waitFor();
});

test('whoever tells the families himself is only told of those whom an earlier message misleads', async () => {
  const { id: groupId } = await make.group();
  await make.enrolment({ groupId });
  const lesson = { groupId, originalDate: '2026-03-10', originalStartTime: '16:00' };
  const moved = await api.lessons.reschedule({ ...lesson, newDate: '2026-03-12', newStartTime: '19:00' });
  await api.lessons.revertOverride(moved.override.id);
  const joined = await make.student({ fullName: 'نور' });
  await make.enrolment({ groupId, studentId: joined.id });
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  await dialog.getByRole('checkbox').click();
  await press('تأكيد الإلغاء');
  await page.getByText('تم من غير ما نبعت إشعارات').waitFor();
  await toCall.getByText('آخر رسالة وصلتهم: يوم').waitFor();
  expect(await toCall.innerText()).not.toContain('نور');
});

test('families to call are named while the next lesson is being cancelled, and typing on closes no dialog', async () => {
  for (const start_time of ['16:00', '18:00']) {
    const { id: groupId } = await make.group({
      scheduleJson: { days: ['Tuesday'], start_time, end_time: '20:00', location: null },
    });
    await make.enrolment({ groupId, studentId: (await make.student({ email: null })).id });
  }
  const gateway = Promise.withResolvers<object>();
  ground.whatsApp.answer(() => gateway.promise);
  await open('/schedule');
  const [first, next] = ['16:00–20:00', '18:00–20:00'].map(hours => lessonsOn('2026-03-10').getByText(hours));
  await first?.click();
  await press('إلغاء الحصة');
  await press('تأكيد الإلغاء');
  await next?.click();
  await press('إلغاء الحصة');
  const reason = dialog.getByLabel('السبب');
  await reason.click();
  await page.keyboard.type('المدرس ');
  gateway.resolve({ status: 500 });
  await toCall.waitFor();
  // Otherwise a typed space would press the button.
  await expect.poll(() => toCall.evaluate(it => it === document.activeElement)).toBe(true);
  await page.keyboard.press('Escape');
  await press('حسناً');
  await toCall.waitFor({ state: 'detached' });
  await page.keyboard.type('مسافر');
  expect(await reason.inputValue()).toBe('المدرس مسافر');
});

test('however many families have to be called, the button below their names can be pressed', async () => {
  const { id: groupId } = await make.group({ capacity: 50 });
  await make.enrolment({ groupId });
  const unreachable = { fullName: 'عبد الرحمن محمد أحمد السيد', email: null, parentPhone: null };
  for (let count = 0; count < 49; count++) {
    await make.enrolment({ groupId, studentId: (await make.student(unreachable)).id });
  }
  await open('/schedule');
  await page.setViewportSize({ width: 1280, height: 720 });
  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  await press('تأكيد الإلغاء');
  await toCall.waitFor();
  await press('حسناً');
  await toCall.waitFor({ state: 'detached' });
  await page.setViewportSize({ width: 1400, height: 900 });
});

test('if the connection is lost while families are being told, a dialog says that whom to call is not known', async () => {
  const { id: groupId } = await make.group();
  await make.enrolment({ groupId, studentId: (await make.student({ email: null })).id });
  const gateway = Promise.withResolvers<object>();
  ground.whatsApp.answer(() => gateway.promise);
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  await press('تأكيد الإلغاء');
  await lessonsOn('2026-03-10').getByText('❌').waitFor();
  ground.database.cut();
  gateway.resolve({ status: 500 });
  await page.getByRole('alertdialog', { name: 'مش معروف دلوقتي مين لازم تكلّمه' }).waitFor();
  ground.database.resume();
});

test('signing out while families are being told asks, and goes on once they know, unless some have to be called', async () => {
  const question = page.getByRole('alertdialog', { name: 'لسه فيه رسايل بتتبعت' });
  async function cancelAndSignOut(status: number) {
    const { id: groupId } = await make.group();
    await make.enrolment({ groupId, studentId: (await make.student({ email: null })).id });
    const gateway = Promise.withResolvers<object | undefined>();
    ground.whatsApp.answer(() => gateway.promise);
    await open('/schedule');
    await lessonsOn('2026-03-10').filter({ hasNotText: '❌' }).click();
    await press('إلغاء الحصة');
    await press('تأكيد الإلغاء');
    await page.getByText(/^بنبلّغ أهالي/).waitFor();
    const held = page.waitForEvent('dialog');
    await page.close({ runBeforeUnload: true });
    await (await held).dismiss(); // the application's own window then asks in its own words
    await page.getByRole('banner').getByRole('button').last().click();
    await page.getByRole('menuitem', { name: 'تسجيل الخروج' }).click();
    await question.waitFor();
    gateway.resolve(status === 200 ? undefined : { status });
  }
  await cancelAndSignOut(500);
  await toCall.waitFor();
  await press('حسناً');
  expect(await question.count()).toBe(0);
  await cancelAndSignOut(200);
  await page.getByLabel('كلمة المرور', { exact: true }).waitFor();
  await host.signIn('owner@alpha.test');
});

/** Cancels a lesson with two families. Until `arrive`, the first message is under way. */
async function cancelWhileMessagesAreSlow() {
  const { id: groupId } = await make.group();
  for (const fullName of ['سلمى', 'كريم']) {
    const student = await make.student({ fullName, email: null });
    await make.enrolment({ groupId, studentId: student.id });
  }
  const gateway = { asked: 0, arrive: () => {} };
  ground.whatsApp.answer(() => {
    gateway.asked++;
    return new Promise(resolve => {
      gateway.arrive = () => resolve(undefined);
    });
  });
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  await press('تأكيد الإلغاء');
  await lessonsOn('2026-03-10').getByText('❌').waitFor();
  await expect.poll(() => gateway.asked).toBe(1);
  return { groupId, gateway };
}

async function undo() {
  await lessonsOn('2026-03-10').getByText('❌').click();
  await press('تراجع عن التعديل');
  await page.getByText('تم التراجع عن التعديل').waitFor();
}

test.each(['here', 'at another desk'])(
  'undone %s while families are being told, a cancellation names those who had heard',
  async place => {
    const { groupId, gateway } = await cancelWhileMessagesAreSlow();
    const [change] = await api.lessons.listOverrides({ groupId });
    if (place === 'here') await undo();
    else await api.lessons.revertOverride(change?.id ?? '');
    gateway.arrive();
    await toCall.getByText(/^\u2068(سلمى|كريم)\u2069 — آخر رسالة وصلتهم كانت بالإلغاء/).waitFor();
    await press('حسناً');
    await toCall.waitFor({ state: 'detached' });
    expect(gateway.asked).toBe(1);
  },
);

test('a lesson that is undone and cancelled again names nobody who is just being told', async () => {
  const { gateway } = await cancelWhileMessagesAreSlow();
  await undo();
  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  await press('تأكيد الإلغاء');
  await lessonsOn('2026-03-10').getByText('❌').waitFor();
  gateway.arrive();
  await expect.poll(() => gateway.asked).toBe(2);
  await lessonsOn('2026-03-10').click(); // a dialog would be in the way
  await dialog.getByText('ملغاة').waitFor();
  await page.keyboard.press('Escape');
  gateway.arrive();
  await expect.poll(() => gateway.asked).toBe(3);
  gateway.arrive();
  await page.getByText('تم إرسال الإشعارات لـ 2 طالب').waitFor();
  expect(await toCall.count()).toBe(0);
});

test('nobody is told of a lesson whose day is over, unless it moves to a coming one', async () => {
  const { id: groupId } = await make.group();
  await make.enrolment({ groupId });
  await make.enrolment({ groupId, studentId: (await make.student({ email: null, parentPhone: null })).id });
  await open('/schedule');
  await lessonsOn('2026-03-07').click();
  await press('تأجيل');
  await dialog.getByText('لـ 1 من 2 طالب').waitFor();
  const notice = dialog.getByRole('checkbox');
  expect(await notice.isChecked()).toBe(false);
  await dialog.getByLabel('التاريخ الجديد').fill('2026-03-08');
  await dialog.getByText('اليوم ده عدّى خلاص').waitFor();
  expect(await notice.isChecked()).toBe(false);
  await dialog.getByLabel('التاريخ الجديد').fill('2026-03-12');
  await expect.poll(() => notice.isChecked()).toBe(true);
});

test('a lesson that is cancelled while its hours change shows so at the new ones', async () => {
  const { id } = await make.group({ name: 'فيزياء' });
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  const scheduleJson = { days: WEEKDAYS, start_time: '18:00', end_time: '19:30', location: null };
  await api.groups.update(id, { scheduleJson });
  await press('تأكيد الإلغاء');
  await lessonsOn('2026-03-10').getByText('❌').waitFor();
  expect(await lessonsOn('2026-03-10').innerText()).toContain('18:00');
});

test('a lesson that its group no longer has is not cancelled, and the calendar shows the one that it has', async () => {
  const { id } = await make.group();
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  const scheduleJson = { days: WEEKDAYS, start_time: '18:00', end_time: '19:30', location: null };
  await api.groups.update(id, { scheduleJson });
  await press('إلغاء الحصة');
  await page.getByText('مابقاش عندها حصة في الميعاد ده').waitFor();
  await lessonsOn('2026-03-10').getByText('18:00').click();

  await api.groups.update(id, { scheduleJson: { ...scheduleJson, end_time: '20:00' } });
  await press('تأجيل');
  expect(await dialog.getByLabel('النهاية الجديدة').inputValue()).toBe('20:00');
});

test('no lesson shows before its changes are known, and both come back with the connection', async () => {
  const { id: groupId } = await make.group();
  await api.lessons.cancel({ groupId, originalDate: '2026-03-10', originalStartTime: '16:00' });
  ground.database.cut();
  await open('/schedule');
  const retry = page.getByRole('alert').getByRole('button');
  await retry.waitFor();
  expect(await page.locator('.lesson-event').count()).toBe(0);
  ground.database.resume();
  await lessonsOn('2026-03-10').getByText('❌').waitFor();
  expect(await page.locator('.lesson-event').count()).toBe(2);
});

test('a lesson moved to another week shows there, and takes a link of its own there', async () => {
  await make.group({ deliveryMode: 'online' });
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  await press('تأجيل');
  await dialog.getByLabel('التاريخ الجديد').fill('2026-03-10');
  await press('تأكيد التأجيل');
  await page.getByText('الموعد الجديد نفس الموعد الأصلي.').waitFor();
  await dialog.getByLabel('التاريخ الجديد').fill('2026-01-19');
  await dialog.getByText('اليوم ده عدّى خلاص').waitFor();
  await dialog.getByLabel('التاريخ الجديد').fill('2026-03-19');
  await dialog.getByLabel('البداية الجديدة').fill('19:00');
  await dialog.getByLabel('النهاية الجديدة').fill('');
  await press('تأكيد التأجيل');
  await page.locator('.lesson-event--moved-from').waitFor();

  await page.locator('.fc-next-button').click();
  await lessonsOn('2026-03-19').getByText('19:00–20:30').click();
  await press('تخصيص لينك الميتنج');
  await dialog.getByLabel('لينك الميتنج', { exact: true }).fill('https://meet.example/once');
  await dialog.getByLabel('وقت التذكير').pressSequentially('60');
  await press('حفظ');
  await page.getByText('تم حفظ تخصيص الميتنج').waitFor();
  await lessonsOn('2026-03-19').click();
  await dialog.getByText('الميعاد الأصلي كان \u20682026-\u206003-\u206010\u2069 16:00').waitFor();
  await dialog.getByRole('button', { name: 'تراجع عن التعديل' }).waitFor();
  expect(await api.lessons.listOverrides()).toMatchObject([
    { action: 'rescheduled', meetingUrlOverride: 'https://meet.example/once', leadTimeOverrideMinutes: 60 },
  ]);
});

test("a lesson's own link is cleared, at the second try if the database is away", async () => {
  const { id: groupId } = await make.group({ deliveryMode: 'online' });
  await api.lessons.setMeetingOverride({
    groupId,
    originalDate: '2026-03-10',
    originalStartTime: '16:00',
    meetingUrlOverride: 'https://meet.example/once',
  });
  // Another change, which shows that the overrides are loaded.
  await api.lessons.cancel({ groupId, originalDate: '2026-03-07', originalStartTime: '16:00' });
  await open('/schedule');
  await page.locator('.lesson-event--cancelled').waitFor();
  await lessonsOn('2026-03-10').click();
  await press('تعديل التخصيص');

  ground.database.cut();
  await press('إزالة التخصيص');
  await page.locator('[data-sonner-toast][data-type=error]').waitFor();
  ground.database.resume();
  await press('إزالة التخصيص');
  await page.getByText('تم إزالة تخصيص الميتنج').waitFor();
  expect(await api.lessons.listOverrides({ from: '2026-03-10' })).toMatchObject([
    { meetingUrlOverride: null },
  ]);
});

test.each(['2026-04-23', '2026-10-29'])(
  'the month of %s, when the clocks change, has a lesson at 16:00 on each day',
  async day => {
    await ground.setClock(`${day}T10:00:00Z`);
    await make.group({
      scheduleJson: { days: WEEKDAYS, start_time: '16:00', end_time: '17:30', location: null },
    });
    await open('/schedule');
    await press('شهر');
    const times = page.locator('.fc-direction-rtl .fc-daygrid-day .fc-daygrid-day-events');
    await expect
      .poll(async () => (await times.allTextContents()).map(text => text.slice(0, 5)))
      .toEqual(Array(42).fill('16:00'));
  },
);

test('the week reaches into the early morning and the night only while a lesson is there', async () => {
  const { id: groupId } = await make.group();
  const move = (originalDate: string, newStartTime: string) =>
    api.lessons.reschedule({
      groupId,
      originalDate,
      originalStartTime: '16:00',
      newDate: '2026-03-12',
      newStartTime,
      newEndTime: newStartTime.replace(':00', ':45'),
    });
  await move('2026-03-07', '06:00');
  await move('2026-03-10', '23:00');
  await open('/schedule');
  await lessonsOn('2026-03-12').getByText('06:00–06:45').waitFor();
  await lessonsOn('2026-03-12').getByText('23:00–23:45').waitFor();

  await page.locator('.fc-next-button').click();
  const hours = page.locator('.fc-timegrid-slot-label-cushion');
  await expect
    .poll(async () => [await hours.first().innerText(), await hours.last().innerText()])
    .toEqual(['08:00', '22:00']);
});

test('a crowded day of the month leads to all its lessons, and the filter to those of one teacher', async () => {
  const teacher = await make.teacher({ name: 'هبة مصطفى' });
  await Promise.all([
    make.group({ teacherId: teacher.id }),
    ...Array.from({ length: 11 }, () => make.group()),
  ]);
  await open('/schedule');
  await press('شهر');
  await page.locator('td[data-date="2026-03-17"]').getByText('+3').click();
  await expect.poll(() => lessonsOn('2026-03-17').count()).toBe(12);
  await page.getByRole('combobox', { name: 'فلتر بالمدرس' }).click();
  await page.getByRole('option', { name: teacher.name }).click();
  await expect.poll(() => lessonsOn('2026-03-17').count()).toBe(1);
});

test('of three lessons at once a small window names two with their hour and counts the third, a wide one names all', async () => {
  for (const name of ['الدراسات الاجتماعية', 'اللغة الإنجليزية', 'الرياضيات البحتة'])
    await make.group({ name });
  await page.setViewportSize({ width: 1366, height: 768 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await open('/schedule');
  const hours = lessonsOn('2026-03-10').locator('time').filter({ visible: true });
  await page.locator('td[data-date="2026-03-10"]').getByText('+1').waitFor();
  expect(await hours.count()).toBe(2);
  await page.setViewportSize({ width: 1920, height: 900 });
  await expect.poll(() => hours.count()).toBe(3);
});

test('pages turned faster than the line never show the lessons of others, nor an empty month without a word', async () => {
  const { id: groupId } = await make.group();
  await api.lessons.cancel({ groupId, originalDate: '2026-05-12', originalStartTime: '16:00' });
  const calls = await holdCalls(page, 'lessons.listOverrides');
  onTestFinished(calls.end);
  const isLoading = page.getByText('جارٍ التحميل');
  await open('/schedule');
  await isLoading.waitFor();
  await expect.poll(() => calls.held.length).toBe(1);
  calls.letGo();
  await expect.poll(() => calls.held.length).toBe(1);
  calls.letGo();
  await lessonsOn('2026-03-10').waitFor();
  expect(await isLoading.count()).toBe(0);

  await page.locator('.fc-next-button').click(); // the next week's changes are loaded already
  const lesson = await lessonsOn('2026-03-17').elementHandle();
  await expect.poll(() => calls.held.length).toBe(1);
  calls.letGo();
  await expect.poll(() => calls.held.length).toBe(1);
  calls.letGo();
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await lesson?.evaluate(element => element.isConnected)).toBe(true); // otherwise a click on it could be lost

  await press('شهر');
  for (let i = 0; i < 2; i++) await page.locator('.fc-next-button').click();
  await isLoading.waitFor();
  expect(await page.locator('.lesson-event').count()).toBe(0);
  await page.locator('.fc-prev-button').click();
  await page.locator('.fc-next-button').click();
  while (await isLoading.count()) calls.letGo();
  await lessonsOn('2026-05-12').getByText('❌').waitFor();
});
