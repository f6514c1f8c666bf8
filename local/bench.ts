import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { openPool } from '../db/connection.ts';
import { Handle } from '../db/handle.ts';
import { findBrowser, startBrowser } from '../host/desktop/browser.ts';
import { type Ground, type Host, startGround } from '../tests/support/ground.ts';
import { startDisplay } from './machine/display.ts';
import { fillCentre } from './sample/centre.ts';
import { ALPHA } from './sample/index.ts';

/** `npm run bench`: medians of what people wait for, each beside the least that it could take on this machine. */
const SEMESTERS = 10_000;

const ground = await startGround();
const display = await startDisplay();
Object.assign(process.env, display.settings);
// The host and its peer reach the database the same way: as its owner, without the relay in between.
const host = await ground.startHost({ env: { DATABASE_URL: ground.database.url, ...display.settings } });
await host.signIn('owner@alpha.test');

const measured = {
  ...(await measureCalls(ground, host)),
  ...(await measurePage(ground, host)),
  ...(await measureStart(host)),
};
await ground.stop();
display.stop();
print(measured);

async function measureCalls({ database }: Ground, host: Host) {
  const pool = openPool(database.url);
  await fillCentre(new Handle(pool), ALPHA, { semesters: SEMESTERS });
  await pool.query(`update semesters set status = 'active'`);
  const { rows } = await pool.query('select id from semesters limit 1');
  const one = [rows[0].id];
  const results = {
    callMs: await median(500, () => host.call('semesters.get', one[0])),
    queryMs: await median(500, () => pool.query('select * from semesters where id = $1', one)),
    rowsMs: await median(20, () => host.call('semesters.list')),
    queriedRowsMs: await median(20, () =>
      pool.query(
        `select * from semesters where tenant_id = $1 and status = 'active' order by start_date desc`,
        [ALPHA],
      ),
    ),
  };
  await pool.end();
  return results;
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
    await page.goto(`${host.origin}/#/`);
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

/** The real window, as on every morning: the user is signed in, and has chosen language and theme long ago. */
async function measureStart(host: Host) {
  const profile = join(host.userData, 'browser');
  const earlier = await chromium.launchPersistentContext(profile, { executablePath: findBrowser() });
  const page = earlier.pages()[0] ?? (await earlier.newPage());
  await page.goto(host.pageUrl);
  await page.evaluate(() => localStorage.setItem('morvelo_setup_complete', '1'));
  await earlier.close();

  const starts: number[] = [];
  const browserStarts: number[] = [];
  const memory: number[] = [];
  const blank = join(host.userData, 'blank');
  for (let i = 0; i < 5; i++) {
    await host.stop();
    starts.push(await time(() => host.restart({ env: { MORVELO_WINDOW: '' } })));
    memory.push(await memoryOf(host.pid));
    await host.stop();
    browserStarts.push(
      await time(async () => {
        const browser = await startBrowser({ name: 'blank', profile: blank });
        void browser.close();
      }),
    );
  }
  return { startMs: middle(starts), browserStartMs: middle(browserStarts), memoryMb: middle(memory) };
}

/** What a process and all that it started take, memory that they share counted once. */
async function memoryOf(root: number): Promise<number> {
  const read = (pid: number | string, file: string) =>
    readFile(`/proc/${pid}/${file}`, 'utf8').catch(() => '');
  const parents = new Map<number, number>();
  for (const pid of await readdir('/proc')) {
    const parent = /\) \S (\d+)/.exec(await read(pid, 'stat'))?.[1];
    if (parent) parents.set(Number(pid), Number(parent));
  }
  const isOurs = (pid = 0): boolean => pid === root || (pid > 1 && isOurs(parents.get(pid)));
  const sizes = [...parents.keys()].filter(isOurs).map(async pid => {
    return Number(/^Pss:\s+(\d+)/m.exec(await read(pid, 'smaps_rollup'))?.[1] ?? 0);
  });
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0) / 1024;
}

async function median(times: number, work: () => Promise<unknown>) {
  const taken: number[] = [];
  for (let i = 0; i < times; i++) taken.push(await time(work));
  return middle(taken);
}

async function time(work: () => Promise<unknown>) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

function middle(values: number[]) {
  return values.sort((a, b) => a - b)[values.length >> 1] ?? 0;
}

function print(values: Record<string, number>) {
  const rounded = Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, Number(value.toPrecision(3))]),
  );
  if (process.argv.includes('--json')) return console.log(JSON.stringify(rounded));
  const { startMs, browserStartMs, callMs, queryMs, rowsMs, queriedRowsMs, openMs, keystrokeMs, memoryMb } =
    rounded;
  console.log(`
first page after launch      ${startMs} ms (aim 1200; the browser alone: ${browserStartMs})
small call                   ${callMs} ms (the same query without the host: ${queryMs}; aim: 0.5 apart)
reply of ${SEMESTERS} rows         ${rowsMs} ms (the same query without the host: ${queriedRowsMs})
page of ${SEMESTERS} semesters     ${openMs} ms (aim 400), a keystroke in its search ${keystrokeMs} ms (aim 50)
memory of all processes      ${memoryMb} MB (aim 400)`);
}
