import type { Ground, Host } from '../../tests/support/ground.ts';
import { ALPHA } from '../sample/index.ts';
import { type Measure, median, startNearHost } from './measure.ts';
import { measurePages } from './page-times.ts';

const SEMESTERS = 10_000;

export const longList: Measure = async ground => {
  await ground.database.query(
    `insert into semesters (tenant_id, name, start_date, end_date)
     select $1, 'دورة مكثفة ' || n, date '2024-01-01' + n % 1000, date '2024-01-31' + n % 1000
     from generate_series(1, $2) n`,
    [ALPHA, SEMESTERS],
  );
  const host = await startNearHost(ground);
  const [page] = await measurePages(ground, host, ['/semesters'], '777');
  const { callMs, queryMs, rowsMs, queriedRowsMs } = await measureCalls(ground, host);
  return [
    `small call: ${callMs} ms (the same query without the host: ${queryMs}; aim: 0.5 apart)`,
    `reply of ${SEMESTERS} rows: ${rowsMs} ms (the same query without the host: ${queriedRowsMs})`,
    `page of ${SEMESTERS} semesters: ${page?.pageMs} ms (aim 400), a keystroke in its search ${page?.keystrokeMs} ms (aim 50)`,
  ];
};

async function measureCalls({ database: { query } }: Ground, host: Host) {
  const [{ id }] = await query('select id from semesters limit 1');
  const list = `select * from semesters where tenant_id = $1 and status = 'active' order by start_date desc`;
  return {
    callMs: await median(2000, () => host.call('semesters.get', id)),
    queryMs: await median(2000, () => query('select * from semesters where id = $1', [id])),
    rowsMs: await median(20, () => host.call('semesters.list')),
    queriedRowsMs: await median(20, () => query(list, [ALPHA])),
  };
}
