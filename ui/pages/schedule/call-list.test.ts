import { expect, test } from 'vitest';
import { startScreens } from '../../../tests/support/centre.ts';

// A Monday, at noon in Cairo.
const { ground, host, page, open, make, button } = await startScreens({
  clock: '2026-03-09T10:00:00Z',
  timeZone: 'Africa/Cairo',
});
await ground.pointAtStandIns();

const toCall = page.getByRole('region', { name: 'كلّم الأهالي دول' });
const names = async () => (await toCall.locator('li li bdi').allInnerTexts()).sort();

test('after a power cut in the middle of the messages, whoever they had not reached is listed until somebody has called', async () => {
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
