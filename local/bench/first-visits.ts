import type { Page } from 'playwright-core';
import { type Measure, median, middle, time } from './measure.ts';
import { fillThreeYears } from './third-year.ts';

const ROUNDS = 3;

/**
 * Takes 120 ms on a computer of today, and four times as long on an old one. In a frame, because slower styles of the
 * application would slow it down too, and the page would then be slowed less.
 */
const DRAW = `(() => {
  const frame = document.body.appendChild(document.createElement('iframe'));
  const { body } = frame.contentDocument;
  for (let i = 0; i < 20; i++) {
    body.innerHTML = '<p>مرحبا hello</p>'.repeat(300 + i);
    body.getBoundingClientRect();
  }
  frame.remove();
})()`;
const OLD_COMPUTER_MS = 4 * 120;

/** The long lists, each with what people can use in its first row. */
const FIRST_ROWS = {
  '/students': 'tbody a',
  '/booking-requests': 'tbody .btn-primary:enabled',
  '/bookings': 'article',
  '/attendance': 'li button[aria-pressed]',
  '/schedule': '.lesson-event',
};

/** The first visit of the day to each list, on an old computer with the database 50 ms away. */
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

  const lines = ['the first visit of the day in a third year'];
  for (const [path, firstRow] of Object.entries(FIRST_ROWS)) {
    const taken: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await host.restart();
      const page = await ground.openWindow(host, { path: '/support' });
      await page.locator('main h1').waitFor();
      await slowDown(page);
      taken.push(
        await time(async () => {
          await page.evaluate(`location.hash = '${path}'`);
          await page.waitForFunction(row => document.querySelector(row), `main ${firstRow}`); // looks at every frame
        }),
      );
      await page.context().close();
    }
    lines.push(`${path.padEnd(24)}${middle(taken)} ms (aim 2000)`);
  }
  return lines;
};

/** Until it draws like an old computer: the browser slows by more than it is told, and a virtual machine's speed varies. */
async function slowDown(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  let rate = 4;
  for (let tries = 0; tries < 20; tries++) {
    await devtools.send('Emulation.setCPUThrottlingRate', { rate });
    const slowness = (await median(3, () => page.evaluate(DRAW))) / OLD_COMPUTER_MS;
    if (Math.abs(slowness - 1) < 0.1) return;
    rate = Math.max(rate / slowness, 1);
  }
  throw new Error('This computer is too slow, or too busy, to measure a first visit');
}
