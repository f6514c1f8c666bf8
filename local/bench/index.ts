import { parseArgs } from 'node:util';
import { prepareGrounds } from '../../tests/support/global-setup.ts';
import { startGround } from '../../tests/support/ground.ts';
import { bookingReview } from './booking-review.ts';
import { calendarMonth } from './calendar-month.ts';
import { firstVisits } from './first-visits.ts';
import { idleSave } from './idle-save.ts';
import { importStudents } from './import.ts';
import { launch } from './launch.ts';
import { longList } from './long-list.ts';
import type { Measure } from './measure.ts';
import { pages } from './pages.ts';
import { repeatVisits } from './repeat-visits.ts';
import { settle } from './settle.ts';
import { thirdYear } from './third-year.ts';
import { trips } from './trips.ts';

/** `npm run bench` runs all; `-- idleSave` only the named ones. `-- --json` prints only the figures. */
const MEASURES: Record<string, Measure> = {
  launch,
  longList,
  pages,
  repeatVisits,
  idleSave,
  trips,
  bookingReview,
  settle,
  importStudents,
  calendarMonth,
  thirdYear,
  firstVisits,
};

const { values, positionals } = parseArgs({ allowPositionals: true, options: { json: { type: 'boolean' } } });
const server = await prepareGrounds();
process.env.TEST_POSTGRES_URL = server.url;

const all = {};
try {
  for (const name of positionals.length ? positionals : Object.keys(MEASURES)) {
    const measure = MEASURES[name];
    if (!measure) throw new Error(`The measures are: ${Object.keys(MEASURES).join(', ')}`);
    const ground = await startGround();
    const { figures, lines } = await measure(ground).finally(ground.stop);
    Object.assign(all, figures);
    if (!values.json) console.log(lines.join('\n'));
  }
} finally {
  await server.stop();
}
if (values.json) console.log(JSON.stringify(all));
