import { afterEach, expect, onTestFinished, test } from 'vitest';
import { WEEKDAYS } from '../../../common/schedule.ts';
import { startScreens } from '../../../tests/support/centre.ts';
import { controlsOf } from '../../../tests/support/controls.ts';
import { holdCalls } from '../../../tests/support/held-calls.ts';

// A Monday; groups meet on Saturday the 7th and Tuesday the 10th.
const NOW = '2026-03-09T10:00:00Z';
const { ground, host, hostOf, page, open, api, make, query, dialog } = await startScreens({
  clock: NOW,
  timeZone: 'Africa/Cairo',
});
await ground.pointAtStandIns();

afterEach(async () => {
  await query('delete from groups');
  await ground.setClock(NOW);
});

const lessonsOn = (day: string) => page.locator(`td[data-date="${day}"] .lesson-event`);
/** As if the present changes had been made some minutes ago. */
const waitMinutes = () =>
  query(`update lesson_schedule_overrides set cancelled_at = cancelled_at - interval '3 minutes'`);
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
/** The list of the families to call. */
const toCall = page.getByRole('region', { name: 'كلّم الأهالي دول' });

test('a cancelled lesson reaches the families and shows so, until it is undone; full groups are there too', async () => {
  const { id: groupId } = await make.group({ name: 'فيزياء', status: 'inactive', capacity: 2 });
  await Promise.all([make.enrolment({ groupId }), make.enrolment({ groupId })]);
  await make.enrolment({ groupId: (await make.group({ status: 'inactive', archivedAt: new Date() })).id });
  await open('/schedule');

  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  await dialog.getByText('الأهالي هيقروه').waitFor();
  await dialog.getByLabel('السبب').fill('المدرس مسافر');
  await press('تأكيد الإلغاء');
  await page.getByText('تم إرسال الإشعارات لـ 2 طالب').waitFor();
  for (const inbox of [ground.mail.messages, ground.whatsApp.messages]) {
    expect(inbox.filter(message => JSON.stringify(message).includes('المدرس مسافر'))).toHaveLength(2);
  }

  await page.getByText('فيزياء — ❌').click();
  await dialog.getByText('المدرس مسافر').waitFor();
  await press('تراجع عن التعديل');
  await page.getByText('أهالي لازم تكلّمهم: 2').waitFor();
  await toCall.getByRole('heading', { name: 'فيزياء' }).waitFor();
  await toCall.getByText('دلوقتي: يوم \u20682026-\u206003-\u206010\u2069 الساعة 16:00').waitFor();
  await toCall.getByText('آخر رسالة وصلتهم كانت بالإلغاء').waitFor();
  await page.getByText('فيزياء — ❌').waitFor({ state: 'detached' });
  await lessonsOn('2026-03-10').click();
  await dialog.getByText('آخر رسالة وصلتهم كانت بالإلغاء').waitFor();
});

test.each([1366, 911])('in a window of %i pixels, the days stay in view over the evening', async width => {
  await page.setViewportSize({ width, height: 500 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await open('/schedule');
  await page.locator('.fc-timegrid-slot-label[data-time="22:30:00"]').scrollIntoViewIfNeeded();
  const days = await page.locator('th[data-date="2026-03-10"]').boundingBox();
  const main = await page.getByRole('main').boundingBox();
  expect(days?.y).toBeGreaterThanOrEqual(Number(main?.y));
});

const isInView = (selector: string) =>
  page
    .locator(selector)
    .first()
    .evaluate(element => {
      const { top, right } = element.getBoundingClientRect();
      return element.contains(document.elementFromPoint(right - 5, top + 5));
    });

test.each([
  [1366, 657],
  [1093, 526],
])(
  'in a window of %d × %d pixels, each view opens at the present hour or day, with its toolbar',
  async (width, height) => {
    await make.group({
      scheduleJson: { days: [...WEEKDAYS], start_time: '16:00', end_time: '17:30', location: null },
    });
    await ground.setClock('2026-03-13T15:10:00Z'); // a Friday, 17:10 in Cairo
    await page.setViewportSize({ width, height });
    onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
    await open('/schedule');
    const running = 'td[data-date="2026-03-13"] .lesson-event';
    await expect.poll(() => isInView(running)).toBe(true);
    for (const [view, present] of [
      ['شهر', 'td.fc-day-today'],
      ['قائمة', '.fc-list-day.fc-day-today'],
      ['يوم', running],
      ['أسبوع', running],
    ] as const) {
      await press(view);
      await expect.poll(() => isInView(present)).toBe(true);
      expect(await isInView('.fc-today-button')).toBe(true);
      expect(await isInView('.calendar-filter [role=combobox]')).toBe(true);
    }
  },
);

test('a double click on “List” doesn’t open the lesson that its first click has scrolled there', async () => {
  const scheduleJson = { days: [...WEEKDAYS], start_time: '16:00', end_time: '17:30', location: null };
  for (let count = 0; count < 8; count++) await make.group({ scheduleJson });
  await page.setViewportSize({ width: 1366, height: 657 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await open('/schedule');
  await lessonsOn('2026-03-09').first().waitFor();
  await press('قائمة');
  await page.locator('.fc-list-event:hover').waitFor();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await dialog.count()).toBe(0);
});

test('whoever goes back through the list by Shift+Tab sees each lesson below the toolbar', async () => {
  const scheduleJson = { days: [...WEEKDAYS], start_time: '16:00', end_time: '17:30', location: null };
  for (let count = 0; count < 4; count++) await make.group({ scheduleJson });
  await open('/schedule');
  await lessonsOn('2026-03-09').first().waitFor();
  await press('قائمة');
  await page.locator('.fc-list-event a').nth(27).focus();
  for (let back = 0; back < 27; back++) {
    await page.keyboard.press('Shift+Tab');
    expect(await isInView('.fc-list-event a:focus')).toBe(true);
  }
});

test('a week is printed on one sheet, in the light colours, without the sidebar and with its teacher’s whole name', async () => {
  onTestFinished(() => page.emulateMedia({ media: null }));
  const { name } = await make.teacher({ name: 'أ. عبد الرحمن محمد السيد عبد العزيز الشرقاوي' });
  await open('/schedule', { theme: 'dark' });
  await page.getByRole('combobox', { name: 'المدرس' }).click();
  await page.getByRole('option', { name }).click();
  const ink = () =>
    page.getByRole('heading', { name: 'جدول الحصص' }).evaluate(title => getComputedStyle(title).color);
  const onScreen = await ink();
  const pdf = (await page.pdf({ preferCSSPageSize: true })).toString('latin1');
  expect(pdf.match(/\/Type \/Page\b/g)).toHaveLength(1);
  expect(pdf).toMatch(/MediaBox \[0 0 84\d/); // lies across
  await page.emulateMedia({ media: 'print' });
  expect(await ink()).not.toBe(onScreen);
  expect(await page.getByRole('link', { name: 'الحضور' }).isVisible()).toBe(false);
  const isWhole = (element: Element) => element.scrollWidth <= element.clientWidth;
  expect(await page.getByText(name).filter({ visible: true }).evaluate(isWhole)).toBe(true);
});

test('a week without room for all its lessons is printed as a list, and is the same on the screen afterwards', async () => {
  const names = ['أحمد', 'منى', 'هاني', 'سلمى', 'كريم'];
  for (const name of names) await make.group({ name });
  await page.setViewportSize({ width: 1093, height: 526 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await open('/schedule');
  await page.locator('.fc-timegrid-more-link').last().scrollIntoViewIfNeeded();
  const places = () =>
    lessonsOn('2026-03-10').evaluateAll(all => all.map(one => one.getBoundingClientRect().toJSON()));
  const before = await places();
  const printed = page.evaluate(
    () => new Promise<string>(tell => addEventListener('beforeprint', () => tell(document.body.textContent))),
  );
  await page.pdf();
  for (const name of names) expect(await printed).toContain(name);
  await expect.poll(places).toEqual(before);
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

test('a calendar that was left open shows today in the morning, in its view, and what was changed since', async () => {
  const { id: groupId } = await make.group();
  await open('/schedule');
  await press('يوم');
  await page.locator('.fc-next-button').click();
  await lessonsOn('2026-03-10').click();
  await dialog.getByText('2026-03-10').waitFor();
  await api.lessons.cancel({ groupId, originalDate: '2026-03-14', originalStartTime: '16:00' });
  await ground.setClock('2026-03-14T06:00:00Z');
  await lessonsOn('2026-03-14').getByText('❌').waitFor();
  await page.locator('.fc-col-header .fc-day-today').waitFor();
  expect(await dialog.count()).toBe(0); // it would cancel Tuesday's lesson
});

test('a calendar that stands open at the desk shows what a teacher cancels from home, and closes that lesson', async () => {
  const { id: groupId } = await make.group({ name: 'فيزياء' });
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  await dialog.getByRole('button', { name: 'إلغاء الحصة' }).waitFor();
  const cancel = (originalDate: string) =>
    api.lessons.cancel({ groupId, originalDate, originalStartTime: '16:00', notify: false });
  const look = () => page.evaluate(() => dispatchEvent(new Event('focus')));
  await cancel('2026-03-07');
  await look();
  await lessonsOn('2026-03-07').getByText('❌').waitFor();
  expect(await dialog.count()).toBe(1);
  await cancel('2026-03-10');
  await look();
  await lessonsOn('2026-03-10').getByText('❌').waitFor();
  await dialog.waitFor({ state: 'detached' });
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
  const locks = await page.evaluateHandle(() => {
    const requests: Promise<WakeLockSentinel>[] = [];
    const request = navigator.wakeLock.request.bind(navigator.wakeLock);
    navigator.wakeLock.request = async kind => {
      requests.unshift(request(kind));
      return requests[0] as Promise<WakeLockSentinel>;
    };
    return requests;
  });
  const staysAwake = () => locks.evaluate(async ([lock]) => (await lock)?.released === false);
  await page.locator('.fc-next-button').click();
  await lessonsOn('2026-03-17').click();
  await press('إلغاء الحصة');
  await dialog.getByLabel('السبب').fill('المدرس مسافر');
  await press('تأكيد الإلغاء');
  const sent = `select from email_log where status = 'sent' and to_address = $1`;
  await expect.poll(() => query(sent, ['omar@family.test'])).toHaveLength(1);
  await lessonsOn('2026-03-17').getByText('❌').click();
  await dialog.getByText('المدرس مسافر').waitFor();
  await page.getByText(/^بنبلّغ الأهالي/).waitFor();
  const unreached = 'لسه ما وصلتهمش رسالة';
  expect(await page.getByText(unreached).count()).toBe(0);
  expect(await staysAwake()).toBe(true);
  await locks.evaluate(async ([lock]) => {
    await (await lock)?.release(); // as when the window is minimised
    document.dispatchEvent(new Event('visibilitychange'));
  });
  expect(await staysAwake()).toBe(true);

  gateway.resolve({ status: 500 });
  await page.getByText('تم الإرسال لـ 1 من 2 طالب').waitFor();
  await page.getByText(/^بنبلّغ الأهالي/).waitFor({ state: 'detached' });
  await expect.poll(staysAwake).toBe(false);
  await page.keyboard.press('Escape');
  for (const place of [toCall, dialog]) {
    if (place === dialog) await lessonsOn('2026-03-17').click();
    await place.getByText(unreached).waitFor();
    expect(
      await place
        .getByRole('listitem')
        .filter({ hasText: /منى|عمر/ })
        .last()
        .innerText(),
    ).toContain('منى');
  }
});

test('the desk reads that the teacher gets no message, and a teacher at home whom she can ask to call', async () => {
  const group = await make.group({ teacherId: (await make.teacher({ name: 'هدى' })).id });
  const { id: studentId } = await make.student({ phone: null, parentPhone: null, email: null });
  await make.enrolment({ groupId: group.id, studentId });
  const untold = /^هيوصل .*مفيش رسالة هتروح لـ \u2068هدى\u2069\.$/;
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  await dialog.getByText(untold).waitFor();

  const hers = await ground.openWindow(await hostOf('teacher@alpha.test'), { path: '/schedule' });
  const { button, dialog: herDialog } = controlsOf(hers);
  await hers.locator('td[data-date="2026-03-10"] .lesson-event').click();
  await button('إلغاء الحصة').click();
  await herDialog.getByText(/^هيوصل /).waitFor();
  expect(await herDialog.getByText(untold).count()).toBe(0);
  await button('تأكيد الإلغاء').click();
  const list = hers.getByRole('region', { name: 'كلّم الأهالي دول' });
  await expect.poll(() => list.getByRole('listitem').first().innerText()).toContain('على الجهاز ده بس');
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
  await dialog.getByText('الأهالي هيقروه').waitFor({ state: 'hidden' });
  await press('تأكيد الإلغاء');
  await page.getByText('تم من غير ما نبعت إشعارات').waitFor();
  await toCall.getByText('آخر رسالة وصلتهم: يوم').waitFor();
  expect(await toCall.innerText()).not.toContain('نور');
});

test('the list of whom to call opens and grows while somebody types, and each lesson stays until its button is pressed', async () => {
  const gateways: PromiseWithResolvers<object>[] = [];
  ground.whatsApp.answer(() => {
    const gateway = Promise.withResolvers<object>();
    gateways.push(gateway);
    return gateway.promise;
  });
  for (const [name, start_time, parentPhone] of [
    ['فيزياء', '16:00', '01220000001'],
    ['كيمياء', '18:00', '01220000002'],
  ] as const) {
    const { id: groupId } = await make.group({
      name,
      scheduleJson: { days: ['Tuesday'], start_time, end_time: '20:00', location: null },
    });
    await make.enrolment({ groupId, studentId: (await make.student({ email: null, parentPhone })).id });
  }
  await page.setViewportSize({ width: 1366, height: 768 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await open('/schedule');
  for (const name of ['فيزياء', 'كيمياء']) {
    await lessonsOn('2026-03-10').getByText(name).click();
    await press('إلغاء الحصة');
    await press('تأكيد الإلغاء');
    await lessonsOn('2026-03-10').getByText(`${name} — ❌`).waitFor();
  }
  expect(await page.getByText('بنبلّغ الأهالي').count()).toBe(1);
  await page.getByRole('link', { name: 'الطلاب', exact: true }).click();
  const search = page.getByRole('main').getByRole('searchbox');
  await search.click();
  const place = await search.boundingBox();
  for (const [index, word] of ['منى ', 'أحمد '].entries()) {
    await page.keyboard.type(word);
    await expect.poll(() => gateways.length).toBe(index + 1);
    gateways[index]?.resolve({ status: 500 });
    await toCall.getByRole('heading').nth(index).waitFor();
  }
  await page.keyboard.type('علي');
  expect(await search.inputValue()).toBe('منى أحمد علي');
  expect(await search.boundingBox()).toEqual(place);

  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const phone = (number: string) => toCall.getByRole('button', { name: number });
  await phone('01220000002').click();
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('01220000002');
  const done = toCall.getByRole('button', { name: 'تم', exact: true });
  await done.first().dblclick(); // the second click is where the next lesson's button has come
  await phone('01220000002').waitFor({ state: 'detached' });
  await phone('01220000001').waitFor();
  const title = toCall.getByRole('button', { name: 'كلّم الأهالي دول' });
  await title.dblclick(); // the second click is where a link of the sidebar has come
  await phone('01220000001').waitFor({ state: 'detached' });
  expect(await search.inputValue()).toBe('منى أحمد علي');
  await title.click();
  await done.click();
  await toCall.waitFor({ state: 'detached' });
});

test('each undo puts its lesson first and unfolds the list, also if nobody was told of the change', async () => {
  const names = ['فيزياء', 'كيمياء'];
  const title = toCall.getByRole('button', { name: 'كلّم الأهالي دول' });
  for (const name of names) {
    const { id: groupId } = await make.group({ name });
    for (let families = 0; families < 2; families++) await make.enrolment({ groupId });
  }
  await open('/schedule');
  for (const name of names) {
    await lessonsOn('2026-03-10').getByText(name).click();
    await press('إلغاء الحصة');
    await dialog.getByRole('checkbox').click();
    await press('تأكيد الإلغاء');
    await lessonsOn('2026-03-10').getByText('❌').click();
    await waitMinutes();
    await press('تراجع عن التعديل');
    await toCall.getByRole('heading', { name }).waitFor();
    if (name === names[0]) await title.click();
  }
  expect(await toCall.getByRole('heading').allInnerTexts()).toEqual(names.toReversed());
  expect(await title.innerText()).toContain('4');
  const done = await toCall.getByRole('button', { name: 'تم', exact: true }).first().boundingBox();
  for (const left of [[names[0]], []]) {
    await page.waitForTimeout(800); // a practised hand, always at the same spot
    await page.mouse.click((done?.x ?? 0) + 9, (done?.y ?? 0) + 9);
    await expect.poll(() => toCall.getByRole('heading').allInnerTexts()).toEqual(left);
  }
});

test('what another desk changed since, and that the lesson is over, shows when the window is looked at again', async () => {
  const { id: groupId } = await make.group();
  await make.enrolment({ groupId, studentId: (await make.student({ email: null, parentPhone: null })).id });
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  await press('إلغاء الحصة');
  await press('تأكيد الإلغاء');
  await toCall.getByText('لسه ما وصلتهمش رسالة').waitFor();
  const [change] = await api.lessons.listOverrides({ groupId });
  await waitMinutes();
  await api.lessons.revertOverride(change?.id ?? '');
  const lookAgain = () => page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await lookAgain();
  await toCall.getByText('لو حد كلّمهم، كلّمهم تاني.').waitFor();
  await ground.setClock('2026-03-11T06:00:00Z');
  await lookAgain();
  await toCall.waitFor({ state: 'detached' });
});

test('if the connection is lost while families are being told, the list says so, and names them once it is back', async () => {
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
  await toCall.getByText('مش معروف دلوقتي مين لازم تكلّمه').waitFor();
  ground.database.resume();
  await toCall.getByText('لسه ما وصلتهمش رسالة').waitFor();
});

test('signing out while families are being told asks, and again if somebody has to be called, or goes on once all know', async () => {
  const question = (name: string) => page.getByRole('alertdialog', { name });
  async function cancelAndSignOut(status: number) {
    const { id: groupId } = await make.group();
    await make.enrolment({ groupId, studentId: (await make.student({ email: null })).id });
    const gateway = Promise.withResolvers<object | undefined>();
    ground.whatsApp.answer(() => gateway.promise);
    await open('/schedule');
    await lessonsOn('2026-03-10').filter({ hasNotText: '❌' }).click();
    await press('إلغاء الحصة');
    await press('تأكيد الإلغاء');
    await page.getByText(/^بنبلّغ الأهالي/).waitFor();
    const held = page.waitForEvent('dialog');
    await page.close({ runBeforeUnload: true });
    await (await held).dismiss(); // the application's own window then asks in its own words
    await page.getByRole('banner').getByRole('button').last().click();
    await page.getByRole('menuitem', { name: 'تسجيل الخروج' }).click();
    await question('فيه رسايل لسه بتتبعت').waitFor();
    gateway.resolve(status === 200 ? undefined : { status });
  }
  await cancelAndSignOut(500);
  await page.getByText('تم الإرسال لـ 0 من 1').waitFor();
  await question('لسه فيه ناس لازم تكلّمهم').getByRole('button', { name: 'رجوع' }).click();
  await toCall.getByRole('button', { name: 'تم', exact: true }).click();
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
  'undone %s while families are being told, a cancellation names only those who had heard',
  async place => {
    const { groupId, gateway } = await cancelWhileMessagesAreSlow();
    const [change] = await api.lessons.listOverrides({ groupId });
    if (place === 'here') await undo();
    else await api.lessons.revertOverride(change?.id ?? '');
    gateway.arrive();
    await toCall.getByText('آخر رسالة وصلتهم كانت بالإلغاء').waitFor();
    expect(await toCall.getByText(/سلمى|كريم/).count()).toBe(1);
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
  const reach = dialog.getByText('لـ 1 من 2 طالب');
  await reach.waitFor({ state: 'attached' });
  const notice = dialog.getByRole('checkbox', { name: 'ابعت رسالة للأهالي' }); // e-mail and WhatsApp are on
  expect(await reach.isVisible()).toBe(false);
  expect(await notice.isChecked()).toBe(false);
  await dialog.getByLabel('التاريخ الجديد').fill('2026-03-08');
  await dialog.getByText('اليوم ده عدّى خلاص').waitFor();
  expect(await notice.isChecked()).toBe(false);
  await dialog.getByLabel('التاريخ الجديد').fill('2026-03-12');
  await expect.poll(() => notice.isChecked()).toBe(true);
  await reach.waitFor();
});

test('a lesson that falls out after it had been moved is cancelled on its old day, and whoever expects it later is told', async () => {
  const { id: groupId } = await make.group();
  await make.enrolment({ groupId });
  const lesson = { groupId, originalDate: '2026-03-07', originalStartTime: '16:00' };
  const { override } = await api.lessons.reschedule({
    ...lesson,
    newDate: '2026-03-12',
    newStartTime: '19:00',
  });
  await api.lessons.revertOverride(override.id);
  await open('/schedule');
  await lessonsOn('2026-03-07').click();
  await press('إلغاء الحصة');
  await press('تأكيد الإلغاء');
  await page.getByText('تم إرسال الإشعارات لـ 1 طالب').waitFor();
  expect((await api.lessons.listMisled(lesson)).misled).toEqual([]);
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
  await press('إلغاء');

  await lessonsOn('2026-03-10').click();
  await api.lessons.cancel({ groupId: id, originalDate: '2026-03-10', originalStartTime: '18:00' });
  await press('تأجيل');
  await lessonsOn('2026-03-10').getByText('❌').waitFor();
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

test('a lesson that is moved to another hour keeps its length, until its end is typed', async () => {
  await make.group(); // 16:00–17:30
  await open('/schedule');
  await lessonsOn('2026-03-10').click();
  await press('تأجيل');
  const [starts, ends] = [dialog.getByLabel('البداية الجديدة'), dialog.getByLabel('النهاية الجديدة')];
  await starts.fill('6');
  expect(await ends.inputValue()).toBe('19:30');
  await ends.fill('8');
  await starts.fill('6:30');
  await starts.press('Tab');
  expect([await starts.inputValue(), await ends.inputValue()]).toEqual(['18:30', '20:00']);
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
  await page.getByRole('button', { name: 'إزالة التخصيص' }).waitFor(); // the lesson is loaded first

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

test('lessons of groups with one name say whose they are, and their dialogs name the group as it is', async () => {
  const [hoda, amr] = [await make.teacher({ name: 'هدى' }), await make.teacher({ name: 'عمرو' })];
  const summer = await make.semester({ startDate: '2026-06-20', endDate: '2026-08-30' });
  const [first, second] = [await make.subject({ level: 'أولى' }), await make.subject({ level: 'تانية' })];
  for (const group of [
    { teacherId: hoda.id },
    { teacherId: hoda.id, semesterId: summer.id },
    { teacherId: amr.id, subjectId: first.id },
    { teacherId: amr.id, subjectId: second.id },
  ])
    await make.group({ name: 'سبت 4', ...group });
  await open('/schedule');
  await press('يوم');
  await page.locator('.fc-next-button').click();
  await lessonsOn('2026-03-10').nth(2).waitFor();
  const titles = await lessonsOn('2026-03-10').locator('[title]').all();
  const shown = await Promise.all(titles.map(title => title.getAttribute('title')));
  expect(shown.map(title => title?.replace(/[\u2068\u2069]/g, '')).sort()).toEqual([
    'سبت 4 · عمرو · أولى',
    'سبت 4 · عمرو · تانية',
    'سبت 4 · هدى',
  ]);
  await lessonsOn('2026-03-10').first().click();
  await dialog.getByRole('heading', { name: 'سبت 4', exact: true }).waitFor();
});

test('lessons to come are hollow once all bookings of a group are cancelled, and say why in the list and when pressed', async () => {
  const [left, waiting] = [await make.group({ name: 'رسم' }), await make.group({ name: 'خزف' })];
  const evening = { days: ['Tuesday' as const], start_time: '18:00', end_time: '19:00', location: null };
  await make.group({ name: 'نحت', scheduleJson: evening }); // nobody has booked yet
  for (const { id: groupId } of [left, waiting]) await make.enrolment({ groupId, status: 'cancelled' });
  await make.enrolment({ groupId: waiting.id, status: 'pending' });
  await open('/schedule');
  await expect.poll(() => lessonsOn('2026-03-10').count()).toBe(3);
  const hollow = page.locator('.lesson-event--hollow');
  expect(await hollow.count()).toBe(1); // Saturday's is over
  expect(await hollow.locator('[title]').getAttribute('title')).toBe('رسم\nمابقاش فيها طلاب');
  expect(await hollow.innerText()).not.toContain('مابقاش');
  await hollow.click();
  await dialog.getByText('مابقاش فيها طلاب').waitFor();
  await page.keyboard.press('Escape');

  await press('قائمة');
  await page.getByRole('row', { name: 'رسم · مابقاش فيها طلاب' }).waitFor();
  expect(await page.getByText('مابقاش فيها طلاب').count()).toBe(1);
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

test('in a small window, the number of further lessons opens their day at their hour', async () => {
  for (let groups = 0; groups < 3; groups++) await make.group();
  await page.setViewportSize({ width: 1240, height: 500 });
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await open('/schedule');
  const number = page.locator('td[data-date="2026-03-10"] .fc-timegrid-more-link');
  await number.hover(); // scrolls to it
  const place = await number.boundingBox();
  await number.click();
  const lesson = page.locator('.fc-timeGridDay-view .lesson-event').first();
  await expect.poll(async () => (await lesson.boundingBox())?.y).toBeCloseTo(Number(place?.y), 0);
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
  async function staysWhileAnswered() {
    await expect.poll(() => calls.held.length).toBe(1);
    calls.letGo();
    await expect.poll(() => calls.held.length).toBe(1);
    calls.letGo();
    await page.evaluate(() => new Promise(requestAnimationFrame));
    expect(await lesson?.evaluate(element => element.isConnected)).toBe(true); // otherwise a click on it could be lost
  }
  await staysWhileAnswered();

  await api.lessons.cancel({ groupId, originalDate: '2026-03-14', originalStartTime: '16:00' });
  await lesson?.hover();
  await page.mouse.down();
  await page.evaluate(() => dispatchEvent(new Event('focus'))); // the press has brought the window back
  await staysWhileAnswered();
  await page.mouse.move(0, 0);
  await page.mouse.up();
  await lessonsOn('2026-03-14').getByText('❌').waitFor();

  await press('شهر');
  for (let i = 0; i < 2; i++) await page.locator('.fc-next-button').click();
  await isLoading.waitFor();
  expect(await page.locator('.lesson-event').count()).toBe(0);
  await page.locator('.fc-prev-button').click();
  await page.locator('.fc-next-button').click();
  while (await isLoading.count()) calls.letGo();
  await lessonsOn('2026-05-12').getByText('❌').waitFor();
});
