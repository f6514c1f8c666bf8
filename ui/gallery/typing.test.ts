import type { Locator } from 'playwright-core';
import { beforeEach, describe, expect, test } from 'vitest';
import { startGallery } from '../../tests/support/gallery.ts';

const { page, open } = await startGallery();
const { keyboard, mouse } = page;

/** Clicks in the middle of the field, not on its text. */
async function press(field: Locator, button: 'left' | 'right' = 'left') {
  const { x, y, width, height } = await boxOf(field);
  await mouse.click(x + width / 2, y + height / 2, { button });
}

async function boxOf(field: Locator) {
  await field.scrollIntoViewIfNeeded();
  const box = await field.boundingBox();
  if (!box) throw new Error('The field is not to be seen.');
  return box;
}

async function endOfText(field: Locator) {
  const { x, y, width, height } = await boxOf(field);
  const farEnd = [x + width - 12, y + height / 2] as const; // not at the edge, where a unit may be
  const caret = await page.evaluate(
    ([x, y]) => document.caretPositionFromPoint(x, y)?.getClientRect()?.x ?? 0,
    farEnd,
  );
  return { x: caret, y: farEnd[1] };
}

async function tabInto(field: Locator) {
  await field.focus();
  await keyboard.press('Shift+Tab');
  await keyboard.press('Tab');
}

async function paste(text: string) {
  await page.evaluate(copied => navigator.clipboard.writeText(copied), text);
  await keyboard.press('ControlOrMeta+V');
}

async function selectFirstTwo(field: Locator) {
  await press(field);
  for (const key of ['Home', 'Shift+ArrowRight', 'Shift+ArrowRight']) await keyboard.press(key);
}

describe.each(['ar', 'en'] as const)('in %s', language => {
  beforeEach(() => open(`?lang=${language}`));
  const fieldOf = (ar: string, en: string) => page.getByLabel(language === 'ar' ? ar : en, { exact: true });

  /** Each pair is an input and what the field shows after it was left. */
  test.each([
    {
      field: fieldOf('مبلغ', 'Amount'), // 1250
      overTwo: ['9', '950'],
      pasted: ['EGP 1,100.00', '1100'],
      typed: ['75', '75'],
      arabic: ['٦٤ز٥٠', '64.5'],
      unread: '100 USD',
    },
    {
      field: fieldOf('تاريخ', 'Date'), // 2026-10-12
      overTwo: ['19', '1926-10-12'],
      pasted: ['15 October 2026', '2026-10-15'],
      typed: ['16102026', '2026-10-16'],
      arabic: ['١٧ظ١٠ظ٢٠٢٦', '2026-10-17'],
      unread: 'Thursday',
    },
    {
      field: fieldOf('البداية', 'Start'), // 16:00
      overTwo: ['18', '18:00'],
      pasted: ['4:30 PM', '16:30'],
      typed: ['5', '17:00'],
      arabic: ['٥ز٣٠', '17:30'],
      unread: '5 or 6',
    },
    {
      field: fieldOf('اللينك', 'Link'), // https://meet.example/physics
      overTwo: ['ht', 'https://meet.example/physics'],
      pasted: ['zoom.us/j/75', 'https://zoom.us/j/75'],
      typed: ['https://zoom.us/j/76', 'https://zoom.us/j/76'],
      arabic: ['https://zoom.us/فصل', 'https://zoom.us/فصل'],
      unread: 'لينك الحصة',
    },
  ])('a text like $typed.0 is typed and pasted into a filled field', async ({ field, unread, ...texts }) => {
    const shows = async ([, shown]: string[]) => {
      await field.blur();
      expect(await field.inputValue()).toBe(shown);
    };
    await selectFirstTwo(field);
    await paste(texts.overTwo[0] ?? '');
    await shows(texts.overTwo);
    for (const button of ['right', 'left'] as const) {
      await press(field, button);
      await paste(texts.pasted[0] ?? '');
      await shows(texts.pasted);
    }
    for (const enter of [press, tabInto]) {
      for (const text of [texts.typed, texts.arabic]) {
        await enter(field);
        await keyboard.type(text[0] ?? '');
        await shows(text);
      }
    }
    await press(field);
    await paste(unread);
    await shows([unread, unread]);
    expect(await field.getAttribute('aria-invalid')).toBe('true');
  });

  test('a click beside a text leads to its end, whichever way it runs', async () => {
    const fields = [
      fieldOf('الاسم', 'Name'),
      fieldOf('ملاحظات', 'Notes'),
      fieldOf('المفتاح', 'Token'),
      fieldOf('الإيميل', 'E-mail'),
    ];
    for (const field of fields) {
      for (const text of ['X12 V', 'منى']) {
        await press(field);
        await keyboard.press('ControlOrMeta+A');
        await keyboard.type(text);
        await field.blur();
        await press(field);
        await keyboard.type('7');
        expect(await field.inputValue()).toBe(`${text}7`);
      }
    }
  });

  test('a press anywhere in the frame of a field goes into its text, at the edge to where it begins', async () => {
    const name = fieldOf('الاسم', 'Name');
    const [text, letter] = language === 'ar' ? ['3 ثانوي', 'ا'] : ['Mona', 'A'];
    await press(name);
    await keyboard.press('ControlOrMeta+A');
    await keyboard.type(text);
    for (const [i, away] of [0, 5, 11].entries()) {
      const { x, y, width, height } = await boxOf(name.locator('..'));
      const edge = language === 'ar' ? x + width - 1 - away : x + away;
      await name.blur();
      await mouse.click(edge, y + height / 2);
      await keyboard.type(letter);
      expect(await name.inputValue()).toBe(letter.repeat(i + 1) + text);
    }

    const email = fieldOf('الإيميل', 'E-mail');
    const amount = fieldOf('مبلغ', 'Amount');
    const search = page.getByRole('searchbox').first();
    for (const [field, beside, shown] of [
      [email, '.icon', `${await email.inputValue()}7`],
      [amount, '.affix', '7'],
      [search, '.icon', '7'],
    ] as const) {
      await press(field.locator('..').locator(beside));
      await keyboard.type('7');
      expect(await field.inputValue()).toBe(shown);
    }
  });

  test('the other half of the day is offered where it was left open, and leads back again', async () => {
    const start = fieldOf('البداية', 'Start'); // 16:00
    const offered = page.locator('.field', { has: start }).getByRole('button');
    expect(await offered.count()).toBe(0);
    for (const [text, shown, other] of [
      ['7', '19:00', '07:00'],
      ['10:30', '10:30', '22:30'],
      ['12', '12:00', '00:00'],
    ]) {
      await press(start);
      await keyboard.type(text ?? '');
      await keyboard.press('Enter');
      expect(await start.inputValue()).toBe(shown);
      for (const time of [other, shown]) {
        expect(await offered.textContent()).toContain(time);
        await press(offered);
        await expect.poll(() => start.inputValue()).toBe(time);
        await mouse.move(0, 0); // otherwise the next click would make a double click
      }
    }
    await press(start);
    await keyboard.type('19');
    await offered.waitFor({ state: 'detached' });
  });

  test('a pasted text that is too long is not cut, but says so', async () => {
    const notes = fieldOf('ملاحظات', 'Notes');
    await press(notes);
    await paste('a'.repeat(201));
    await page.getByRole('status').getByText('201').waitFor();
    expect(await notes.inputValue()).toHaveLength(201);
    await keyboard.press('Backspace');
    await page.getByRole('status').getByText('201').waitFor({ state: 'detached' });
  });

  test('a drag keeps the part that it selects, and a second click the caret that it puts', async () => {
    const amount = fieldOf('مبلغ', 'Amount');
    const { x, y } = await endOfText(amount);
    await mouse.move(x, y);
    await mouse.down();
    await mouse.move(x - 10, y);
    await mouse.up();
    await keyboard.type('9');
    expect(await amount.inputValue()).toBe('1259');
    await mouse.click(x - 8, y);
    await keyboard.type('3');
    expect(await amount.inputValue()).toBe('12539');
  });

  test('after a visit to another window, typing continues at the same place', async () => {
    const amount = fieldOf('مبلغ', 'Amount');
    await press(amount);
    await keyboard.type('75');
    await amount.evaluate(field => {
      for (const type of ['focusout', 'focusin'])
        field.dispatchEvent(new FocusEvent(type, { bubbles: true }));
    });
    await press(amount);
    await keyboard.type('0');
    expect(await amount.inputValue()).toBe('750');
  });

  test('a click on a number that has the focus, and a double click on a part of a day, select it whole', async () => {
    const amount = fieldOf('مبلغ', 'Amount');
    await tabInto(amount);
    const digits = await endOfText(amount);
    await mouse.click(digits.x - 8, digits.y);
    await keyboard.type('75');
    expect(await amount.inputValue()).toBe('75');

    const day = fieldOf('تاريخ', 'Date');
    const date = await endOfText(day);
    await mouse.dblclick(date.x - 8, date.y);
    await keyboard.type('16');
    expect(await day.inputValue()).toBe('16');
  });

  test('the Tab key leads from a day to its time, the arrow down to the calendar and back', async () => {
    const day = fieldOf('يقفل في', 'Closes at');
    await press(day);
    await keyboard.press('ArrowDown');
    await page.getByRole('dialog').waitFor();
    await keyboard.press('Escape');
    await expect.poll(() => day.evaluate(field => field === document.activeElement)).toBe(true);
    await keyboard.type('16102026');
    await keyboard.press('Tab');
    await keyboard.type('7'); // 19:00, since the start is at 17:00
    await page.getByText('2026-10-16T19:00').waitFor();
  });
});

test('Ctrl+Z changes no field without the focus, leads first to the one whose turn it is, and not behind a dialog', async () => {
  await open();
  const name = page.getByLabel('الاسم', { exact: true });
  const notes = page.getByLabel('ملاحظات', { exact: true });
  const seen = async () => [
    await name.inputValue(),
    await notes.inputValue(),
    await page.evaluate(() => document.activeElement?.closest('.field')?.querySelector('label')?.textContent),
  ];
  const stored = await name.inputValue();
  for (const [field, text] of [
    [name, '1'],
    [notes, '2'],
  ] as const) {
    await press(field);
    await keyboard.type(text);
  }
  const steps = [];
  for (const _ of ['its own', 'leads there', 'takes back']) {
    await keyboard.press('ControlOrMeta+Z');
    steps.push(await seen());
  }
  expect(steps).toEqual([
    [`${stored}1`, '', 'ملاحظات'],
    [`${stored}1`, '', expect.stringContaining('الاسم')],
    [stored, '', expect.stringContaining('الاسم')],
  ]);

  await keyboard.type('3');
  await press(page.getByRole('button', { name: 'نافذة' }));
  await page.getByRole('dialog').waitFor();
  await keyboard.press('ControlOrMeta+Z');
  expect(await name.inputValue()).toBe(`${stored}3`);
  expect(await page.evaluate(() => document.activeElement?.closest('[role=dialog]'))).not.toBeNull();
});
