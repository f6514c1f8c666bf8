import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { findBrowser, startBrowser } from '../../host/desktop/browser.ts';
import type { Ground, Host } from '../../tests/support/ground.ts';
import { startDisplay } from '../machine/display.ts';
import { fillCentre } from '../sample/centre.ts';
import { ALPHA } from '../sample/index.ts';
import { type Measure, middle, startNearHost, time } from './measure.ts';

export const launch: Measure = async ground => {
  await fillCentre(ground.database.db, ALPHA);
  const display = await startDisplay();
  Object.assign(process.env, display.settings);
  const host = await startNearHost(ground, { ...display.settings });
  const figures = await measureStart(host)
    .then(async near => ({ ...near, startFarMs: await measureFarStart(ground, host) }))
    .finally(display.stop);
  return [
    `first page after launch: ${figures.startMs} ms (aim 1200; the browser alone: ${figures.browserStartMs})`,
    `the same with the database 50 ms away: ${figures.startFarMs} ms (aim 1100)`,
    `memory of all processes: ${figures.memoryMb} MB (aim: 160 more than the browser alone, ${figures.browserMemoryMb})`,
  ];
};

/** The real window, in which the user has signed in and chosen language and theme before. */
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
  const browserMemory: number[] = [];
  const blank = join(host.userData, 'blank');
  for (let i = 0; i < 5; i++) {
    await host.stop();
    starts.push(await time(() => host.restart({ env: { MORVELO_WINDOW: '' } })));
    memory.push(await memoryOf(host.pid));
    await host.stop();
    const starting = startBrowser({ name: 'blank', profile: blank });
    browserStarts.push(await time(() => starting));
    const browser = await starting;
    const { processInfo } = (await browser.send('SystemInfo.getProcessInfo')) as { processInfo: Process[] };
    browserMemory.push(await memoryOf(processInfo.find(({ type }) => type === 'browser')?.id));
    await browser.close();
  }
  return {
    startMs: middle(starts),
    browserStartMs: middle(browserStarts),
    memoryMb: middle(memory),
    browserMemoryMb: middle(browserMemory),
  };
}

interface Process {
  id: number;
  type: string;
}

async function measureFarStart({ database }: Ground, host: Host) {
  await host.stop();
  // Without DATABASE_URL the host connects through the relay, whose address it gets from the control service.
  await host.restart({ env: { MORVELO_WINDOW: 'none', DATABASE_URL: '' } });
  await host.signIn('owner@alpha.test');
  database.delay(50);
  const starts: number[] = [];
  for (let i = 0; i < 5; i++) {
    await host.stop();
    starts.push(await time(() => host.restart({ env: { MORVELO_WINDOW: '' } })));
  }
  database.delay(0);
  return middle(starts);
}

/** In MB, with all processes that it started. Shared memory is counted once. */
async function memoryOf(root?: number): Promise<number> {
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
