import { expect, it } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';

const { ground, host } = await startCentre({ user: 'staff@alpha.test' });

it("tells the wording of the user's centre, with all its students counted", async () => {
  const switched = new Date('2026-02-03T04:05:06Z');
  const [{ id, created_at }] = await ground.database.query(
    `update tenants set vertical = 'academic', vertical_changed_at = $1, vertical_changed_count = 2
     where slug = 'alpha' returning id, created_at`,
    [switched],
  );
  await ground.database.query(
    `insert into students (tenant_id, full_name, archived_for_vertical_switch_at)
     values ($1, 'منى', null), ($1, 'علي', now()), ((select id from tenants where slug = 'beta'), 'هدى', null)`,
    [id],
  );
  expect(await host.call('tenants.getVertical')).toEqual({
    vertical: 'academic',
    changedAt: switched.toISOString(),
    changedCount: 2,
    studentCount: 2,
    tenantCreatedAt: created_at.toISOString(),
  });
});
