import type { Page } from 'playwright-core';
import type { Ground, Host } from '../../tests/support/ground.ts';
import { ALPHA } from '../sample/index.ts';
import { type Measure, median, middle, startNearHost } from './measure.ts';

const SEMESTERS = 10_000;

export const longList: Measure = async ground => {
  await ground.database.query(
    `insert into semesters (tenant_id, name, start_date, end_date)
     select $1, 'دورة مكثفة ' || n, date '2024-01-01' + n % 1000, date '2024-01-31' + n % 1000
     from generate_series(1, $2) n`,
    [ALPHA, SEMESTERS],
  );
  const host = await startNearHost(ground);
  const figures = { ...(await measureCalls(ground, host)), ...(await measurePage(ground, host)) };
  const { callMs, queryMs, rowsMs, queriedRowsMs, openMs, keystrokeMs } = figures;
  const lines = [
    `small call: ${callMs} ms (the same query without the host: ${queryMs}; aim: 0.5 apart)`,
    `reply of ${SEMESTERS} rows: ${rowsMs} ms (the same query without the host: ${queriedRowsMs})`,
    `page of ${SEMESTERS} semesters: ${openMs} ms (aim 400), a keystroke in its search ${keystrokeMs} ms (aim 50)`,
  ];
  return { figures, lines };
};

async function measureCalls({ database: { query } }: Ground, host: Host) {
  const [{ id }] = await query('select id from semesters limit 1');
  const list = `select * from semesters where tenant_id = $1 and status = 'active' order by start_date desc`;
  return {
    callMs: await median(2000, () => host.call('semesters.get', id)),
    queryMs: await median(2000, () => query('select * from semesters where id = $1', [id])),
    rowsMs: await median(20, () => host.call('semesters.list')),
    queriedRowsMs: await median(20, () => query(list, [ALPHA])),
  };
}

async function measurePage(ground: Ground, host: Host) {
  const page = await ground.openWindow(host);
  await page.getByRole('navigation').first().waitFor();
  const openings: number[] = [];
  const keystrokes: number[] = [];
  for (let i = 0; i < 10; i++) {
    openings.push(await timeToCards(page, { path: '#/semesters' }));
    await page.locator('main input[type=search]').focus();
    keystrokes.push(await timeToCards(page, { key: '7' }));
    await page.goto(`${host.origin}/#/support`);
    await page.getByRole('article').first().waitFor({ state: 'detached' });
  }
  await page.context().close();
  return { openMs: middle(openings), keystrokeMs: middle(keystrokes) };
}

/** From opening a path or pressing a key to the frame that shows other cards than before. */
function timeToCards(page: Page, action: { path?: string; key?: string }) {
  return page.evaluate(async ({ path, key }) => {
    const cards = () =>
      Array.from(document.querySelectorAll('main article'), card => card.textContent).join();
    const before = cards();
    const start = performance.now();
    if (path) location.hash = path;
    if (key) document.execCommand('insertText', false, key);
    while (!cards() || cards() === before) await new Promise(requestAnimationFrame);
    return performance.now() - start;
  }, action);
}
