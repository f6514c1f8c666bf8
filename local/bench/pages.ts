import { fillCentre } from '../sample/centre.ts';
import { ALPHA } from '../sample/index.ts';
import { routeOf, samplePaths } from '../sample/paths.ts';
import { type Measure, startNearHost } from './measure.ts';
import { measurePages } from './page-times.ts';

/** With the database on this machine, and 50 ms away. */
export const pages: Measure = async ground => {
  await fillCentre(ground.database.db, ALPHA, 'large');
  await ground.database.query('analyze'); // a database in use does this by itself
  const paths = Object.values(await samplePaths(ground.database.query)).flat();

  const near = await measurePages(ground, await startNearHost(ground), paths);
  const farHost = await ground.startHost();
  await farHost.signIn('owner@alpha.test');
  ground.database.delay(50);
  const far = await measurePages(ground, farHost, paths);

  const row = (name: string, ...cells: (string | number | undefined)[]) =>
    name.padEnd(24) + cells.map(cell => String(cell ?? '').padStart(11)).join('');
  return [
    row('large centre, in ms', 'page', 'its calls', 'far page', 'its calls', 'keystroke'),
    ...near.map(({ path, pageMs, callsMs, keystrokeMs }, i) =>
      row(routeOf(path), pageMs, callsMs, far[i]?.pageMs, far[i]?.callsMs, keystrokeMs),
    ),
    row('aim', 300, '', 400, '', 50),
  ];
};
