import { expect, onTestFinished, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { startScreens } from '../../../tests/support/centre.ts';

const { ground, make, query, page, open, button } = await startScreens();
await make.student({ fullName: 'سلمى عادل' });
const { id } = await make.student({ fullName: 'أحمد سمير' });
const result = (name: string) => page.getByRole('option', { name });

const search = (text: string) => page.getByRole('banner').getByRole('combobox').fill(text);

test('Enter opens a result for the typed text, not for the text before', async () => {
  await open('/profile');
  await search('سلمى');
  await result('سلمى عادل').waitFor();
  await search('احمد');
  await page.keyboard.press('Enter');
  await page.waitForURL(`**/#/students/${id}*`);
});

test('a mouse that trembles over the list chooses no other child', async () => {
  await make.student({ fullName: 'مريم أحمد سالم' });
  await open('/profile');
  await search('أحمد');
  const { x, y } = (await result('مريم أحمد سالم').boundingBox()) ?? expect.fail();
  await page.mouse.move(x + 20, y + 10);
  await page.keyboard.type(' س');
  await page.mouse.move(x + 20, y + 11);
  await page.keyboard.press('Enter');
  await page.waitForURL(`**/#/students/${id}*`);
});

test('without the database it says so instead of "no results", and Enter asks again', async () => {
  await open('/profile');
  onTestFinished(ground.database.resume);
  await search('س');
  ground.database.cut();
  await search('سمير');
  await result('الاتصال').waitFor();
  expect(await page.getByRole('option').count()).toBe(1);
  ground.database.resume();
  await page.keyboard.press('Enter');
  await page.waitForURL(`**/#/students/${id}*`);
});

test('a group or subject that was found is what its list shows, also when that page is open already', async () => {
  const subject = await make.subject({ name: 'رياضيات' });
  for (let n = 1; n <= 20; n++) await make.group({ name: `مجموعة ${n}`, subjectId: subject.id });
  await open('/profile');
  const shown = page.locator('main:not(.leaving)').getByRole('heading', { name: /^مجموعة \d/ });
  for (const name of ['مجموعة 17', 'مجموعة 9']) {
    await search(name);
    await result(name).click();
    await expect.poll(() => shown.first().innerText()).toBe(name);
  }

  const { id: branchId } = await make.row(schema.branches, { name: 'فرع سموحة' });
  await make.group({ name: 'مجموعة سموحة', branchId });
  const { id: home } = await make.row(schema.branches, { name: 'فرع المعادي' });
  await query('update groups set branch_id = $1 where branch_id is null', [home]);
  await open('/profile');
  await button('كل الفروع').click();
  await page.getByText('فرع المعادي').click();
  await search('سموحة');
  await result('مجموعة سموحة').click();
  await page.getByText('المجموعة في فرع تاني').waitFor();
  await page.getByRole('main').getByRole('button', { name: 'كل الفروع' }).click();
  await page.getByRole('heading', { name: 'مجموعة سموحة' }).waitFor();

  await search('رياض');
  await result('رياضيات').click();
  await expect.poll(() => page.getByRole('searchbox').inputValue()).toBe('رياضيات');
});

test('Ctrl+F leads to the search of the page, and is the browser’s over a form that has none', async () => {
  await open('/students');
  const search = page.getByRole('main').getByRole('searchbox');
  await search.fill('سلمى');
  const pressed = page.evaluateHandle(() => {
    const presses: KeyboardEvent[] = [];
    window.addEventListener('keydown', press => press.key === 'f' && presses.push(press));
    return presses;
  });
  const isOurs = async () => (await pressed).evaluate(presses => presses.pop()?.defaultPrevented);
  await button('إضافة طالب').click();
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('ControlOrMeta+f');
  expect(await isOurs()).toBe(false);
  await page.getByRole('dialog').getByRole('button', { name: 'إلغاء' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.keyboard.press('ControlOrMeta+f');
  expect(await isOurs()).toBe(true);
  await page.keyboard.type('احمد'); // in place of the old search
  expect(await search.inputValue()).toBe('احمد');
});
