import type { Locator } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { DAY_MS } from '../../../common/day.ts';
import { WEEKDAYS } from '../../../common/schedule.ts';
import { schema } from '../../../db/client.ts';
import { asOneTransaction } from '../../../db/connection.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { ALPHA, startScreens } from '../../../tests/support/centre.ts';
import { holdCalls, pressAny } from '../../../tests/support/held-calls.ts';

const { ground, page, open, api, make, query, button } = await startScreens();

afterEach(async () => {
  ground.control.answer('attendance-session-code', null);
  await query('delete from attendance_checkins; delete from attendance_sessions');
});

const row = (text: string) => page.getByRole('listitem').filter({ hasText: text });
const select = (group: string) => page.getByRole('button', { name: group }).click();

const scheduleJson = { days: [...WEEKDAYS], start_time: '16:00', end_time: '17:30', location: null };

async function groupOf(name: string, students: string[], values: object = {}) {
  const { id: groupId } = await make.group({ name, scheduleJson, ...values });
  const studentIds: string[] = [];
  for (const fullName of students) {
    const { id: studentId } = await make.student({ fullName });
    await make.enrolment({ groupId, studentId });
    studentIds.push(studentId);
  }
  return { groupId, studentIds };
}

test('the roll of a full hybrid group is called by hand, closed, archived and restored', async () => {
  await groupOf('كيمياء', ['سلمى', 'عمر', 'يوسف'], {
    deliveryMode: 'hybrid',
    status: 'inactive',
    capacity: 3,
  });
  await open('/attendance');
  await button('بدء جلسة').click();
  await button('ابدأ').click();
  await page.getByText('اختار مجموعة', { exact: true }).waitFor();
  await page.getByRole('combobox', { name: 'المجموعة' }).click();
  await page.getByRole('option', { name: 'كيمياء' }).click();
  await button('ابدأ').click();
  await page.getByText('تسجيل حضور يدوي').waitFor();
  await page.getByText('الطريقة: MANUAL').waitFor();
  await page.getByPlaceholder('ابحث عن طالب...').and(page.locator(':focus')).waitFor();

  for (const name of ['سلمى', 'عمر', 'يوسف']) await row(name).getByRole('button', { name: 'حاضر' }).click();
  await row('عمر').getByRole('button', { name: 'غائب' }).click();
  await page.getByText('تم تسجيل الغياب').waitFor();
  await page.getByText('67% نسبة الحضور').waitFor();
  expect(await row('كيمياء').getByRole('button', { name: 'حذف' }).isDisabled()).toBe(true);

  await page.getByText('إغلاق', { exact: true }).click();
  await page.getByText('الجلسة مقفولة.').waitFor();
  await button('مقفولة').click();
  await button('أرشفة').click();
  await page.getByText('اختار جلسة لإدارة الحضور').waitFor();
  await button('الأرشيف').click();
  await button('إجراءات').click();
  await page.getByRole('menuitem', { name: 'استعادة' }).click();
  await page.getByText('لا توجد جلسات مؤرشفة').waitFor();
});

test('a session can be started once the database is back, though it was away when the page opened', async () => {
  await groupOf('فلسفة', []);
  await open('/profile');
  await page.getByRole('link', { name: 'الحضور', exact: true }).waitFor();
  ground.database.cut();
  await page.evaluate(`location.hash = '/attendance'`);
  await button('بدء جلسة').click();
  const retry = page.getByRole('dialog').getByRole('alert').getByRole('button');
  await retry.waitFor().finally(ground.database.resume);
  await page.getByRole('combobox', { name: 'المجموعة' }).click();
  await page.getByRole('option', { name: 'فلسفة' }).click();
  await button('ابدأ').click();
  await page.getByText('تم بدء جلسة الحضور').waitFor();
});

test('a session is deleted, unless somebody has checked in', async () => {
  const {
    groupId,
    studentIds: [studentId = ''],
  } = await groupOf('جغرافيا', ['هنا']);
  const { id } = await api.attendance.createSession({ groupId, method: 'manual' });
  await api.attendance.addCheckin(id, studentId, 'manual');
  await open('/attendance');
  async function remove() {
    await row('جغرافيا').getByRole('button', { name: 'حذف' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'حذف' }).click();
  }

  await remove();
  await page.getByText('ماينفعش حذف الجلسة').waitFor();
  await api.attendance.removeCheckin(id, studentId);
  await select('جغرافيا');
  await remove();
  await page.getByText('اختار جلسة لإدارة الحضور').waitFor();
  expect(await api.attendance.listSessions()).toEqual([]);
});

test('on a slow line, check-ins from outside appear, and a late answer marks nobody in the next session', async () => {
  const {
    groupId,
    studentIds: [first = '', second = ''],
  } = await groupOf('فيزياء', ['مريم', 'نور']);
  const { id: sessionId } = await api.attendance.createSession({ groupId });
  const next = await groupOf('أحياء', []);
  await make.enrolment({ groupId: next.groupId, studentId: second });
  await api.attendance.createSession({ groupId: next.groupId });
  await open('/attendance');
  await select('فيزياء');
  await page.getByText('لا توجد تسجيلات بعد').waitFor();

  ground.database.delay(3200); // slower than the page polls
  await make.row(schema.attendanceCheckins, { sessionId, studentId: first, method: 'qr' });
  await row('مريم').getByText('qr', { exact: true }).waitFor();
  ground.database.delay(0);

  ground.database.pause();
  await row('نور').getByRole('button', { name: 'حاضر' }).click();
  await select('أحياء');
  ground.database.resume();
  await page.getByText('تم تسجيل الحضور').waitFor();
  await row('نور').first().waitFor();
  await page.getByText('100% غايبين').waitFor();
});

test('what another desk does shows here: a check-in, a new student, the end of the session', async () => {
  const {
    groupId,
    studentIds: [studentId = ''],
  } = await groupOf('رياضة', ['مازن']);
  const { id } = await api.attendance.createSession({ groupId, method: 'manual' });
  await open('/attendance');
  await select('رياضة');
  await row('مازن').waitFor();
  const focus = () => page.evaluate(`dispatchEvent(new Event('focus'))`);

  await make.enrolment({ groupId, studentId: (await make.student({ fullName: 'جنى' })).id });
  await focus();
  await row('جنى').waitFor();

  ground.database.pause();
  await row('مازن').getByRole('button', { name: 'حاضر' }).click();
  await query('insert into attendance_checkins (tenant_id, session_id, student_id) values ($1, $2, $3)', [
    ALPHA,
    id,
    studentId,
  ]);
  ground.database.resume();
  await page.getByText('تم تسجيل الحضور').waitFor();
  await page.getByText('50% نسبة الحضور').waitFor();

  await query(`update subscriptions set status = 'cancelled' where student_id <> $1`, [studentId]);
  await focus();
  await page.getByText('100% نسبة الحضور').waitFor();
  await page.evaluate('document.hasFocus = () => false'); // from here on, the roster isn't loaded again
  await row('جنى').getByRole('button', { name: 'حاضر' }).click();
  await row('جنى').getByRole('button', { name: 'حاضر', pressed: true }).waitFor();
  await page.evaluate('delete document.hasFocus');

  await query(`update attendance_sessions set status = 'closed'`);
  await focus();
  await page.getByText('الجلسة مقفولة.').waitFor();
});

test('a second open session of a group, and archiving or deleting one that the teacher is paid for, are asked about', async () => {
  const { id: teacherId } = await make.teacher({ commissionType: 'fixed_per_lesson', commission: '100' });
  const { groupId } = await groupOf('منطق', [], { teacherId });
  await api.attendance.createSession({ groupId });
  await open('/attendance');
  await button('بدء جلسة').click();
  await page.getByRole('combobox', { name: 'المجموعة' }).click();
  await page.getByRole('option', { name: 'منطق' }).click();
  await button('ابدأ').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'إلغاء' }).click();
  expect(await api.attendance.listSessions()).toHaveLength(1);
  await button('ابدأ').click();
  await button('ابدأ جلسة تانية').click();
  await page.getByText('تم بدء جلسة الحضور').waitFor();
  // Otherwise students could check in to both.
  expect(await api.attendance.listSessions()).toMatchObject([{ status: 'open' }, { status: 'closed' }]);

  await row('منطق').first().getByRole('button', { name: 'حذف' }).click();
  await page.getByRole('alertdialog').getByText('مش هياخد فلوسها').waitFor();
  await page.keyboard.press('Enter');
  await page.getByRole('alertdialog').waitFor({ state: 'detached' });
  expect(await api.attendance.listSessions()).toHaveLength(2);

  await row('منطق').first().getByRole('button', { name: 'أرشفة' }).click();
  await page.getByRole('alertdialog').getByText('مابتتحسبش في عمولته').waitFor();
  await page.getByRole('alertdialog').getByRole('button', { name: 'أرشفة' }).click();
  await page.getByText('تم الأرشفة').waitFor();
  await button('الأرشيف').click();
  await page
    .getByRole('article')
    .filter({ hasText: 'منطق' })
    .getByRole('button', { name: 'إجراءات' })
    .click();
  await page.getByRole('menuitem', { name: 'حذف' }).click();
  await page.getByRole('alertdialog').getByText('مش هياخد فلوسها').waitFor();
});

test('a roll call that was closed too early is offered again, yesterday’s is not, and the teacher tells groups apart', async () => {
  await groupOf('أحياء 2', [], { teacherId: (await make.teacher({ name: 'أ. سامي' })).id });
  const { groupId } = await groupOf('أحياء 2', ['ليلى'], {
    teacherId: (await make.teacher({ name: 'أ. نهى' })).id,
  });
  const { id } = await api.attendance.createSession({ groupId, method: 'manual' });
  await api.attendance.closeSession(id);
  await open('/attendance');
  async function start() {
    await button('بدء جلسة').click();
    await page.getByRole('combobox', { name: 'المجموعة' }).click();
    await page.getByRole('option', { name: 'أ. نهى' }).click();
    await button('ابدأ').click();
  }

  await start();
  await button('افتحها تاني').click();
  await row('ليلى').waitFor();
  await row('أحياء 2').getByText('أ. نهى').waitFor();
  expect(await api.attendance.listSessions()).toMatchObject([{ id, status: 'open' }]);

  // Yesterday's session was never closed.
  await query(`update attendance_sessions set started_at = now() - interval '1 day'`);
  await start();
  await page.getByText('تم بدء جلسة الحضور').waitFor();
  expect(await api.attendance.listSessions()).toMatchObject([{ status: 'open' }, { id, status: 'closed' }]);

  // A session that began late in the evening is continued after midnight.
  const midnight = new Date().setHours(24, 0, 0, 0);
  await query('update attendance_sessions set started_at = $1 where id <> $2', [
    new Date(midnight - 3_600_000),
    id,
  ]);
  await ground.setClock(new Date(midnight + 1_800_000));
  await start();
  await button('كمّل في المفتوحة').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await api.attendance.listSessions()).toHaveLength(2);
  await ground.setClock(null);
});

test('among roll calls of equal name, the teacher’s is found by both names together', async () => {
  const teachers = await Promise.all(['مستر سامي', 'مستر حاتم'].map(name => make.teacher({ name })));
  for (const { id: teacherId } of teachers) {
    const { groupId } = await groupOf('خميس 6', [], { teacherId });
    await api.attendance.createSession({ groupId, method: 'manual' });
  }
  await open('/attendance');
  const rolls = page.getByRole('button', { name: 'خميس 6' });
  await expect.poll(() => rolls.count()).toBe(2);
  for (const typed of ['حاتم', 'خميس 6 حاتم']) {
    await page.getByPlaceholder('ابحث في الجلسات').fill(typed);
    await expect.poll(() => rolls.allInnerTexts()).toEqual([expect.stringContaining('مستر حاتم')]);
  }
});

test('a search for a teacher that stood before all roll calls were loaded shows the newest first', async () => {
  const { id: teacherId } = await make.teacher({ name: 'شريف' });
  const running = await make.group({ name: 'سبت 8', teacherId });
  const archived = await make.group({ name: 'حد 8', teacherId, status: 'inactive', archivedAt: new Date() });
  for (const { id: groupId } of [running, archived]) await api.attendance.createSession({ groupId });
  await open('/attendance');
  await page.getByPlaceholder('ابحث في الجلسات').fill('شريف');
  const names = page.locator('li button[aria-pressed] > :first-child');
  await expect.poll(() => names.allInnerTexts()).toEqual(['سبت 8']);

  await asOneTransaction(ground.database.url, async blocking => {
    await blocking.query('lock table semesters'); // holds back the groups
    await button('الكل').click();
    await expect.poll(ground.database.countWaiting).toBe(1);
    await api.attendance.listSessions(); // so the page has them too
  });
  await expect.poll(() => names.allInnerTexts()).toEqual(['حد 8', 'سبت 8']);
});

test('the lesson that has begun or is about to is offered first, and its roll comes into view', async () => {
  onTestFinished(async () => {
    await ground.setClock(null);
    await page.setViewportSize({ width: 1400, height: 900 });
  });
  await ground.setClock('2026-03-12T13:55'); // a Thursday
  const at = (start_time: string, end_time: string, days = ['Thursday']) => ({
    scheduleJson: { ...scheduleJson, days, start_time, end_time },
  });
  const { id: teacherId } = await make.teacher({ name: 'أ. هدى' });
  const students = Array.from({ length: 12 }, (_, index) => `مريم ${index}`);
  const other = await groupOf('الفيزياء خميس 4', [], at('16:00', '17:30'));
  await groupOf('الفيزياء خميس 2', students, { ...at('14:00', '15:30'), teacherId });
  const cancelled = await groupOf('الفيزياء لغات', [], at('13:50', '15:00'));
  const moved = await groupOf('الفيزياء تلات', [], at('18:00', '19:00', ['Tuesday']));
  await groupOf('الفيزياء أزهر', [], at('14:00', '15:30', ['Monday']));
  const lesson = { originalDate: '2026-03-12', originalStartTime: '13:50', notify: false };
  await api.lessons.cancel({ ...lesson, groupId: cancelled.groupId });
  const due = { originalDate: '2026-03-10', originalStartTime: '18:00', notify: false };
  const target = { newDate: '2026-03-12', newStartTime: '15:00' };
  await api.lessons.reschedule({ ...due, ...target, groupId: moved.groupId });
  await page.setViewportSize({ width: 1366, height: 657 });
  async function offered(time: string) {
    await ground.setClock(`2026-03-12T${time}`);
    await open('/attendance');
    await button('بدء جلسة').click();
    await page.getByRole('combobox', { name: 'المجموعة' }).click();
    await page.getByRole('option').first().waitFor();
    await page.keyboard.type('الفيزياء');
    const options = page.getByRole('option');
    await expect.poll(() => options.count()).toBe(5);
    return options.allInnerTexts();
  }
  const hours = (texts: string[]) => texts.join().match(/\d\d:\d\d/g);
  expect(hours(await offered('15:25'))).toEqual(['15:00', '14:00', '16:00']);
  expect(hours(await offered('15:30'))).toEqual(['15:00', '16:00', '14:00']);
  expect((await offered('13:55')).slice(0, 4)).toEqual([
    expect.stringMatching(/خميس 2.*14:00.* · .*أ. هدى/s),
    expect.stringMatching(/تلات.*15:00/s),
    expect.stringMatching(/خميس 4.*16:00/s),
    expect.not.stringMatching(/\d:/),
  ]);
  await page.keyboard.press('Enter');
  await button('ابدأ').click();
  const isInView = async (name: string) => Number((await row(name).boundingBox())?.y) < 600;
  await expect.poll(() => isInView('مريم 5')).toBe(true);
  expect(hours(await offered('15:10'))).toEqual(['15:00', '16:00', '14:00']); // the roll of 14:00 is open
  const toSameHour = { ...lesson, ...target, originalStartTime: '16:00', newStartTime: '14:00' };
  await api.lessons.reschedule({ ...toSameHour, groupId: other.groupId });
  expect((await offered('13:57'))[0]).toContain('خميس 4');
});

test('on a day without a lesson, the last roll call is offered before a new one, unless one was moved to today or the group has no week', async () => {
  onTestFinished(() => ground.setClock(null));
  await ground.setClock('2026-03-12T10:00');
  const { groupId } = await groupOf('نحت', ['ليلى'], {
    scheduleJson: { ...scheduleJson, days: ['Tuesday'] },
  });
  await groupOf('خزف', ['مالك'], { scheduleJson: null });
  const startedAt = new Date('2026-03-10T16:05');
  await make.row(schema.attendanceSessions, { groupId, startedAt, status: 'closed', method: 'manual' });
  await open('/attendance');
  async function start(name = 'نحت') {
    await button('بدء جلسة').click();
    await page.getByRole('combobox', { name: 'المجموعة' }).click();
    await page.getByRole('option', { name }).click();
    await button('ابدأ').click();
  }

  await start();
  const question = page.getByRole('alertdialog', { name: 'مالهاش حصة في الجدول النهارده' });
  await question.getByText('Mar 10, 2026 16:05').waitFor();
  await question.getByRole('button', { name: 'افتحها تاني' }).click();
  await row('ليلى').waitFor();
  expect(await api.attendance.listSessions()).toMatchObject([{ startedAt, status: 'open' }]);

  const lesson = { groupId, originalDate: '2026-03-17', originalStartTime: '16:00' };
  await api.lessons.reschedule({ ...lesson, newDate: '2026-03-12', newStartTime: '11:00', notify: false });
  await start();
  await page.getByText('تم بدء جلسة الحضور').waitFor();
  expect(await api.attendance.listSessions()).toMatchObject([{ status: 'open' }, { status: 'closed' }]);

  await start('خزف');
  await row('مالك').waitFor();

  const { id: semesterId } = await make.semester({ endDate: '2026-03-11' });
  await groupOf('نسيج', ['حلا'], { scheduleJson, semesterId });
  await open('/attendance');
  await start('نسيج');
  await page.getByRole('alertdialog', { name: 'الترم خلص، فالمجموعة دي مالهاش حصة' }).waitFor();
});

test('on the roll, a name has one place, whichever way it is spelt', async () => {
  const names = ['أحمد باسم', 'احمد سعيد', 'أحمد ياسر', 'فاطمه باسم', 'فاطمة سعيد', 'فاطمه ياسر'];
  const { groupId } = await groupOf('إملاء', names.toSorted());
  await api.attendance.createSession({ groupId, method: 'manual' });
  await open('/attendance');
  await select('إملاء');
  const roll = page.getByRole('listitem').filter({ hasText: /حمد|فاطم/ });
  const shown = async () => (await roll.allInnerTexts()).map(text => text.split('\n')[0]);
  await expect.poll(shown).toEqual(names);
});

test('children of one name are known by their parents’ numbers, and found by their names and own phones', async () => {
  const { groupId } = await groupOf('جبر', ['سارة']);
  for (const [parentPhone, phone = null] of [
    ['01012345678'],
    ['01112345678'],
    ['01212345678', '01512345678'],
  ] as const) {
    const { id: studentId } = await make.student({ fullName: 'أحمد محمد', phone, parentPhone });
    await make.enrolment({ groupId, studentId });
  }
  await api.attendance.createSession({ groupId, method: 'manual' });
  await open('/attendance');
  await select('جبر');
  await row('01112345678').getByRole('button', { name: 'حاضر' }).click();
  await row('01112345678').getByText('manual').waitFor(); // among the latest check-ins
  await row('01012345678').getByText('غائب').waitFor();
  expect(await row('سارة').innerText()).not.toContain('·');
  await page.getByPlaceholder('ابحث عن طالب...').fill('أحمد محمد 01512345678');
  await row('سارة').waitFor({ state: 'detached' });
  await row('01212345678').waitFor();
});

test('an old roll keeps who was there, and calls nobody absent who joined the group later', async () => {
  const { groupId, studentIds } = await groupOf('لغات', ['ملك', 'زياد']);
  const { id } = await api.attendance.createSession({ groupId, method: 'manual' });
  await api.attendance.addCheckin(id, studentIds[0] ?? '', 'manual');
  await query('update subscriptions set status = $1 where student_id = $2', ['cancelled', studentIds[0]]);
  const { id: studentId } = await make.student({ fullName: 'تقى' });
  await make.enrolment({ groupId, studentId, startDate: '2999-01-01' });
  // He was moved to another group, and back.
  const { id: movedId } = await make.student({ fullName: 'كريم' });
  await make.enrolment({ groupId, studentId: movedId, status: 'cancelled', endDate: '2999-01-01' });
  await make.enrolment({ groupId, studentId: movedId, startDate: '2999-01-01' });

  await open('/attendance');
  await select('لغات');
  await row('تقى').getByText('انضم بعدها').waitFor();
  await row('كريم').getByText('غائب').waitFor();
  await page.getByText('33% نسبة الحضور').waitFor();
  await row('ملك').getByRole('button', { name: 'غائب' }).click();
  await row('ملك').getByRole('button', { name: 'غائب', pressed: true }).waitFor(); // can be undone there
  await row('زياد').getByText('غائب').waitFor();
  await row('تقى').getByRole('button', { name: 'حاضر' }).click();
  await row('تقى').getByText('حاضر').first().waitFor();
});

test('a roll that was left open says so on the next day, and still takes who was forgotten', async () => {
  const { groupId } = await groupOf('أدب', ['لمى']);
  await api.attendance.createSession({ groupId, method: 'manual' });
  await open('/attendance');
  await select('أدب');
  await row('لمى').waitFor();
  const warning = page.getByText('الجلسة دي بدأت في يوم سابق.');
  expect(await warning.count()).toBe(0);
  onTestFinished(() => ground.setClock(null));
  await ground.setClock(new Date(Date.now() + DAY_MS));
  await warning.waitFor();
  await row('لمى').getByRole('button', { name: 'حاضر' }).click();
  await page.getByText('100% نسبة الحضور').waitFor();
});

test('marks that the connection lost are stored once it is back, also if the page was left', async () => {
  const late = ['جودي', ...Array.from({ length: 11 }, (_, i) => `طالب ${i + 10}`)];
  const names = ['آدم', 'تالا', ...late];
  const { groupId, studentIds } = await groupOf('نحو', names);
  const { id } = await api.attendance.createSession({ groupId, method: 'manual' });
  const present = async () =>
    (await api.attendance.listCheckins(id)).map(({ studentId }) => studentId).sort();
  const mark = (name: string) => row(name).getByRole('button', { name: 'حاضر' }).click();
  await open('/attendance');
  await select('نحو');
  await row('آدم').waitFor();

  ground.database.cut();
  for (const name of names.slice(0, 2)) {
    await mark(name);
    await row(name).getByText('لسه ما اتحفظش').waitFor();
  }
  await page.getByText('إغلاق', { exact: true }).click();
  await page.getByRole('link', { name: 'المواد', exact: true }).click();
  await page.getByRole('heading', { name: 'المواد' }).waitFor();
  const heldOn = page.waitForEvent('dialog');
  await page.close({ runBeforeUnload: true });
  await (await heldOn).dismiss();
  ground.database.resume();
  await page.getByText('تم إغلاق الجلسة').waitFor();
  expect(await present()).toEqual(studentIds.slice(0, 2).sort());

  await api.attendance.reopenSession(id);
  await page.getByRole('link', { name: 'الحضور', exact: true }).click();
  await select('نحو');
  await row('جودي').waitFor();
  ground.database.cut();
  for (const name of late) await mark(name);
  await row('جودي').getByText('لسه ما اتحفظش').waitFor();
  await query(`update attendance_sessions set status = 'closed'`); // at another desk
  ground.database.resume();
  await page.getByText(/تسجيل .*جودي.* • .*\+2.* ما اتحفظش/).waitFor();
  await page.getByText('الجلسة مقفولة.').waitFor();
  const lost = row('').getByText('ما اتحفظش', { exact: true });
  await expect.poll(() => lost.count()).toBe(late.length);
  await button('إعادة فتح').click();
  for (const name of late) await mark(name);
  await page.getByText('100% نسبة الحضور').waitFor();
  expect(await lost.count()).toBe(0);
});

test('on a slow line, a student’s last mark counts, and a session closes after the marks before it', async () => {
  const names = ['أمير', 'بسنت', 'تامر', 'جنى', 'حازم'];
  const { groupId, studentIds } = await groupOf('صرف', names);
  const { id } = await api.attendance.createSession({ groupId, method: 'manual' });
  await open('/attendance');
  await select('صرف');
  const mark = (name: string, as: string) => row(name).getByRole('button', { name: as }).click();
  await row('أمير').waitFor();
  ground.database.delay(1000);
  for (const name of names) await mark(name, 'حاضر');
  await mark('تامر', 'غائب');
  await mark('حازم', 'غائب');
  await mark('حازم', 'حاضر');
  await page.getByText('إغلاق', { exact: true }).click();
  await page.getByText('الجلسة مقفولة.').waitFor();
  const present = (await api.attendance.listCheckins(id)).map(({ studentId }) => studentId);
  expect(present.sort()).toEqual(studentIds.filter((_, i) => names[i] !== 'تامر').sort());
});

test('the code is renewed when it expires, and said to be dead while the service is down', async () => {
  const { groupId } = await groupOf('تاريخ', []);
  await api.attendance.createSession({ groupId, method: 'code', rotationSeconds: 300 });
  const serve = (publicCode: string) =>
    ground.control.answer('attendance-session-code', () => ({
      body: { publicCode, codeExpiresAt: new Date(Date.now() + 1000) },
    }));

  serve('111111');
  await open('/attendance');
  await select('تاريخ');
  await page.getByRole('figure', { name: 'الكود الرقمي' }).getByText('111111').waitFor();
  expect(await page.getByText('111111').count()).toBe(1);

  ground.control.answer('attendance-session-code', { status: 503, body: 'down' });
  await page.getByText('كود الجلسة ما وصلش').waitFor();
  await page.getByText('الكود ده مابقاش صالح').waitFor();
  serve('222222');
  await page.getByText('222222').waitFor();
  await page.getByText('الكود ده مابقاش صالح').waitFor({ state: 'detached' });
});

test('whatever is chosen, closed and filtered here and at other desks, a refresh shows it as it is', async () => {
  const random = createRandom('d');
  const GROUPS = ['فيزياء', 'كيمياء', 'أحياء', 'جبر', 'تاريخ', 'فلسفة'];
  for (const name of GROUPS) {
    const { id: groupId } = await make.group({ name });
    await api.attendance.createSession({ groupId, status: random.pick(['open', 'closed']) });
  }
  const calls = await holdCalls(page, 'attendance.listSessions');
  onTestFinished(calls.end);
  await open('/attendance');

  const listed = page.locator('li button[aria-pressed]');
  const FILTERS = { مفتوحة: ['open'], مقفولة: ['closed'], الكل: ['open', 'closed'] };
  let filter: keyof typeof FILTERS = 'مفتوحة';
  let chosen = 'none yet';
  const pressOne = (buttons: Locator) => pressAny(buttons, random.int(0, 999));
  const answer = async () => calls.letGo(random.int(0, calls.held.length - 1));
  const steps = [
    answer,
    answer,
    answer,
    async function filterList() {
      filter = random.pick(Object.keys(FILTERS) as (typeof filter)[]);
      await button(filter).click();
    },
    async function choose() {
      const text = await pressOne(listed);
      chosen = GROUPS.find(name => text.startsWith(name)) ?? chosen;
    },
    () =>
      pressOne(page.locator('main button:enabled:not([aria-busy=true])', { hasText: /^(إغلاق|إعادة فتح)$/ })), // closes or opens the chosen one
    () => {
      const change = random.pick([
        `status = 'open'`,
        `status = 'closed'`,
        `archived_at = now()`,
        'archived_at = null',
      ]);
      return query(
        `update attendance_sessions set ${change} from groups where groups.id = group_id and name = $1`,
        [random.pick([chosen, random.pick(GROUPS)])],
      );
    },
  ];
  for (let i = 0; i < 80; i++) await random.pick(steps)();

  calls.end();
  await button('تحديث').click();
  const stored = await query<{ name: string; status: string }>(
    `select name, attendance_sessions.status from attendance_sessions join groups on groups.id = group_id
     where attendance_sessions.archived_at is null order by started_at desc`,
  );
  const shown = async () => ({
    listed: (await listed.allInnerTexts()).map(text => text.split('\n')[0]),
    open: await page.getByRole('article').filter({ hasText: 'الجلسات المفتوحة' }).innerText(),
    chosen: await page.getByRole('main').getByRole('heading', { level: 2, name: chosen }).count(),
    isClosed: await page.getByText('الجلسة مقفولة.').count(),
  });
  const own = stored.find(({ name }) => name === chosen);
  await expect.poll(shown).toEqual({
    listed: stored.filter(({ status }) => FILTERS[filter].includes(status)).map(({ name }) => name),
    open: expect.stringContaining(String(stored.filter(({ status }) => status === 'open').length)),
    chosen: own ? 1 : 0,
    isClosed: own?.status === 'closed' ? 1 : 0,
  });
});
