import { expect, test } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';

const { host, api, query, hostOf } = await startCentre({ user: 'admin@alpha.test' });
const [beta, moderator] = await Promise.all([hostOf('owner@beta.test'), hostOf('moderator@alpha.test')]);

await query('delete from activity_log');
await query(`insert into activity_log (tenant_id, action, description, created_at)
  select id, case when n % 10 = 0 then 'user.create' else 'student.create' end, n, now() - n * interval '1 minute'
  from tenants, generate_series(1, 210) n where slug = 'alpha'`);

test.each([
  [{}, 50, '1', 210],
  [{ limit: 'many', offset: -10 }, 50, '1', 210],
  [{ limit: -5, offset: 3 }, 1, '4', 210],
  [{ limit: 500 }, 200, '1', 210],
  [{ limit: 2.5, offset: 1e30 }, 0, undefined, 210],
  [{ action: 'user.create' }, 21, '10', 21],
  [{ action: 'user.' }, 0, undefined, 0],
])('the log is paged newest first: %j', async (asked, length, first, total) => {
  const page = await host.call('activity.list', asked);
  expect([page.rows.length, page.rows[0]?.description, page.total]).toEqual([length, first, total]);
});

test('the recent entries are ten, and at most fifty', async () => {
  expect(await api.activity.listRecent()).toHaveLength(10);
  expect(await api.activity.listRecent({ limit: 80 })).toHaveLength(50);
});

test('only the centre’s own owner and administrators read it', async () => {
  expect(await beta.api.activity.list()).toEqual({ rows: [], total: 0 });
  expect(await beta.api.activity.listRecent()).toEqual([]);
  const refused = { message: 'You do not have permission to view activity log' };
  await expect(moderator.api.activity.list()).rejects.toMatchObject(refused);
  await expect(moderator.api.activity.listRecent()).rejects.toMatchObject(refused);
});
