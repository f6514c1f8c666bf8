import { expect, test } from 'vitest';
import { WEEKDAYS } from '../../../common/schedule.ts';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';

// A Monday, at noon in Cairo.
const { ground, host, page, open, api, make, query, button, row, dialog, choose } = await startScreens({
  clock: '2026-03-09T10:00:00Z',
  timeZone: 'Africa/Cairo',
});
await ground.pointAtStandIns();

const toCall = page.getByRole('region', { name: 'كلّم الأهالي دول' });
const names = async () => (await toCall.locator('li li bdi').allInnerTexts()).sort();
const followLink = (name: string) => page.getByRole('link', { name, exact: true }).click();

test('the family of a student who gets a seat here, and only his, is listed for each changed lesson that is still to come', async () => {
  const { id: groupId, subjectId } = await make.group({
    name: 'فيزياء',
    scheduleJson: { days: WEEKDAYS, start_time: '09:00', end_time: '10:00', location: null },
  });
  const student = async (fullName: string) => (await make.student({ fullName })).id;
  const moved = await student('كريم');
  const parentPhone = '+201012345678';
  await Promise.all([
    make.enrolment({ groupId }),
    make.enrolment({ groupId, studentId: await student('مريم'), status: 'pending' }),
    make.enrolment({ studentId: moved, groupId: (await make.group({ name: 'جبر', subjectId })).id }),
    make.row(schema.bookingRequests, {
      studentName: 'منى',
      parentPhone,
      requestedGroupId: groupId,
      subjectId,
    }),
    student('زياد'),
  ]);
  for (const originalDate of ['2026-03-09', '2026-03-10', '2026-03-11'])
    await api.lessons.cancel({ groupId, originalDate, originalStartTime: '09:00', notify: false });

  await open(`/students/${moved}?tab=subjects`);
  for (const [group, listed] of [
    ['فيزياء', ['كريم', 'كريم']],
    ['جبر', []],
    ['فيزياء', ['كريم', 'كريم']],
  ] as const) {
    await button('نقل').click();
    await dialog.getByRole('combobox').click();
    await page.getByRole('option', { name: group }).click();
    await button('نقل الطالب').click();
    await expect.poll(names).toEqual(listed);
  }

  await followLink('المجموعات');
  await choose(page.getByRole('article').filter({ hasText: 'فيزياء' }), 'إضافة طالب');
  await dialog.getByRole('listitem').filter({ hasText: 'زياد' }).getByRole('button').click();
  await expect.poll(names).toHaveLength(4);

  await followLink('طلبات الحجز');
  await button('قبول').click();
  await expect.poll(names).toHaveLength(6);

  await followLink('الحجوزات');
  await page
    .getByRole('article')
    .filter({ hasText: 'فيزياء' })
    .getByRole('button', { name: 'عرض الحجوزات' })
    .click();
  await choose(row('مريم'), 'تأكيد');
  await expect.poll(names).toEqual(['زياد', 'زياد', 'كريم', 'كريم', 'مريم', 'مريم', 'منى', 'منى']);
  expect(await toCall.getByRole('heading').count()).toBe(2);
});

test('after a power cut in the middle of the messages, whoever they had not reached is listed until somebody has called', async () => {
  await query('delete from groups');
  const { id: groupId } = await make.group();
  for (const parentPhone of ['01220000001', '01220000002'])
    await make.enrolment({ groupId, studentId: (await make.student({ email: null, parentPhone })).id });
  const asked: string[] = [];
  ground.whatsApp.answer(() => (asked.push('') === 1 ? undefined : new Promise(() => {})));
  await open('/schedule');
  await page.locator('td[data-date="2026-03-10"] .lesson-event').click();
  await button('إلغاء الحصة').click();
  await button('تأكيد الإلغاء').click();
  await expect.poll(() => asked.length).toBe(2);
  expect(await toCall.count()).toBe(0);

  process.kill(host.pid, 'SIGKILL');
  await host.restart();
  ground.whatsApp.answer(null);
  const begin = async () => {
    await page.goto('about:blank');
    await page.goto(`${host.pageUrl}#/schedule`);
  };
  await begin();
  await expect.poll(names).toHaveLength(1);

  await page.getByRole('banner').getByRole('button').last().click();
  await page.getByRole('menuitem', { name: 'تسجيل الخروج' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'اخرج دلوقتي' }).click();
  await page.getByLabel('كلمة المرور', { exact: true }).waitFor();
  await host.signIn('staff@alpha.test');
  await begin();
  await toCall.getByRole('button', { name: 'تم', exact: true }).click();
  await toCall.waitFor({ state: 'detached' });
});
