import { expect, test } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';

const { ground, host } = await startCentre({ user: null });

test("what a user does is in the centre's log, and a log that can't be written stops nobody", async () => {
  await host.signIn('staff@alpha.test');
  const [entry] = await ground.database.query(
    'select a.*, t.slug from activity_log a join tenants t on t.id = a.tenant_id',
  );
  expect(entry).toMatchObject({
    slug: 'alpha',
    user_email: 'staff@alpha.test',
    action: 'auth.signin',
    description: 'staff@alpha.test signed in',
    resource_type: null,
    metadata: null,
  });

  await ground.database.query('alter table activity_log rename to activity_log_away');
  await host.signIn('staff@alpha.test');
  expect(host.log).toContain('[activity] failed to record: auth.signin');
  await ground.database.query('alter table activity_log_away rename to activity_log');
});

test('entries are kept for 30 days, whatever the clock of a desktop says', async () => {
  await ground.database.query(`
    delete from activity_log;
    insert into activity_log (tenant_id, action, description, created_at)
    select id, 'settings.update', age, now() - age::interval from tenants, unnest('{31 days,29 days}'::text[]) age`);
  await ground.setClock('2050-01-01');
  await host.restart({ env: { DATABASE_URL: ground.database.url } });
  await expect.poll(() => host.log).toContain('[activity] pruned 2 rows older than 30 days');
  expect(await ground.database.query('select description from activity_log')).toEqual([
    { description: '29 days' },
    { description: '29 days' },
  ]);
});
