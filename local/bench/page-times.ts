import type { Page } from 'playwright-core';
import type { Ground, Host } from '../../tests/support/ground.ts';
import { visit, watchCalls } from '../../tests/support/visit.ts';
import { middle } from './measure.ts';

const ROUNDS = 3;

/** How long each page takes to load completely, and to show the result of a keystroke in its search. */
export async function measurePages(ground: Ground, host: Host, paths: string[], search = 'محمد ') {
  const page = await ground.openWindow(host, { path: '/profile' });
  await watchCalls(page);
  const results = [];
  for (const path of paths) {
    const visits = [];
    for (let round = 0; round < ROUNDS; round++) {
      await visit(page, path === '/profile' ? '/support' : '/profile');
      visits.push(await visit(page, path));
    }
    results.push({
      path,
      pageMs: middle(visits.map(({ pageMs }) => pageMs)),
      callsMs: middle(visits.map(({ callsMs }) => callsMs)),
      keystrokeMs: await measureKeystroke(page, path, search),
    });
  }
  await page.context().close();
  return results;
}

/** Undefined if the page has no search. */
async function measureKeystroke(page: Page, path: string, keys: string) {
  const search = page.locator('main input[type=search]').first();
  if (!(await search.isVisible())) return undefined;
  // A page may load more rows once it is searched. They must be there before the measured keystrokes.
  await search.fill('x');
  await visit(page, path);
  await search.fill('');
  const taken = await page.evaluate(async keys => {
    const times: number[] = [];
    for (const key of keys) {
      await new Promise(requestAnimationFrame);
      await new Promise(resolve => setTimeout(resolve));
      const start = performance.now();
      document.execCommand('insertText', false, key);
      await new Promise(requestAnimationFrame);
      await new Promise(resolve => setTimeout(resolve));
      times.push(performance.now() - start);
    }
    return times;
  }, keys);
  return Math.round(middle(taken));
}
