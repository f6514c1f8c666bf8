import type { Locator } from 'playwright-core';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { startGallery } from '../../tests/support/gallery.ts';

const { page, open } = await startGallery();
beforeEach(() => open());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const answered = (text: string) => page.locator('output', { hasText: text }).waitFor();
const focusIsOn = (text: string) =>
  expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe(text);

/** Where the element is after its animations. */
async function place(shown: Locator) {
  await shown.evaluate(element => Promise.all(element.getAnimations().map(({ finished }) => finished)));
  return (await shown.boundingBox()) ?? expect.fail('It is not there');
}

test.each([
  ['Enter', () => page.keyboard.press('Enter'), 'true'],
  ['the confirming button', () => button('تأكيد').click(), 'true'],
  ['the other button', () => button('إلغاء').click(), 'false'],
  ['Escape', () => page.keyboard.press('Escape'), 'false'],
  ['a click beside it', () => page.locator('.scrim').click({ position: { x: 5, y: 5 } }), 'false'],
])('%s answers a question', async (_way, answer, expected) => {
  await button('قائمة').click();
  await page.getByRole('menuitem', { name: 'حذف' }).click();
  await page.getByRole('alertdialog', { name: 'حذف المجموعة دي نهائياً؟' }).waitFor();
  await focusIsOn('تأكيد');
  await answer();
  await answered(expected);
  await page.getByRole('alertdialog').waitFor({ state: 'detached' });
  await focusIsOn('قائمة');
});

test('by keys alone, a menu is searched by a letter, and its question leads back to it', async () => {
  await open('?lang=en');
  await button('Menu').press('Enter');
  await page.keyboard.down('d');
  await focusIsOn('Duplicate');
  await page.keyboard.up('d');
  await page.keyboard.type('\n'); // without a pause
  await answered('duplicate');
  await focusIsOn('Menu');

  await button('Menu').press('Enter');
  await page.getByRole('menuitem').first().waitFor();
  await page.keyboard.press('e');
  await focusIsOn('Edit'); // not an item that begins with both letters
  await page.keyboard.press('End');
  await focusIsOn('Delete');
  await page.keyboard.type('\n');
  await focusIsOn('Confirm');
  await page.keyboard.press('Escape');
  await answered('false');
  await focusIsOn('Menu');
});

test('on a slow computer, Enter chooses what the keys before it have led to', async () => {
  await open('?lang=en');
  const devtools = await page.context().newCDPSession(page);
  for (const [keys, chosen] of [
    ['d', 'duplicate'],
    ['↓↓', 'duplicate'],
  ] as const) {
    await button('Menu').press('Enter');
    await page.getByRole('menuitem').first().waitFor();
    const isBusy = page.evaluate(() => {
      for (const end = Date.now() + 500; Date.now() < end; );
    });
    const pressed = [...keys, 'Enter'].flatMap(key =>
      (['keyDown', 'keyUp'] as const).map(type =>
        devtools.send('Input.dispatchKeyEvent', { type, key: key === '↓' ? 'ArrowDown' : key }),
      ),
    );
    await Promise.all([isBusy, ...pressed]);
    await answered(chosen);
  }
});

test('a second question waits for the answer to the first', async () => {
  const ask = page.locator('main').getByText('تأكيد', { exact: true });
  await ask.dispatchEvent('click');
  await ask.dispatchEvent('click');
  await focusIsOn('تأكيد');
  await page.keyboard.press('Escape');
  await answered('false');
  await focusIsOn('تأكيد');
  await page.keyboard.press('Enter');
  await answered('true');
});

test('if a confirmation interrupts typing, the next space cancels it', async () => {
  await page.getByLabel('الاسم', { exact: true }).fill('منى');
  await page.locator('main').getByText('تأكيد', { exact: true }).dispatchEvent('click');
  await focusIsOn('إلغاء');
  await page.keyboard.press(' ');
  await answered('false');
});

test('a dialog outlives stray clicks and Escape, and its form is sent by Enter', async () => {
  const dialog = page.getByRole('dialog');
  await button('نافذة').click();
  const focused = await dialog.evaluateHandle(() => document.activeElement);
  await page.mouse.click(5, 5);
  expect(await focused.evaluate(element => element === document.activeElement)).toBe(true);
  await page.keyboard.press('Escape');
  await dialog.getByLabel('المبلغ').press('Enter');
  await dialog.waitFor({ state: 'detached' });

  await button('نافذة').click();
  await dialog.getByRole('button', { name: 'Close' }).click();
  await dialog.waitFor({ state: 'detached' });
});

test('a dialog ends above two toasts with buttons, and neither moves nor closes with them', async () => {
  await page.setViewportSize({ width: 1366, height: 320 });
  onTestFinished(() => page.setViewportSize({ width: 1280, height: 720 }));
  const toasts = page.locator('[data-sonner-toast]');
  const question = page.getByRole('alertdialog');
  for (const shown of [0, 1]) {
    await button('إشعار تنبيه').click();
    await toasts.nth(shown).waitFor();
  }
  await page.locator('main').getByText('تأكيد', { exact: true }).click();
  const { y, height } = await place(question);
  for (const toast of await toasts.all()) expect(y + height).toBeLessThan((await place(toast)).y);
  for (const _ of ['one', 'the other']) await toasts.first().getByRole('button', { name: 'إغلاق' }).click();
  await toasts.first().waitFor({ state: 'detached' });
  expect(await place(question)).toMatchObject({ y, height });
});

test.each([
  ['menu', 'قائمة'],
  ['dialog', 'لوحة'],
  ['dialog', 'عند المؤشر'],
  ['alertdialog', 'تأكيد'],
] as const)('a slow double click opens a %s and doesn’t close it', async (role, name) => {
  const devtools = await page.context().newCDPSession(page);
  const opener = button(name);
  await opener.scrollIntoViewIfNeeded();
  const { x, y, width, height } = await place(opener);
  const at = { x: x + width / 2, y: y + height / 2 };
  await page.mouse.move(at.x, at.y, { steps: 3 });
  const timestamp = Date.now() / 1000 + 0.48; // the second click of a slow double click, however long the first takes
  await page.mouse.click(at.x, at.y);
  await page.getByRole(role).waitFor();
  const press = { ...at, button: 'left', force: 0.5, clickCount: 2, timestamp } as const;
  await devtools.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press });
  await devtools.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press });
  await page.waitForFunction(() => new Promise(requestAnimationFrame)); // a question closes after a moment
  expect(await page.getByRole(role).count()).toBe(1);
});

test.each([
  ['menu', 'تعديل'],
  ['question', 'إلغاء'],
])('a double click that closes a %s presses nothing behind it', async (layer, closing) => {
  const press = async (text: string, clickCount = 1) => {
    const place = page.locator('.floating, .dialog').getByText(text, { exact: true });
    await place.waitFor();
    await page.keyboard.press('ArrowDown'); // who uses the keyboard has seen it, so that the click counts at once
    await place.click({ clickCount });
  };
  await button('قائمة').click();
  if (layer === 'question') await press('حذف');
  const heard = await page.locator('#root').evaluateHandle(root => {
    const clicks: Event[] = [];
    root.addEventListener('click', click => clicks.push(click));
    return clicks;
  });
  await press(closing, 2);
  await page.locator('.floating, .dialog').waitFor({ state: 'detached' });
  expect(await heard.evaluate(({ length }) => length)).toBe(0);
});

test.each([
  ['menu', 'one press', () => button('قائمة'), 'نافذة', 1],
  ['list', 'two', () => page.getByRole('combobox', { name: 'المادة' }), 'كبير', 2],
])('with a %s open the next button takes %s', async (_layer, _count, openerOf, name, presses) => {
  await openerOf().click();
  await page.locator('.menu').waitFor();
  const next = page.locator('button', { hasText: name }).first();
  const { x, y, width, height } = (await next.boundingBox()) ?? expect.fail('It is not there');
  const heard = await next.evaluateHandle(element => {
    const clicks: Event[] = [];
    element.addEventListener('click', click => clicks.push(click));
    return clicks;
  });
  await page.mouse.move(x + width / 2, y + height / 2, { steps: 3 });
  await page.keyboard.press('ArrowDown'); // who moves through the list has seen it
  for (let press = 0; press < presses; press++) {
    await page.mouse.click(x + width / 2, y + height / 2);
    await page.locator('.menu').waitFor({ state: 'detached' });
  }
  await expect.poll(() => heard.evaluate(clicks => clicks.length)).toBe(1);
});

test('a press at another point moves the panel there', async () => {
  const opener = button('عند المؤشر');
  const panel = page.getByRole('dialog');
  await opener.click({ position: { x: 5, y: 5 } });
  const { x } = await place(panel);
  await opener.click({ position: { x: 45, y: 5 } });
  await expect.poll(async () => (await place(panel)).x).toBe(x + 40);
});

test('a list that shrinks below its page begins again at the first', async () => {
  const pager = page.getByText('نتيجة');
  await button('التالي').click();
  await button('التالي').click();
  await expect.poll(() => pager.textContent()).toBe('عرض 11–12 من 12 نتيجة');
  expect(await button('التالي').isDisabled()).toBe(true);
  await button('ليهم إيميل').click();
  await expect.poll(() => pager.textContent()).toBe('عرض 1–5 من 8 نتيجة');
  expect(await button('السابق').isDisabled()).toBe(true);
});

test('a copy shows for 1.8 seconds after the last one, a failure as a toast', async () => {
  const copy = page.getByRole('button', { name: /^(نسخ|تم النسخ)$/ }).first();
  await copy.waitFor();
  await page.clock.install({ time: '2026-10-12T08:00' });
  await page.clock.pauseAt('2026-10-12T09:00'); // otherwise the time between the clicks would count
  for (const _ of ['once', 'again']) {
    await page.evaluate(() => navigator.clipboard.writeText(''));
    await copy.click();
    await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('BK-2026-7QX4M1ZD');
    await page.clock.runFor(1000);
  }
  expect(await copy.textContent()).toBe('تم النسخ');
  await page.clock.runFor(1800);
  await expect.poll(() => copy.textContent()).toBe('نسخ');

  await page.clock.resume();
  await page.evaluate(() => {
    navigator.clipboard.writeText = () => Promise.reject(new Error('refused'));
  });
  await copy.click();
  await page.getByText('تعذّر النسخ').waitFor();
});

test('the phone field answers with the dial code and the digits', async () => {
  const input = page.getByLabel('هاتف');
  const value = () => page.locator('.field', { has: input }).locator('.hint').textContent();
  const border = () => input.evaluate(element => element.ariaInvalid);

  expect(await input.inputValue()).toBe('10 05550142');
  await input.fill('+20 100-555');
  expect(await value()).toBe('+2020100555');
  expect(await border()).toBe('false');
  await input.blur();
  expect(await border()).toBe('true');

  await input.fill('1005550142');
  await page.getByRole('button', { name: 'كود الدولة' }).click();
  await page.getByPlaceholder('دوّر على دولة').fill('sau');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  expect(await value()).toBe('+9661005550142');

  await input.fill('');
  expect(await value()).toBe('');
  expect(await border()).toBe('false');
});

test('a number from abroad under Egypt asks for its country', async () => {
  const note = page.getByText('ده مش موبايل مصري');
  await page.getByLabel('هاتف').fill('0501234567');
  await note.waitFor();
  await page.getByRole('button', { name: 'كود الدولة' }).click();
  await page.getByRole('option', { name: 'السعودية' }).click();
  await note.waitFor({ state: 'detached' });
});

test('a mobile that is corrected in its middle is taken for a landline only if it is left so', async () => {
  const input = page.getByLabel('هاتف');
  const note = page.getByText('ده مش موبايل مصري');
  await input.fill('1032345678');
  await input.press('Home');
  await input.press('ArrowRight');
  await input.press('Delete');
  expect(await input.inputValue()).toBe('13 2345678');
  expect(await note.count()).toBe(0);
  await input.blur();
  await note.waitFor();
});

test('the phone field takes a pasted dial code for what it is, and deletes across its gap', async () => {
  const input = page.getByLabel('هاتف');
  const value = () => page.locator('.field', { has: input }).locator('.hint').textContent();
  for (const [pasted, meant] of [
    ['00966512345678', '+966512345678'],
    ['0020 100 555 0142', '+201005550142'],
    ['201005550142', '+201005550142'],
  ] as const) {
    await input.fill(pasted);
    expect(await value()).toBe(meant);
  }
  const gap = (await input.inputValue()).indexOf(' ');
  await input.press('Home');
  for (let step = 0; step <= gap; step++) await input.press('ArrowRight');
  await input.press('Backspace');
  expect(await value()).toBe('+20105550142');
});

test('a number that is typed on the country, where the Tab key stops first, goes into the field', async () => {
  await page.getByRole('button', { name: 'كود الدولة' }).focus();
  await page.keyboard.type('1225550871');
  await page.getByText('+201225550871').waitFor();
});

async function openTablet() {
  const tablet = await page.context().browser()?.newPage({ hasTouch: true, reducedMotion: 'reduce' });
  if (!tablet) throw new Error('The browser has gone');
  onTestFinished(() => tablet.close());
  await tablet.goto(page.url());
  return tablet;
}

test('a tap into another field closes a list, and the field keeps the focus', async () => {
  const tablet = await openTablet();
  await tablet.getByRole('button', { name: 'كود الدولة' }).tap();
  await tablet.getByRole('listbox').waitFor();
  await tablet.getByLabel('اللينك').tap();
  await tablet.getByRole('listbox').waitFor({ state: 'detached' });
  await tablet.keyboard.type('tapped');
  expect(await tablet.getByLabel('اللينك').inputValue()).toContain('tapped');
});

test('a tap opens a menu, another closes it, and a finger that scrolls leaves it closed', async () => {
  const tablet = await openTablet();
  const touch = await tablet.context().newCDPSession(tablet);
  const opener = tablet.getByRole('button', { name: 'قائمة', exact: true });
  const menu = tablet.getByRole('menu');
  await opener.scrollIntoViewIfNeeded();
  const { x, y } = await place(opener);
  const finger = (type: 'touchStart' | 'touchMove' | 'touchEnd', at = { x, y }, timestamp?: number) => {
    const touchPoints = type === 'touchEnd' ? [] : [{ x: at.x + 9, y: at.y + 9 }];
    return touch.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp });
  };
  await finger('touchStart');
  for (const up of [20, 60, 120]) await finger('touchMove', { x, y: y - up });
  await finger('touchEnd');
  await expect.poll(async () => (await place(opener)).y).toBeLessThan(y);
  expect(await menu.count()).toBe(0);

  const tapToOpen = async () => {
    await opener.tap();
    await menu.press('ArrowDown'); // who moves through the menu has seen it
  };
  await tapToOpen();
  await tablet.getByRole('menuitem', { name: 'نسخ' }).tap();
  await tablet.locator('output', { hasText: 'duplicate' }).waitFor();
  await tapToOpen();
  const isExpanded = opener.evaluate(
    button =>
      new Promise(resolve =>
        button.addEventListener('click', () => setTimeout(() => resolve(button.ariaExpanded))),
      ),
  );
  const later = Date.now() / 1000 + 1; // not the second half of a double tap
  await finger('touchStart', await place(opener), later);
  await finger('touchEnd', undefined, later);
  expect(await isExpanded).toBe('false');
});

/** Pastes with the keyboard, into the focused field. */
async function paste(text: string) {
  await page.evaluate(copied => navigator.clipboard.writeText(copied), text);
  await page.keyboard.press('ControlOrMeta+V');
}

test('a number that is pasted takes the place of the old one, on the country too', async () => {
  const input = page.getByLabel('هاتف');
  await input.press('End');
  await paste('+20 122 555 0871');
  await page.getByText('+201225550871').waitFor();
  await input.selectText();
  await paste('1225550871');
  expect(await input.inputValue()).toBe('12 25550871');

  await input.press('Shift+Tab');
  await paste('100 555 0142');
  await page.getByText('+201005550142').waitFor();
});

test('an address that is pasted takes the place of the old one, and another host only that of the host', async () => {
  const input = page.getByLabel('اللينك');
  await input.press('End');
  await paste('https://zoom.us/j/123?pwd=a');
  expect(await input.inputValue()).toBe('https://zoom.us/j/123?pwd=a');
  await input.evaluate((field: HTMLInputElement) => field.setSelectionRange(8, 15));
  await paste('eu.zoom.us');
  expect(await input.inputValue()).toBe('https://eu.zoom.us/j/123?pwd=a');
});

test('a hidden field says what nobody can see in it', async () => {
  const input = page.getByLabel('المفتاح');
  await input.selectText();
  await page.keyboard.type('سر 1 ');
  await fieldOf('المفتاح').getByText('مكتوب بحروف عربي').waitFor();
  await fieldOf('المفتاح').getByText('فيه مسافة').waitFor();
  await input.dispatchEvent('keydown', { key: 'a', modifierCapsLock: true });
  await fieldOf('المفتاح').getByText('Caps Lock').waitFor();
  await fieldOf('المفتاح').getByRole('button').click();
  expect(await notesOf('المفتاح')).toBe('');
});

test('however slowly a list closes, the keys after Enter go to the next field or search', async () => {
  await page.evaluate(() => {
    const later = window.setTimeout;
    window.setTimeout = ((act: () => void, ms = 0) => later(act, ms + 300)) as typeof setTimeout;
  });
  const focused = () => page.evaluate(() => (document.activeElement as HTMLInputElement).value);

  await page.getByRole('combobox', { name: 'المادة' }).press('Enter');
  await focusIsOn('الفيزياء');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  expect(await focused()).toBe('2026-10-12');

  await button('نافذة').click();
  await page.getByRole('combobox', { name: 'الطالب' }).press('5');
  await page.getByRole('option').first().waitFor();
  for (const key of ['Enter', 'Tab', '7']) await page.keyboard.press(key);
  expect(await page.getByLabel('المبلغ').inputValue()).toBe('7');

  const student = page.getByRole('combobox', { name: 'الطالب' });
  await student.press('5');
  await page.getByRole('option').first().waitFor();
  for (const key of ['Enter', '4', '3']) await page.keyboard.press(key);
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve))); // the first list has gone by now
  for (const key of ['2', '1', 'Enter']) await page.keyboard.press(key);
  expect(await student.textContent()).toBe('أحمد مصطفى 4321');
});

test('text can be pasted on a closed select, and Tab chooses the option if only one can be meant', async () => {
  const student = page.getByRole('combobox', { name: 'الطالب' });
  await button('نافذة').click();
  await student.focus();
  await paste('+201005554322');
  for (const [search, key, chosen] of [
    ['', 'Tab', 'فاطمة علي 4322'],
    ['4321', 'Tab', 'أحمد مصطفى 4321'],
    ['432', 'Tab', 'أحمد مصطفى 4321'],
    ['4322', 'Shift+Tab', 'فاطمة علي 4322'],
  ] as const) {
    if (search) await student.focus();
    await page.keyboard.type(search);
    await page.keyboard.press(key);
    await expect.poll(() => student.textContent()).toBe(chosen);
    expect(await student.evaluate(element => element === document.activeElement)).toBe(key === 'Shift+Tab');
  }
});

test('the key لا, which makes two letters and has no name on Windows, begins a search with both', async () => {
  const devtools = await page.context().newCDPSession(page);
  await button('نافذة').click();
  await page.getByRole('combobox', { name: 'الطالب' }).focus();
  await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Unidentified', code: 'KeyB' });
  for (const text of 'لا') await devtools.send('Input.dispatchKeyEvent', { type: 'char', text });
  await page.keyboard.type('را');
  await expect.poll(() => page.locator('.option-list input').inputValue()).toBe('لارا');
});

test('typing a whole name chooses that option, and no other if it is disabled', async () => {
  await open('?lang=en');
  const student = page.getByRole('combobox', { name: 'Student' });
  await button('Dialog').click();
  for (const [name, key, chosen] of [
    ['Fatma Ali 44', 'Tab', 'Fatma Ali 44'], // and not 440
    ['ahmed mostafa 43', 'Enter', 'Ahmed Mostafa 43'],
  ] as const) {
    await student.focus();
    await page.keyboard.type(name);
    await page.keyboard.press(key);
    await expect.poll(() => student.textContent()).toBe(chosen);
  }
  await page.keyboard.type('Ahmed Mostafa 1'); // a disabled option
  for (const key of ['Enter', 'Escape']) await page.keyboard.press(key);
  expect(await student.textContent()).toBe('Ahmed Mostafa 43');
});

test('the caret of the phone field stays where a digit was put in', async () => {
  const input = page.getByLabel('هاتف');
  await input.fill('1005550142');
  await input.press('Home');
  await page.keyboard.type('12x');
  expect(await input.evaluate(element => (element as HTMLInputElement).selectionStart)).toBe(2);
});

test('select, menu and calendar follow the keyboard from right to left', async () => {
  const subject = page.getByRole('combobox', { name: 'المادة' });
  await subject.press('Enter');
  await focusIsOn('الفيزياء');
  await page.keyboard.press('ArrowDown');
  await focusIsOn('الكيمياء');
  await page.keyboard.press('Enter');
  await expect.poll(() => subject.evaluate(element => element === document.activeElement)).toBe(true);
  expect(await subject.textContent()).toBe('الكيمياء');

  await button('قائمة').press('Enter');
  await focusIsOn('تعديل');
  await page.keyboard.press('ArrowDown');
  await focusIsOn('نسخ');
  await page.keyboard.press('Enter');
  await answered('duplicate');
  await focusIsOn('قائمة');

  await button('اختار التاريخ').first().press('Enter');
  await focusIsOn('12');
  await page.keyboard.press('ArrowLeft'); // the next day
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('PageDown');
  await page.keyboard.press('Enter');
  expect(await page.getByLabel('تاريخ', { exact: true }).inputValue()).toBe('2026-11-06');
});

test('in a dialog too the calendar opens on its day, and its arrows can be pressed again and again', async () => {
  const dialog = page.getByRole('dialog');
  await button('نافذة').click();
  await dialog.getByLabel('تاريخ الدفع').fill('2027-07-15');
  await dialog.getByRole('button', { name: 'اختار التاريخ' }).press('Enter');
  await focusIsOn('15');

  await page.keyboard.press('Shift+Tab'); // the next month
  for (const key of ['Enter', 'Enter', 'Tab', 'Enter']) await page.keyboard.press(key);
  expect(await dialog.getByLabel('تاريخ الدفع').inputValue()).toBe('2027-09-15');
});

test.each([
  [
    'ar',
    [
      ['تاريخ', '٣١/١/٢٧', '2027-01-31'],
      ['تاريخ', '31/2/2027', '31/2/2027', 'التاريخ ده مش مفهوم. اكتبه زي 31/1/2027'],
      ['البداية', '2:15 مساءً', '14:15'],
      ['البداية', 'العصر', 'العصر', 'الوقت ده مش مفهوم. اكتبه زي 4:30 م'],
      ['مبلغ', '١٢٫٥', '12.5'],
      ['مبلغ', '-5', '-5', 'لازم يكون 0 أو أكتر'],
    ],
  ],
  [
    'en',
    [
      ['Date', 'Jan 5, 2027', '2027-01-05'],
      ['Date', 'soon', 'soon', 'This is not a date. Write it like 31/1/2027'],
      ['Start', '2:15 PM', '14:15'],
      ['Start', '25:00', '25:00', 'This is not a time. Write it like 4:30 PM'],
      ['Amount', '1,250.5', '1250.5'],
      ['Amount', '-', '-', 'This number is not finished'],
    ],
  ],
])('in %s a field shows what it has read, or says why it could not', async (language, cases) => {
  await open(`?lang=${language}`);
  for (const [label = '', text = '', shown, reason = ''] of cases) {
    const input = page.getByLabel(label, { exact: true });
    await input.fill(text);
    await input.blur();
    expect([await input.inputValue(), await notesOf(label)]).toEqual([shown, reason]);
  }
});

test('a form is not sent while one of its fields is not read', async () => {
  const dialog = page.getByRole('dialog');
  const day = dialog.getByLabel('تاريخ الدفع');
  await button('نافذة').click();
  await day.fill('31/1/277');
  await dialog.getByLabel('المبلغ').press('Enter');
  await expect.poll(() => day.evaluate(element => element === document.activeElement)).toBe(true);
  await day.press('Enter');
  await dialog.getByRole('button', { name: 'حفظ' }).click();
  expect(await day.inputValue()).toBe('31/1/277');
  await day.fill('31/1/27');
  await day.press('Enter');
  await dialog.waitFor({ state: 'detached' });
});

test('a key that is held answers no question', async () => {
  await button('قائمة').click();
  await page.keyboard.press('ArrowDown'); // who moves through the menu has seen it
  await page.getByRole('menuitem', { name: 'حذف' }).focus();
  for (const _ of ['pressed', 'held']) {
    await page.keyboard.down('Enter');
    await focusIsOn('تأكيد');
  }
  await page.keyboard.up('Enter');
  await page.getByRole('alertdialog').waitFor();
  await page.keyboard.press('Enter');
  await answered('true');
});

test('only the paper is printed, once', async () => {
  const pdf = await page.pdf();
  expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1);
});

const fieldOf = (label: string) => page.locator('.field', { has: page.getByLabel(label, { exact: true }) });
const hintOf = (label: string) => fieldOf(label).locator('> .hint').textContent();
const notesOf = (label: string) => fieldOf(label).locator('> .notes').textContent();

test('a number that will not be saved as typed says so while it is typed', async () => {
  const input = page.getByLabel('المهلة');
  const seen = async () => [await input.inputValue(), await notesOf('المهلة'), await hintOf('المهلة')];
  await input.fill('');
  expect(await seen()).toEqual(['', '', 'null']);
  await input.pressSequentially('1');
  expect(await seen()).toEqual(['1', 'هيتحفظ 15', '15']);
  await input.pressSequentially('20');
  expect(await seen()).toEqual(['120', '', '120']);
  await input.fill('٣٠٠');
  expect(await seen()).toEqual(['٣٠٠', 'هيتحفظ 240', '240']);
  await input.press('Enter');
  expect(await seen()).toEqual(['240', '', '240']);
  await input.press('ArrowDown');
  expect(await seen()).toEqual(['235', '', '235']);
});

test('the time of a moment outlasts the retyping of its day', async () => {
  await page.getByLabel('الساعة').fill('');
  await page.getByLabel('الساعة').pressSequentially('1745');
  await page.getByLabel('يقفل في').fill('');
  await page.getByLabel('يقفل في').pressSequentially('5/1/2027');
  expect(await hintOf('يقفل في')).toBe('2027-01-05T17:45');
});

test('one of 5,000 options is found by keyboard or wheel, inside a dialog', async () => {
  const student = page.getByRole('combobox', { name: 'الطالب' });
  const keys = async (...names: string[]) => {
    for (const name of names) await page.keyboard.press(name);
    await expect.poll(() => student.evaluate(element => element === document.activeElement)).toBe(true);
  };
  const openBy = async (key: string) => {
    await student.press(key);
    await page.getByRole('listbox').waitFor();
    await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT');
  };
  await button('نافذة').click();

  await openBy('ArrowDown');
  expect(await page.getByRole('option').count()).toBeLessThan(60);
  await keys('ArrowDown', 'Enter'); // skips the disabled option
  expect(await student.textContent()).toBe('فاطمة علي 2');

  await openBy('4');
  await page.keyboard.type('321 احمد مصطفي');
  await keys('Enter');
  expect(await student.textContent()).toBe('أحمد مصطفى 4321');

  for (const key of ['Enter', 'Escape']) {
    await openBy('Enter');
    await keys(key);
    expect(await student.textContent()).toBe('أحمد مصطفى 4321');
  }

  await openBy('Enter');
  await page.getByRole('option').first().hover();
  await page.mouse.wheel(0, 100_000);
  await page.getByRole('option', { name: 'أحمد مصطفى 75' }).click();
  expect(await student.textContent()).toBe('أحمد مصطفى 75');
});

test.each([
  ['trembles over the list chooses nothing', 1, 0],
  ['is moved over the list after the last letter chooses', 10, 2],
])('a mouse that %s', async (_, px, chosen) => {
  const student = page.getByRole('combobox', { name: 'الطالب' });
  const options = page.getByRole('option');
  await button('نافذة').click();
  await student.click();
  await page.keyboard.type('فاط');
  const { x, y } = await place(options.nth(2));
  await page.mouse.move(x + 20, y + 5);
  await page.keyboard.type('م');
  await page.mouse.move(x + 20 + px, y + 5);
  const name = await options.nth(chosen).locator('[dir=auto]').textContent();
  await page.keyboard.press('Enter');
  await expect.poll(() => student.textContent()).toBe(name);
});

test('items are reordered by drag and by the arrow keys', async () => {
  const items = page.locator('.reorder > li');
  const order = async () => (await items.allTextContents()).join('').replace(/\D/g, '');
  await items.first().getByRole('button').dragTo(items.nth(2));
  await expect.poll(order).toBe('2314');
  await items.first().getByRole('button').focus();
  for (const key of ['ArrowUp', 'ArrowDown', 'ArrowDown']) await page.keyboard.press(key);
  expect(await order()).toBe('3124');
});

test('a file is picked or dropped', async () => {
  const zone = page.locator('.drop-zone');
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    zone.click({ position: { x: 20, y: 20 } }),
  ]);
  await chooser.setFiles({ name: 'picked.csv', mimeType: 'text/csv', buffer: Buffer.from('a') });
  await zone.getByText('picked.csv').waitFor();

  const dataTransfer = await page.evaluateHandle(() => {
    const dragged = new DataTransfer();
    dragged.items.add(new File(['a'], 'dropped.csv'));
    return dragged;
  });
  await zone.dispatchEvent('drop', { dataTransfer });
  await zone.getByText('dropped.csv').waitFor();
});

test('the head box completes a partial selection, and the view is remembered', async () => {
  const all = page.locator('th').getByRole('checkbox');
  await page.getByRole('checkbox', { name: 'يوسف عبد الرحمن 2' }).click();
  expect(await all.getAttribute('aria-checked')).toBe('mixed');
  await all.click();
  await page.getByText('3 محدد').waitFor();
  await all.click();
  await page.getByText('3 محدد').waitFor({ state: 'detached' });

  await button('عرض قائمة').click();
  await page.reload();
  expect(await button('عرض قائمة').getAttribute('aria-pressed')).toBe('true');
});

test('a page with a look of its own takes the layers along, and gives the window back as it was', async () => {
  const look = () => page.evaluate(() => [document.documentElement.lang, document.documentElement.className]);
  await page.getByRole('switch', { name: 'صفحة عامة' }).click();
  await expect.poll(look).toEqual(['en', '']);
  await page.getByRole('combobox', { name: 'Subject' }).click();
  expect(await page.getByRole('listbox').getAttribute('dir')).toBe('ltr');
  await page.keyboard.press('Escape');
  await page.getByRole('switch', { name: 'Public page' }).click();
  await expect.poll(look).toEqual(['ar', 'dark']);
});

test('a tab shows its focus ring to the keyboard, not to the mouse', async () => {
  const ringed = page.locator('[role=tab]:focus-visible');
  await page.getByRole('tab').first().click();
  expect(await ringed.count()).toBe(0);
  await page.keyboard.press('End');
  await ringed.waitFor();
});
