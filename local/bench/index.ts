import { prepareGrounds } from '../../tests/support/global-setup.ts';
import { startGround } from '../../tests/support/ground.ts';
import { firstVisits } from './first-visits.ts';
import { launch } from './launch.ts';
import { longList } from './long-list.ts';
import type { Measure } from './measure.ts';
import { pages } from './pages.ts';
import { thirdYear } from './third-year.ts';
import { trips } from './trips.ts';

/** `npm run bench` runs all; `-- trips` only the named ones. */
const MEASURES: Record<string, Measure> = { launch, longList, pages, trips, thirdYear, firstVisits };

const names = process.argv.slice(2);
const server = await prepareGrounds();
process.env.TEST_POSTGRES_URL = server.url;

try {
  for (const name of names.length ? names : Object.keys(MEASURES)) {
    const measure = MEASURES[name];
    if (!measure) throw new Error(`The measures are: ${Object.keys(MEASURES).join(', ')}`);
    const ground = await startGround();
    console.log((await measure(ground).finally(ground.stop)).join('\n'));
  }
} finally {
  await server.stop();
}
process.exit(); // closes the browser
