import type { Page } from 'playwright-core';
import type { Ground, Host } from '../../tests/support/ground.ts';
import { middle, time } from './measure.ts';

const RECORDS = 'main article.record, main tbody tr';

/** How long a page takes to show its cards or rows, to fill in what follows them, and to answer the first keystroke in its search. */
export async function measureListPage(ground: Ground, host: Host, path: string, key = '7') {
  const page = await ground.openWindow(host, { path: '/profile' });
  await page.getByRole('navigation').first().waitFor();
  const openings: number[] = [];
  const wholes: number[] = [];
  const keystrokes: number[] = [];
  for (let i = 0; i < 10; i++) {
    const opening = await timeToRecords(page, { path });
    openings.push(opening);
    const rest = await time(() => page.waitForFunction(() => !document.querySelector('main .skeleton')));
    wholes.push(opening + rest);
    await page.locator('main input[type=search]').focus();
    keystrokes.push(await timeToRecords(page, { key }));
    await page.goto(`${host.origin}/#/profile`);
    await page.locator(RECORDS).first().waitFor({ state: 'detached' });
  }
  await page.context().close();
  return { openMs: middle(openings), wholeMs: middle(wholes), keystrokeMs: middle(keystrokes) };
}

/** From opening a path or pressing a key to the frame that shows other records than before. */
function timeToRecords(page: Page, action: { path?: string; key?: string }) {
  return page.evaluate(
    async ({ path, key, selector }) => {
      const records = () =>
        Array.from(document.querySelectorAll(selector), record => record.textContent).join();
      const before = records();
      const start = performance.now();
      if (path) location.hash = path;
      if (key) document.execCommand('insertText', false, key);
      while (!records() || records() === before) await new Promise(requestAnimationFrame);
      return performance.now() - start;
    },
    { ...action, selector: RECORDS },
  );
}
