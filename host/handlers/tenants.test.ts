import { expect, it } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';

const { ground, host, hostOf } = await startCentre({ user: 'staff@alpha.test' });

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

it('changes the slug for those who may, unless another centre has it', async () => {
  await expect(host.api.tenants.updateSlug('?')).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  const { tenants } = (await hostOf('owner@alpha.test')).api;
  await expect(tenants.updateSlug('api')).rejects.toMatchObject({ code: 'SLUG_RESERVED' });
  await expect(tenants.updateSlug('Beta')).rejects.toMatchObject({ code: 'SLUG_TAKEN' });
  expect(await tenants.updateSlug(' ALPHA ')).toEqual({ ok: true, slug: 'alpha', unchanged: true });
  expect(await tenants.updateSlug('El-Nour')).toEqual({ ok: true, slug: 'el-nour', unchanged: false });

  expect(await host.api.tenants.getCurrent()).toMatchObject({ slug: 'el-nour' });
  expect(
    await ground.database.query(`select metadata from activity_log where action = 'tenant.slug_changed'`),
  ).toEqual([{ metadata: { from: 'alpha', to: 'el-nour' } }]);
});
