import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { build, type PreviewServer, preview } from 'vite';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { launchBrowser } from '../../tests/support/browser.ts';

let folder: string;
let server: PreviewServer;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'gallery-'));
  await build({
    logLevel: 'warn',
    build: {
      outDir: folder,
      emptyOutDir: true,
      rolldownOptions: { input: join(import.meta.dirname, 'index.html') },
    },
  });
  server = await preview({ build: { outDir: folder }, preview: { port: 0 } });
  browser = await launchBrowser();
  page = await browser.newPage({
    reducedMotion: 'reduce',
    permissions: ['clipboard-read', 'clipboard-write'],
  });
  page.setDefaultTimeout(10_000); // less than a test's, so that a failure names what was waited for
});
afterAll(async () => {
  await browser.close();
  await server.close();
  await rm(folder, { recursive: true });
});

beforeEach(async () => {
  await page.goto(`${server.resolvedUrls?.local[0]}gallery/`);
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
const answered = (text: string) => page.locator('output', { hasText: text }).waitFor();
const focusIsOn = (text: string) =>
  expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe(text);

test.each([
  ['Enter', () => page.keyboard.press('Enter'), 'true'],
  ['the confirming button', () => button('تأكيد').click(), 'true'],
  ['the other button', () => button('إلغاء').click(), 'false'],
  ['Escape', () => page.keyboard.press('Escape'), 'false'],
  ['a click beside it', () => page.mouse.click(5, 5), 'false'],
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

test('a second question answers the first with no', async () => {
  const ask = page.locator('main').getByText('تأكيد', { exact: true });
  await ask.click();
  await ask.dispatchEvent('click');
  await answered('false');
  await page.keyboard.press('Enter');
  await answered('true');
});

test('a dialog outlives stray clicks and Escape, and its form is sent by Enter', async () => {
  const dialog = page.getByRole('dialog');
  await button('نافذة').click();
  await page.mouse.click(5, 5);
  await page.keyboard.press('Escape');
  await dialog.getByLabel('المبلغ').press('Enter');
  await dialog.waitFor({ state: 'detached' });

  await button('نافذة').click();
  await dialog.getByRole('button', { name: 'Close' }).click();
  await dialog.waitFor({ state: 'detached' });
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
  await page.clock.pauseAt('2026-10-12T09:00'); // or the time that the clicks take would count too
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

  await button('اختار التاريخ').press('Enter');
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

test('a typed day is taken in the ways people write it, and what is no day is dropped', async () => {
  const input = page.getByLabel('تاريخ', { exact: true });
  await input.fill('5/1/2027');
  await input.blur();
  expect(await input.inputValue()).toBe('2027-01-05');
  await input.fill('31/2/2027');
  await input.blur();
  expect(await input.inputValue()).toBe('');
});

test('only the paper is printed, once', async () => {
  const pdf = await page.pdf();
  expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1);
});
