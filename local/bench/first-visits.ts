import type { Page } from 'playwright-core';
import { type Measure, middle } from './measure.ts';
import { fillThreeYears } from './third-year.ts';

const ROUNDS = 3;
const SLOWED_BY = 4;

/** The pages with the most data, and the first thing in each that can be clicked. */
const FIRST_ROWS = {
  '/': '.dashboard-list a',
  '/students': 'tbody a',
  '/attendance': 'li button[aria-pressed]',
  '/booking-requests': 'tbody .btn-primary:enabled',
  '/bookings': 'article',
  '/schedule': '.lesson-event',
};

/** A centre in its third year, with an old computer, a line of 8 Mbit/s and the database 50 ms away. */
export const firstVisits: Measure = async ground => {
  await fillThreeYears(ground);
  await ground.database.query(
    `update attendance_sessions set status = 'open', closed_at = null
     where id in (select id from attendance_sessions order by started_at desc limit 3)`,
  );
  await ground.database.query('analyze');
  const host = await ground.startHost();
  await host.signIn('owner@alpha.test');
  ground.database.delay(50);
  ground.database.throttle(8);

  const figures: Record<string, number> = {};
  const lines = ['the first visit after a start, in a third year on an old computer'];
  for (const [path, firstRow] of Object.entries(FIRST_ROWS)) {
    const taken: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await host.restart();
      const page = await ground.openWindow(host, { path: '/support' });
      await page.locator('main h1').waitFor();
      await slowDown(page);
      taken.push(await page.evaluate(timeVisit, { path, firstRow }));
      await page.context().close();
    }
    figures[`first ${path}`] = middle(taken);
    lines.push(`${path.padEnd(24)}${middle(taken)} ms (aim 2000)`);
  }
  return { figures, lines };
};

async function slowDown(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWED_BY });
}

/** Until the frame after the one with the row, because it can't be clicked before. */
async function timeVisit({ path, firstRow }: { path: string; firstRow: string }) {
  const start = performance.now();
  location.hash = path;
  while (!document.querySelector(`main ${firstRow}`)) await new Promise(requestAnimationFrame);
  await new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn)));
  return performance.now() - start;
}
