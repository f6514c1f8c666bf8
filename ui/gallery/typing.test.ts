import type { Locator } from 'playwright-core';
import { beforeEach, describe, expect, test } from 'vitest';
import { startGallery } from '../../tests/support/gallery.ts';

const { page, open } = await startGallery();
const { keyboard, mouse } = page;

/** Presses where a person does: anywhere in the field. */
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

  /** What is done to the field one after the other, and what it shows for it once it is left. */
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
    const phone = fieldOf('هاتف', 'Phone');
    await press(phone);
    await keyboard.type('7');
    expect(await phone.inputValue()).toMatch(/427$/);
  });

  test('a drag keeps the part that it selects, and a second click the caret that it puts', async () => {
    const amount = fieldOf('مبلغ', 'Amount');
    const { x, y, width, height } = await boxOf(amount);
    const middle = y + height / 2;
    const end = await page.evaluate(
      ([x, y]) => document.caretPositionFromPoint(x, y)?.getClientRect()?.x ?? 0,
      [x + width - 1, middle] as const,
    );
    await mouse.move(end, middle);
    await mouse.down();
    await mouse.move(end - 10, middle);
    await mouse.up();
    await keyboard.type('9');
    expect(await amount.inputValue()).toBe('1259');
    await mouse.click(end - 8, middle);
    await keyboard.type('3');
    expect(await amount.inputValue()).toBe('12539');
  });

  test('the Tab key leads from a day to its time, the arrow down to the calendar and back', async () => {
    const day = fieldOf('يفتح في', 'Opens at');
    await press(day);
    await keyboard.press('ArrowDown');
    await page.getByRole('dialog').waitFor();
    await keyboard.press('Escape');
    await expect.poll(() => day.evaluate(field => field === document.activeElement)).toBe(true);
    await keyboard.type('16102026');
    await keyboard.press('Tab');
    await keyboard.type('1800');
    await page.getByText('2026-10-16T18:00').waitFor();
  });
});
