import { expect, onTestFinished, test } from 'vitest';
import { addDays, today } from '../common/day.ts';
import { WEEKDAYS } from '../common/schedule.ts';
import { schema } from '../db/client.ts';
import { ALPHA, startScreens } from './support/centre.ts';
import { holdCalls } from './support/held-calls.ts';
import { PATIENCE_MS } from './support/patience.ts';
import { openShellWindow } from './support/shell-window.ts';

const { ground, host, make, query, page, open, button, dialog } = await startScreens();
const question = page.getByRole('alertdialog', { name: 'تخرج من غير حفظ؟' });
const answer = (name: string) => question.getByRole('button', { name }).click();

test('the mark of a half-filled dialog asks before it closes it, "cancel" just does', async () => {
  const name = dialog.getByRole('textbox').first();
  const close = dialog.getByRole('button', { name: 'Close' });
  async function begin() {
    await button('إضافة ترم').first().click();
    await name.click();
    await page.keyboard.type('ترم أول');
  }
  await open('/semesters');
  await begin();
  await close.click();
  await answer('كمّل كتابة');
  expect(await name.inputValue()).toBe('ترم أول');
  await close.click();
  await answer('اخرج من غير حفظ');
  await dialog.waitFor({ state: 'detached' });

  await begin();
  await button('إلغاء').click();
  await dialog.waitFor({ state: 'detached' });
  expect(await question.count()).toBe(0);
});

test('on a slow computer, Escape pressed twice asks once', async () => {
  const devtools = await page.context().newCDPSession(page);
  await open('/memberships');
  await button('شريحة جديدة').first().click();
  await dialog.getByRole('textbox').first().fill('ذهبي');
  const isBusy = page.evaluate(() => {
    for (const end = Date.now() + 300; Date.now() < end; );
  });
  const pressed = ['keyDown', 'keyUp', 'keyDown', 'keyUp'].map(type =>
    devtools.send('Input.dispatchKeyEvent', { type: type as 'keyDown', key: 'Escape' }),
  );
  await Promise.all([isBusy, ...pressed]);
  await answer('اخرج من غير حفظ');
  await dialog.waitFor({ state: 'detached' });
  await page.waitForTimeout(200); // a second question would wait for the answer to the first
  expect(await question.count()).toBe(0);
});

test('a search that leads to the list below a half-filled form asks before it goes there', async () => {
  await make.subject({ name: 'جيولوجيا' });
  await open('/subjects');
  await button('إضافة مادة').first().click();
  await dialog.getByRole('textbox').first().click();
  await page.keyboard.type('فلك');
  await page.keyboard.press('Control+K');
  await page.keyboard.type('جيولوجيا');
  await page.getByRole('option', { name: 'جيولوجيا' }).waitFor();
  await page.keyboard.press('Enter');
  await answer('كمّل كتابة');
  expect(await dialog.getByRole('textbox').first().inputValue()).toBe('فلك');
  await button('إلغاء').click();
  await dialog.waitFor({ state: 'detached' });
});

test('whoever leaves during a slow save is asked after seconds, and the question goes once it is stored', async () => {
  const { pause, resume } = ground.database;
  const early = page.getByRole('alertdialog', { name: 'تخرج قبل ما يتحفظ؟' });
  async function save(name: string) {
    await open('/semesters');
    await button('إضافة ترم').first().click();
    await dialog.getByLabel('اسم الترم').fill(name);
    await dialog.getByLabel('تاريخ البداية').fill('2026-09-19');
    await dialog.getByLabel('تاريخ النهاية').fill('2027-01-22');
    pause();
    await button('حفظ').click();
    await dialog.locator('[aria-busy=true]').waitFor();
  }
  async function goToSettings() {
    await page.keyboard.press('Control+K');
    await page.keyboard.type('الإعدادات');
    await page.getByRole('option', { name: 'الإعدادات' }).waitFor();
    await page.keyboard.press('Enter');
    await early.waitFor();
  }

  await save('ترم أول');
  await goToSettings();
  resume();
  await page.waitForURL(/#\/settings/);

  await save('ترم تاني');
  await dialog.getByRole('button', { name: 'Close' }).click();
  await early.getByRole('button', { name: 'اخرج دلوقتي' }).click();
  await dialog.waitFor({ state: 'detached' });
  resume();
  await page.getByText('ترم تاني').waitFor();
  expect(await query('select name from semesters order by name')).toEqual([
    { name: 'ترم أول' },
    { name: 'ترم تاني' },
  ]);
});

test('signing out over a half-filled page asks; an expired session has no time for it', async () => {
  const name = page.getByRole('main').locator('input:not([readonly])');
  const login = page.getByLabel('كلمة المرور', { exact: true });
  async function begin() {
    await open('/profile');
    await name.click();
    await page.keyboard.type('!');
  }
  async function signOut() {
    await page.getByRole('banner').getByRole('button').last().click();
    await page.getByRole('menuitem', { name: 'تسجيل الخروج' }).click();
  }
  page.on('dialog', held => held.dismiss()); // the page would stay
  onTestFinished(() => void page.removeAllListeners('dialog'));

  await begin();
  await signOut();
  await answer('كمّل كتابة');
  expect(await name.inputValue()).toMatch('!');
  await signOut();
  await answer('اخرج من غير حفظ');
  await login.waitFor();

  await host.signIn('owner@alpha.test');
  await begin();
  await host.call('auth.signOut');
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await login.waitFor();
  await host.signIn('owner@alpha.test');
});

test('the window stays open until the family of an approved booking has its confirmation', async () => {
  await make.row(schema.bookingRequests, { studentName: 'منى', parentPhone: '+201012345678' });
  const calls = await holdCalls(page, 'bookingRequests.awaitConfirmation');
  onTestFinished(calls.end);
  await open('/booking-requests');
  await button('قبول').click();
  await expect.poll(() => calls.held.length).toBe(1);
  const heldOn = page.waitForEvent('dialog');
  await page.close({ runBeforeUnload: true });
  await (await heldOn).dismiss();
});

test.each(['its user, who is asked', 'the host, which can’t wait'])(
  'a window with a half-filled form and families to call is closed by %s',
  async who => {
    const scheduleJson = { days: WEEKDAYS, start_time: '16:00', end_time: '17:30', location: null };
    const { id: groupId } = await make.group({ scheduleJson });
    await make.enrolment({ groupId });
    const lesson = { groupId, originalDate: addDays(today(), 1) };
    await host.api.lessons.cancel({ ...lesson, originalStartTime: '16:00', notify: false });
    const { browser, window, evaluate, open, onClosed } = await openShellWindow(host);
    const sees = (found?: string) =>
      expect.poll(() => evaluate(`Boolean(${found})`), { timeout: PATIENCE_MS });
    await evaluate(`localStorage.setItem('morvelo_to_call_${ALPHA}', '${JSON.stringify([lesson])}')`);
    await open('/profile');
    await sees(`document.querySelector('.call-list li li')`).toBe(true);
    await evaluate(`document.querySelector('main input:not([readonly])').focus()`);
    await browser.sendPage('Input.insertText', { text: '!' });

    if (who.startsWith('the host')) await window.close();
    else {
      const [stay, leave] = [0, 1].map(i => `document.querySelectorAll('[role=alertdialog] button')[${i}]`);
      await browser.sendPage('Page.close');
      await sees(stay).toBe(true);
      // Clicks again and again, since a new dialog ignores the first clicks.
      await sees(`(${stay}?.click(), ${stay})`).toBe(false);
      await browser.sendPage('Page.close');
      await sees(leave).toBe(true);
      const isClosed = async () => {
        evaluate(`${leave}?.click()`).catch(() => {}); // the window may close before the call returns
        return onClosed.mock.calls.length;
      };
      await expect.poll(isClosed).toBe(1);
    }
    await expect.poll(() => onClosed.mock.calls.length).toBe(1);
  },
  4 * PATIENCE_MS,
);
