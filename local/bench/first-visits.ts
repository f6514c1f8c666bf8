import { type Measure, middle, time } from './measure.ts';
import { fillThreeYears } from './third-year.ts';

const ROUNDS = 3;
const SLOWED_BY = 4;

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
      const devtools = await page.context().newCDPSession(page);
      await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWED_BY });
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
