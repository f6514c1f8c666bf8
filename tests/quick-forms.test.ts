import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { createRandom, type Random } from '../local/sample/random.ts';
import { startScreens } from './support/centre.ts';

const { page, open, make, query, ground, button, dialog } = await startScreens({ timeZone: 'UTC' });
const devtools = await page.context().newCDPSession(page);

const KEYS = {
  '\n': { key: 'Enter', windowsVirtualKeyCode: 13, text: '\r' },
  '\t': { key: 'Tab', windowsVirtualKeyCode: 9 },
  ' ': { key: ' ', windowsVirtualKeyCode: 32, text: ' ' },
};

/** A clerk who knows the form by heart, and only waits for what she must see. */
function clerkWith(random: Random) {
  const pause = (least: number, most: number) => page.waitForTimeout(random.int(least, most));

  /** Sends each key without waiting for the one before. */
  async function type(text: string) {
    const sent: Promise<unknown>[] = [];
    for (const letter of text) {
      const key = KEYS[letter as keyof typeof KEYS] ?? { key: letter, text: letter };
      sent.push(devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', ...key }));
      sent.push(devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', key: key.key }));
      await pause(20, 60);
    }
    await Promise.all(sent);
    await pause(100, 300);
  }
  async function press(target: Locator) {
    await target.scrollIntoViewIfNeeded();
    const { x, y, width, height } = (await target.boundingBox()) ?? expect.fail('It is not there');
    await page.mouse.move(x + width / 2, y + height / 2, { steps: 3 });
    await page.mouse.click(x + width / 2, y + height / 2, { delay: 40 });
    await pause(100, 300);
  }

  /** Fills the fields with mouse or keyboard. `list` is a `SearchSelect`, `choice` a `Select`. */
  async function fill(fields: [label: string, value: string, kind?: 'choice' | 'list'][]) {
    let isThere = true;
    for (const [label, value, kind] of fields) {
      const field = dialog
        .getByLabel(label, { exact: true })
        .or(dialog.getByRole('combobox', { name: label }));
      const isByKeys = isThere || random.chance(0.5);
      if (!isThere) await (isByKeys ? type('\t') : press(field));
      isThere = false;
      if (!kind) await type(value);
      else if (!isByKeys && random.chance(0.5)) await press(page.getByRole('option', { name: value }));
      else if (kind === 'choice') await type(isByKeys ? ` ${value}\n` : `${value}\n`);
      else {
        isThere = random.chance(0.5);
        await type(`${value}${isThere ? '\t' : '\n'}`);
      }
    }
  }

  /** Opens the form, with the pauses that a person needs to see the page and the dialog. */
  async function begin(name: string) {
    const opener = button(name).first();
    await opener.click({ trial: true }); // waits until it is enabled
    await pause(200, 400);
    await press(opener);
    await dialog.waitFor();
    await pause(200, 400);
  }
  return { begin, fill, press };
}

test('bookings on a slow line are those that a quick clerk has entered', async () => {
  const random = createRandom('bookings');
  const clerk = clerkWith(random);
  const groups = [];
  for (const subject of ['فيزياء', 'كيمياء']) {
    const { id: subjectId } = await make.subject({ name: subject });
    for (const name of ['أحمد', 'هدى']) {
      const teacher = `${name} ${subject}`;
      const { id: teacherId } = await make.teacher({ name: teacher });
      const group = await make.group({ name: `${subject} ${name}`, subjectId, teacherId });
      groups.push({ subject, teacher, name: group.name });
    }
  }
  const students = ['منى السيد', 'كريم عادل', 'سلمى حسن'];
  for (const fullName of students) await make.student({ fullName });
  await open('/bookings');
  ground.database.delay(500);

  const entered = [];
  for (const student of students) {
    const group = random.pick(groups);
    await clerk.begin('إضافة حجز');
    await clerk.fill([
      ['الطالب', student, 'list'],
      ['المادة', group.subject, 'list'],
      ['المدرس', group.teacher, 'list'],
      ['المجموعة', group.name, 'list'],
    ]);
    await clerk.press(button('إضافة الحجز'));
    await dialog.waitFor({ state: 'detached' });
    entered.push({ student, group: group.name });
  }
  const stored = await query(
    `select full_name as student, name as group from subscriptions
     join students on students.id = student_id join groups on groups.id = group_id
     order by subscriptions.created_at`,
  );
  expect(stored).toEqual(entered);
});

test('an exam on a slow computer is as a quick clerk has entered it', async () => {
  const random = createRandom('exam');
  const clerk = clerkWith(random);
  const { id: subjectId } = await make.subject({ name: 'أحياء' });
  await make.group({ name: 'أحياء 1', subjectId });
  await make.group({ name: 'أحياء 2', subjectId });
  await open('/exams');
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 });

  await clerk.begin('امتحان جديد');
  const [minutes, group] = [random.int(20, 90), `أحياء ${random.int(1, 2)}`];
  await clerk.fill([
    ['العنوان (إنجليزي)', 'Exam'],
    ['العنوان (عربي)', 'امتحان'],
    ['النوع', 'اختبار سريع', 'choice'],
    ['المدة (بالدقايق)', String(minutes)],
    ['المادة', 'أحياء', 'list'],
    ['المجموعة', group, 'list'],
    ['ميعاد الفتح', '2027-01-05'],
  ]);
  await clerk.press(button('إنشاء'));
  await dialog.waitFor({ state: 'detached' });
  const stored = await query(
    `select title, title_ar, exam_type, duration_minutes, groups.name as group, open_at::date::text
     from exams join groups on groups.id = group_id`,
  );
  const typed = { title: 'Exam', title_ar: 'امتحان', duration_minutes: minutes, open_at: '2027-01-05' };
  expect(stored).toEqual([{ ...typed, exam_type: 'quiz', group }]);
});
