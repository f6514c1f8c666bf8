/*
 * Saves six students over a connection that is slow, silent or cut after the insert, and leaves
 * each form in a way picked at random. Once the connection is good again, the number of stored
 * rows has to agree with the messages on the screen.
 */
import { expect, test } from 'vitest';
import { createRandom } from '../local/sample/random.ts';
import { startScreens } from './support/centre.ts';

const { ground, page, open, query, dialog, button } = await startScreens();
const { database } = ground;

const LINES = [
  () => database.delay(1500),
  () => database.pause(),
  () => database.breakAt({ at: /insert into "students"/, loses: 'answer', forGood: true }),
];
const mark = dialog.getByRole('button', { name: 'Close' });
const WAYS = [
  async () => {},
  () => mark.click({ timeout: 3000 }).catch(() => {}), // the form may have closed by itself
  async () => {
    await page.keyboard.press('Control+K');
    await page.keyboard.type('المواد');
    await page.getByRole('option', { name: 'المواد' }).first().waitFor();
    await page.keyboard.press('Enter');
  },
];

/** How many students of this name may be stored, by the messages on the screen. Without a message, it must be one. */
async function expected() {
  const told = (await page.locator('[data-sonner-toast], .dialog-error').allInnerTexts()).join();
  // Checked first, because an uncertain save allows both outcomes, whatever other message is shown
  // beside it.
  if (told.includes('ممكن يكون اتحفظ')) return [0, 1];
  return /متحفظش|خطأ في الاتصال/.test(told) ? [0] : [1];
}

test('on a bad connection, a form is stored once or reported as lost, however it is left', async () => {
  const random = createRandom('bad line');
  for (let step = 0; step < 6; step++) {
    const name = `طالب ${step}`;
    await open('/students');
    await button('إضافة طالب').first().click();
    await dialog.getByLabel('الاسم بالكامل').fill(name);
    // The connection turns bad after the form has been filled in, so that loading the page isn't
    // affected.
    random.pick(LINES)?.();
    await button('حفظ').click();
    await random.pick(WAYS)?.();
    await page.waitForTimeout(random.int(0, 8000)); // how long the connection stays bad
    database.delay(0);
    database.resume();
    // Counts the rows and reads the messages anew at each poll, since either may still change
    // after the connection is back. The empty column list in the query is enough for counting.
    const isAsTold = async () => {
      const { length } = await query('select from students where full_name = $1', [name]);
      return (await expected()).includes(length);
    };
    await expect.poll(isAsTold, { message: name }).toBe(true);
  }
});
