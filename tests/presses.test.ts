import type { Locator } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { schema } from '../db/client.ts';
import { startScreens } from './support/centre.ts';

const { ground, page, open, api, make, query, dialog, button, pick } = await startScreens();
const devtools = await page.context().newCDPSession(page);

afterEach(() => query('delete from attendance_checkins; delete from attendance_sessions'));

async function placeOf(target: Locator) {
  const { x, y, width, height } = (await target.boundingBox()) ?? expect.fail('It is not there');
  return { x: x + width / 2, y: y + height / 2 };
}

/** Clicks where the target is now, even if something covers it. */
async function pressAt(target: Locator, clickCount?: number) {
  const { x, y } = await placeOf(target);
  await page.mouse.move(0, 0);
  await page.mouse.click(x, y, { clickCount });
}

/** Returns a click on the target's present place with the time `at`, whatever is there when it is sent. */
async function aimAt(target: Locator, at = Date.now()) {
  const press = { ...(await placeOf(target)), timestamp: at / 1000 };
  return async () => {
    await devtools.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...press });
    await sendPress({ ...press, force: 0.5 });
  };
}

async function sendPress(press: {
  x: number;
  y: number;
  timestamp?: number;
  force: number;
  clickCount?: number;
}) {
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await devtools.send('Input.dispatchMouseEvent', { type, button: 'left', clickCount: 1, ...press });
  }
}

const row = (text: string) => page.getByRole('listitem').filter({ hasText: text });
const present = (name: string) => row(name).getByRole('button', { name: 'حاضر' });

/** The roll call of a new group, and how to find out who is marked present in it. */
async function callRoll(...names: string[]) {
  const { id: groupId, name: group } = await make.group();
  const enrol = async (fullName: string) => {
    const { id } = await make.student({ fullName });
    await make.enrolment({ groupId, studentId: id });
    return [id, fullName] as const;
  };
  const students = new Map(await Promise.all(names.map(enrol)));
  const { id: sessionId } = await api.attendance.createSession({ groupId, method: 'manual' });
  await open('/attendance');
  await page.getByRole('button', { name: group }).click();
  await row(names[0] as string).waitFor();
  return {
    groupId,
    enrol,
    async marked() {
      const checkins = await api.attendance.listCheckins(sessionId);
      return checkins.map(({ studentId }) => students.get(studentId)).sort();
    },
    /** Marks a student as present at another desk. */
    async tick(name: string) {
      const studentId = [...students].find(([, fullName]) => fullName === name)?.[0];
      await make.row(schema.attendanceCheckins, { sessionId, studentId: studentId as string });
    },
  };
}

test('a fast clerk marks one after the other, also by double clicks', async () => {
  const names = ['أحمد', 'باسم', 'جمال', 'داليا', 'رامي', 'زياد'];
  const { marked } = await callRoll(...names);
  for (const [i, name] of names.entries()) await pressAt(present(name), 1 + (i % 2));
  await expect.poll(marked).toEqual(names);
});

test('a click on "present" doesn’t mark a student absent whom a colleague has just marked present', async () => {
  const { marked, tick } = await callRoll('أحمد', 'باسم');
  const pressMeantForPresent = await aimAt(present('أحمد'));
  await tick('أحمد');
  await row('أحمد').getByRole('button', { name: 'حاضر', pressed: true }).waitFor();
  await pressMeantForPresent();
  await pressAt(present('باسم'));
  await expect.poll(marked).toEqual(['أحمد', 'باسم']);
  await pressAt(row('أحمد').getByRole('button', { name: 'غائب' }));
  await expect.poll(marked).toEqual(['باسم']);
});

test('in English too, the message about one student covers no button of the others', async () => {
  await callRoll('أحمد');
  await page.getByRole('button', { name: 'EN' }).click();
  const mark = row('أحمد').getByRole('button', { name: 'Present' });
  await mark.click();
  const { x: end } = await placeOf(mark);
  const { x, width } = (await page.locator('[data-sonner-toast]').boundingBox()) ?? expect.fail('No message');
  expect(x + width).toBeLessThan(end - 40);
});

test('a student who joins the group is added below, so that a click doesn’t hit the wrong row', async () => {
  const { marked, enrol } = await callRoll('أحمد', 'جمال');
  const pressMeantForJamal = await aimAt(present('جمال'));
  await enrol('باسم');
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await row('باسم').waitFor();
  await pressMeantForJamal();
  await expect.poll(marked).toEqual(['جمال']);
});

test('selecting text across two rows opens neither', async () => {
  await make.student();
  await make.student();
  await open('/students');
  const first = page.locator('tbody tr').first();
  await first.waitFor();
  const clicks = await first.evaluateHandle(row => {
    const clicks: Event[] = [];
    row.addEventListener('click', click => clicks.push(click));
    return clicks;
  });
  const { x, y, width, height } = (await first.boundingBox()) ?? expect.fail('It is not there');
  await page.mouse.move(x + width / 2, y + height - 4);
  await page.mouse.down();
  await page.mouse.move(x + width / 2, y + height + 4);
  await page.mouse.up();
  expect(await clicks.evaluate(({ length }) => length)).toBe(0);
});

test('a second click on "archive" doesn’t archive the next row', async () => {
  for (let i = 0; i < 3; i++) await callRoll('أحمد');
  const archive = page.getByRole('button', { name: 'أرشفة' });
  const pressAgain = await aimAt(archive.nth(1));
  await pressAt(archive.nth(1));
  await page.getByText('مؤرشفة').waitFor();
  await pressAgain();
  await pressAt(archive.last());
  await expect.poll(() => page.getByText('مؤرشفة').count()).toBe(2);
  expect(await api.attendance.listSessions()).toHaveLength(1);
});

test('a double click that deletes a form’s field doesn’t delete the next one', async () => {
  await open('/forms');
  const fields = page.locator('fieldset:enabled .reorder > li');
  const remove = fields.first().getByRole('button', { name: 'حذف' });
  await remove.waitFor();
  const count = await fields.count();
  await remove.dblclick();
  await expect.poll(() => fields.count()).toBe(count - 1);
});

test('a double click on a day doesn’t also press what the calendar covered', async () => {
  await open('/semesters');
  await button('إضافة ترم').first().click();
  const pressed = await dialog.evaluateHandle(form => {
    const targets: EventTarget[] = [];
    form.addEventListener('click', ({ target }) => targets.push(target as Element));
    return targets;
  });
  await button('اختار التاريخ').last().click();
  const day = page
    .locator('.month')
    .getByRole('button', { name: /^الجمعة/ })
    .first(); // over “Save”
  const press = { ...(await placeOf(day)), force: 0.5, clickCount: 2 };
  await day.click();
  await page.locator('.month').waitFor({ state: 'detached' });
  await sendPress(press);
  expect(await pressed.evaluate(targets => targets.length)).toBe(1); // the one that opened the calendar
});

test('what is typed goes into the field that was pressed, also if the hand pressed last at the same spot', async () => {
  await open('/semesters');
  const add = button('إضافة ترم').first();
  await add.click();
  const field = dialog.getByRole('textbox').last();
  const { x, y } = await placeOf(field);
  await button('إلغاء').click();
  await dialog.waitFor({ state: 'detached' });
  await page.mouse.click(x, y);
  await add.press('Enter');
  await field.waitFor();
  const pressField = await aimAt(field, Date.now() + 400);
  await pressField();
  await page.keyboard.type('7');
  expect(await field.inputValue()).toBe('7');
});

test('the second click of a slow double click on “Save” doesn’t add a student who may be known', async () => {
  const known = await make.student({ fullName: 'مريم سعد', parentPhone: '01225550872' });
  await open('/students');
  await page.getByRole('button', { name: 'إضافة طالب' }).first().click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('الاسم بالكامل').fill(known.fullName);
  await dialog.getByLabel('هاتف ولي الأمر').fill('01225550872');
  await dialog.getByRole('button', { name: 'حفظ' }).click();
  const goOn = dialog.getByRole('button', { name: 'كمّل وأضف طالب جديد' });
  await goOn.waitFor();
  const press = { ...(await placeOf(goOn)), force: 0.5, clickCount: 2 };
  await sendPress({ ...press, timestamp: Date.now() / 1000 + 0.48 });
  await dialog.getByLabel('ملاحظات داخلية').fill('أختها'); // the same form isn't sent twice within 300 ms
  await goOn.click();
  await dialog.waitFor({ state: 'detached' });
  expect(await query('select id from students where full_name = $1', [known.fullName])).toHaveLength(2);
});

test('whoever presses “Delete” again, since the dialog is still open, doesn’t delete a child who was on the roll', async () => {
  const { tick } = await callRoll('شادي');
  await tick('شادي');
  const stored = () => query(`select id from students where full_name = 'شادي'`);
  await page.setViewportSize({ width: 1366, height: 440 }); // the dialog can't grow, so the buttons stay where they are
  onTestFinished(() => page.setViewportSize({ width: 1400, height: 900 }));
  await open(`/students/${(await stored())[0]?.id}`);
  await button('حذف').click();
  const aSecondLater = Date.now() + 1200;
  await page.getByRole('alertdialog').getByRole('button', { name: 'حذف' }).click();
  const forGood = button('حذف نهائي');
  await forGood.waitFor();
  const pressAgain = await aimAt(forGood, aSecondLater);
  await page.waitForTimeout(400); // the same action isn't repeated within 300 ms
  await pressAgain();
  expect(await forGood.count()).toBe(1); // otherwise it says that it is working
  await forGood.click();
  await expect.poll(stored).toEqual([]);
});

test('a family that presses “Next” again chooses nothing in the next step', async () => {
  await query(`update groups set status = 'inactive'`); // so that only these are offered
  const { id: teacherId } = await make.teacher({ name: 'هشام' });
  for (let subjects = 0; subjects < 4; subjects++) await make.group({ teacherId });
  await open('/alpha/booking');
  await page.getByLabel('اسم الطالب').fill('مريم طارق');
  await page.getByLabel('هاتف ولي الأمر').fill('01012345678');
  await pick('النوع', 'أنثى');
  await button('التالي').click();
  await button('هشام').click();
  const place = await placeOf(button('التالي'));
  const pressAgain = await aimAt(button('التالي'), Date.now() + 1000);
  await button('التالي').click();
  await button('هشام').waitFor({ state: 'detached' });
  await pressAgain();
  const chosen = page.locator('[aria-pressed=true]');
  expect(await chosen.count()).toBe(0);
  const there = await page.evaluate(({ x, y }) => document.elementFromPoint(x, y)?.textContent, place);
  await button(there ?? '').click();
  await chosen.waitFor();
});

test.each(['نادين', 'تانية ثانوي'])('a hand that moves a little as it presses on %s is heard', async text => {
  await make.student({ fullName: 'نادين', grade: 'تانية ثانوي' });
  await open('/students');
  const { x, y } = await placeOf(page.getByText(text, { exact: true }).first());
  await page.mouse.move(0, 0);
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 8, y, { steps: 3 });
  await page.mouse.up();
  await page.getByRole('heading', { name: 'نادين' }).waitFor();
});

test('after a phone was selected, the next click on it opens the student', async () => {
  await make.student({ fullName: 'نادين', phone: '01099999999' });
  await open('/students');
  const phone = page.getByText('01099999999');
  const { x, y } = await placeOf(phone);
  await page.mouse.move(x - 30, y);
  await page.mouse.down();
  await page.mouse.move(x + 30, y, { steps: 3 });
  await page.mouse.up();
  expect(await page.evaluate(() => String(getSelection()))).toContain('9999');
  await pressAt(phone);
  await page.getByRole('heading', { name: 'نادين' }).waitFor();
});

test('a student who was selected by mistake is deselected at once', async () => {
  await make.student({ fullName: 'نادين' });
  await open('/students');
  const name = page.getByText('نادين', { exact: true }).first();
  await name.waitFor();
  await page.getByRole('button', { name: 'تحديد' }).click();
  await pressAt(name);
  await page.getByText('تم تحديد 1').waitFor();
  // The browser takes this for a double click, which selects the word.
  const press = { ...(await placeOf(name)), force: 0.5, clickCount: 2 };
  await sendPress({ ...press, timestamp: Date.now() / 1000 + 0.4 });
  await page.getByText('تم تحديد 1').waitFor({ state: 'detached' });
});

test('two toasts are closed by two presses, and what lies behind them isn’t pressed', async () => {
  await callRoll('أحمد', 'باسم');
  await page.clock.install({ time: '2026-10-12T08:00' });
  await page.clock.pauseAt('2026-10-12T09:00'); // otherwise a toast could disappear by itself
  onTestFinished(() => page.clock.resume());
  const toasts = page.locator('[data-sonner-toast]');
  const toastsLeft = async (count: number) => {
    await expect.poll(() => page.clock.runFor(50).then(() => toasts.count())).toBe(count);
  };
  await pressAt(present('أحمد'));
  await pressAt(present('باسم'));
  await toastsLeft(2);

  const pressed = await page.getByRole('main').evaluateHandle(main => {
    const targets: EventTarget[] = [];
    main.addEventListener('click', ({ target }) => targets.push(target as Element), true);
    return targets;
  });
  for (const left of [1, 0]) {
    await pressAt(toasts.first().getByRole('button'));
    await toastsLeft(left);
  }
  expect(await pressed.evaluate(targets => targets.length)).toBe(0);
});

/** Presses a button of a dialog on a slow line, and then the header's search, before the answer has come. */
async function searchWhileSaving(name: string) {
  const search = page.locator('.global-search input'); // by its class, since the dialog hides its role
  ground.database.pause();
  await button(name).click();
  await dialog.locator('[aria-busy=true]').waitFor();
  await pressAt(search);
  ground.database.resume();
  return search.and(page.locator(':focus'));
}

test('whoever clicks the search while a sale is being stored sells the next booklet to the next student', async () => {
  await api.inventory.createProduct({ nameAr: 'ملزمة', trackStock: false });
  const [{ id }, next] = [await make.student(), await make.student({ fullName: 'نور الدين' })];
  await open(`/students/${id}?tab=sales`);
  await button('بيع لطالب').click();
  await pick('المنتج', 'ملزمة');
  const search = await searchWhileSaving('تسجيل البيع');
  await search.waitFor();
  await page.keyboard.type('نور');
  await page.getByRole('option', { name: next.fullName }).waitFor();
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: next.fullName }).waitFor();
});

test('after a question in the middle of a save, the focus stays in the dialog that is still open', async () => {
  const over = await make.semester({ startDate: '2020-09-01', endDate: '2020-12-31' });
  const { subjectId, ...old } = await make.group({ semesterId: over.id });
  const [present, third] = [await make.group({ subjectId }), await make.group({ subjectId })];
  const { id: studentId } = await make.student();
  for (const { id: groupId } of [old, present]) await make.enrolment({ studentId, groupId });
  await open(`/students/${studentId}?tab=subjects`);
  await page
    .getByRole('listitem')
    .filter({ hasText: 'الترم خلص' })
    .getByRole('button', { name: 'نقل' })
    .click();
  await pick('المجموعة الجديدة', third.name);
  await searchWhileSaving('نقل الطالب');
  await page.getByRole('alertdialog').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('alertdialog').waitFor({ state: 'detached' });
  await dialog.locator(':focus').waitFor();
});
