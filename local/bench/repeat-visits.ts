import { visit, watchCalls } from '../../tests/support/visit.ts';
import { fillCentre } from '../sample/centre.ts';
import { ALPHA } from '../sample/index.ts';
import { type Measure, middle } from './measure.ts';

const PATHS = ['/students', '/attendance', '/booking-requests'];

/** On a line that many centres have: 8 Mbit/s, and the database 50 ms away. */
export const repeatVisits: Measure = async ground => {
  await fillCentre(ground.database.db, ALPHA, 'large');
  await ground.database.query('analyze');
  const host = await ground.startHost();
  await host.signIn('owner@alpha.test');
  ground.database.delay(50);
  ground.database.throttle(8);

  const page = await ground.openWindow(host, { path: '/profile' });
  await watchCalls(page);
  const times: number[] = [];
  const lines = ['first and repeated visits at 8 Mbit/s'];
  for (const path of PATHS) {
    const first = await visit(page, path);
    const repeated: number[] = [];
    for (let i = 0; i < 3; i++) {
      await visit(page, '/profile');
      repeated.push((await visit(page, path)).pageMs);
    }
    times.push(middle(repeated));
    lines.push(`${path.padEnd(24)}${first.pageMs} ms, then ${middle(repeated)} ms (aim 1000)`);
  }
  return { figures: { repeatVisitMs: Math.max(...times) }, lines };
};
