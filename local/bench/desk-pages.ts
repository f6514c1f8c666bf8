import { fillCentre } from '../sample/centre.ts';
import { ALPHA } from '../sample/index.ts';
import { measureListPage } from './list-page.ts';
import { type Measure, startNearHost } from './measure.ts';

/** Each with a search that leaves some of its records, but not the first ones. */
const PAGES = { groups: 'الفيزياء', students: '777', bookings: '7777' };

export const deskPages: Measure = async ground => {
  await fillCentre(ground.database.db, ALPHA, 'large');
  await ground.database.query('analyze'); // as a database in use has long done by itself
  const host = await startNearHost(ground);
  const figures: Record<string, number> = {};
  const lines: string[] = [];
  for (const [name, search] of Object.entries(PAGES)) {
    const { openMs, wholeMs, keystrokeMs } = await measureListPage(ground, host, `/${name}`, search);
    Object.assign(figures, { [`${name}OpenMs`]: openMs, [`${name}KeystrokeMs`]: keystrokeMs });
    lines.push(
      `${name} of the large centre: ${openMs} ms (aim 600), whole after ${wholeMs} ms, a keystroke ${keystrokeMs} ms (aim 50)`,
    );
  }
  return { figures, lines };
};
