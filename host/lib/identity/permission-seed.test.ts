import { isDeepStrictEqual } from 'node:util';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { resetPool } from '../../../db/client.ts';
import { PERMISSION_CATALOG, ROLE_DEFAULTS, STANDING_GRANTS } from '../../../db/permission-catalog.ts';
import { ALPHA, BETA } from '../../../local/sample/index.ts';
import { type Ground, startGround } from '../../../tests/support/ground.ts';
import {
  arePermissionsCurrent,
  ensureTenantPermissions,
  migratePermissionsCatalog,
  reconcileStandingGrants,
  seedTenantRoleDefaultsIfEmpty,
} from './permission-seed.ts';
import { setActiveTenant } from './tenant.ts';

const TABLES = ['permissions', 'role_permissions', 'user_permissions', 'center_settings'];
const { admin, moderator, teacher, staff } = ROLE_DEFAULTS;
const STANDING = {
  admin: admin.length,
  moderator: moderator.length,
  teacher: STANDING_GRANTS.teacher.length,
  staff: STANDING_GRANTS.staff.length,
};
const DEFAULTS = {
  ...STANDING,
  teacher: new Set([...teacher, ...STANDING_GRANTS.teacher]).size,
  staff: new Set([...staff, ...STANDING_GRANTS.staff]).size,
};

let ground: Ground;
let query: Ground['database']['query'];

beforeAll(async () => {
  ground = await startGround({ ownLogins: true });
  query = ground.database.query;
});
afterAll(() => ground?.stop());

test('two installations that start together fill an empty database once', async () => {
  await query('truncate permissions cascade');
  const env = { TENANT_ID: ALPHA, DATABASE_URL: ground.database.url };
  const hosts = await Promise.all([ground.startHost({ env }), ground.startHost({ env })]);
  for (const { log } of hosts) expect(log).not.toMatch(/failed|error/i);
  expect(await query('select count(*)::int as keys from permissions')).toEqual([
    { keys: PERMISSION_CATALOG.length },
  ]);
  expect(countByRole(await grantsOf(ALPHA))).toEqual(DEFAULTS);
});

describe.each(['the shared login', "the centre's own login"])('through %s', login => {
  beforeAll(async () => {
    process.env.DATABASE_URL =
      login === 'the shared login'
        ? ground.database.url
        : await ground.control.databaseUrlOf('owner@alpha.test');
    setActiveTenant(ALPHA, 'Alpha');
  });
  afterAll(resetPool);

  test.each([
    ['a new centre', '2027-01-01', [], DEFAULTS],
    [
      "an owner's own choice",
      '2027-01-01',
      ['teacher students.edit', 'admin groups.view'],
      { ...STANDING, teacher: STANDING.teacher + 1 },
    ],
    [
      'an old centre whose teachers never got their defaults',
      '2026-10-04',
      ['teacher exams.view', 'teacher banks.view', 'staff exams.view', 'staff students.view'],
      { ...STANDING, teacher: DEFAULTS.teacher, staff: STANDING.staff + 1 },
    ],
    [
      'the same in a newer centre',
      '2026-10-05T00:00Z',
      ['teacher exams.view', 'teacher banks.view'],
      STANDING,
    ],
    [
      'retired keys',
      '2027-01-01',
      ['staff users.write', 'staff forms.edit'],
      { ...STANDING, staff: STANDING.staff + 4 },
    ],
  ])('grants are completed: %s', async (_, createdAt, grants, counts) => {
    await startFrom(ALPHA, grants, createdAt);
    await upgrade();
    const completed = await grantsOf(ALPHA);
    expect(countByRole(completed)).toEqual(counts);

    // Permissions that the owner removes afterwards stay removed, except standing grants.
    const defaults = `permission_key in ('students.view', 'exams.view')`;
    await query(`delete from role_permissions where role in ('teacher', 'staff') and ${defaults}`);
    await upgrade();
    expect(await grantsOf(ALPHA)).toEqual(
      completed.filter(grant => !/^(teacher|staff) students.view/.test(grant)),
    );
  });

  test('the successors of a denied key are denied, unless the user has them already', async () => {
    await startFrom(ALPHA, ['admin bookings.manage', 'admin bookings.view']);
    await query(`insert into user_permissions (user_id, tenant_id, permission_key, allowed)
      select id, tenant_id, key, key = 'bookings.view' from "user", unnest('{bookings.manage,bookings.view}'::text[]) key
      where email = 'staff@alpha.test'`);
    await upgrade();
    expect(
      await query('select tenant_id, permission_key, allowed from user_permissions order by permission_key'),
    ).toEqual(
      ['create', 'delete', 'edit', 'view'].map(action => ({
        tenant_id: ALPHA,
        permission_key: `bookings.${action}`,
        allowed: action === 'view',
      })),
    );
  });
});

test('a start runs the passes whenever any of them has something to do', async () => {
  process.env.DATABASE_URL = ground.database.url;
  setActiveTenant(ALPHA, 'Alpha');
  await startFrom(ALPHA, ['teacher exams.view'], '2026-10-04');
  await upgrade();
  const retiredKey = `insert into permissions (key, label, category) values ('users.write', 'Old', 'old');`;
  for (const outdated of [
    `delete from permissions where key = 'students.edit'`,
    retiredKey,
    `${retiredKey} insert into role_permissions values ('${BETA}', 'staff', 'users.write')`,
    `${retiredKey} insert into user_permissions (user_id, permission_key, allowed) select id, 'users.write', true from "user" limit 1`,
    `delete from role_permissions where role = 'moderator' and permission_key = 'students.edit'`,
    `delete from role_permissions where role = 'teacher' and permission_key = 'exams.view'`,
    'delete from center_settings',
  ]) {
    await query(outdated);
    expect(await arePermissionsCurrent(), outdated).toBe(false);
    await upgrade();
  }
  resetPool();
});

test('a version with newer keys than the database goes on without them', async () => {
  process.env.DATABASE_URL = await ground.control.databaseUrlOf('owner@alpha.test');
  setActiveTenant(ALPHA, 'Alpha');
  await startFrom(ALPHA, []);
  await query(
    'insert into permissions (key, label, category) select key, key, key from unnest($1::text[]) key',
    [PERMISSION_CATALOG.slice(1).map(({ key }) => key)],
  );
  await query(
    'create policy older on permissions as restrictive for insert with check (key <> $$page.dashboard.view$$)',
  );
  await ensureTenantPermissions();
  expect(countByRole(await grantsOf(ALPHA))).toEqual({
    admin: DEFAULTS.admin - 1,
    moderator: DEFAULTS.moderator - 1,
    teacher: DEFAULTS.teacher - 1,
    staff: DEFAULTS.staff - 1,
  });
  await query('drop policy older on permissions');
  resetPool();
});

test('the retired keys of all centres are replaced, each in its own', async () => {
  process.env.DATABASE_URL = ground.database.url;
  await startFrom(BETA, ['staff users.write']);
  await migratePermissionsCatalog();
  expect(await grantsOf(BETA)).toEqual(
    ['create', 'delete', 'edit', 'view'].map(action => `staff users.${action}`),
  );
  expect(await grantsOf(ALPHA)).toEqual([]);
  expect(await query(`select key from permissions where key = 'users.write'`)).toEqual([]);
  resetPool();
});

/** Runs all steps, and checks that `arePermissionsCurrent` was right about whether they are needed. */
async function upgrade() {
  const read = () => Promise.all(TABLES.map(table => query(`select * from ${table} order by ${table}`)));
  const before = await read();
  const isCurrent = await arePermissionsCurrent();
  await migratePermissionsCatalog();
  await seedTenantRoleDefaultsIfEmpty();
  await reconcileStandingGrants();
  expect(isCurrent).toBe(isDeepStrictEqual(await read(), before));
  expect(await arePermissionsCurrent()).toBe(true);
}

/** Stores the grants of an earlier version, given as `role key`. */
async function startFrom(tenantId: string, grants: string[], createdAt = '2027-01-01') {
  await query(`truncate ${TABLES}`);
  await query('update tenants set created_at = $1', [createdAt]);
  for (const [role, key] of grants.map(grant => grant.split(' '))) {
    await query('insert into permissions (key, label, category) values ($1, $1, $1) on conflict do nothing', [
      key,
    ]);
    await query('insert into role_permissions (tenant_id, role, permission_key) values ($1, $2, $3)', [
      tenantId,
      role,
      key,
    ]);
  }
}

async function grantsOf(tenantId: string): Promise<string[]> {
  const rows = await query('select role, permission_key from role_permissions where tenant_id = $1', [
    tenantId,
  ]);
  return rows.map(row => `${row.role} ${row.permission_key}`).sort();
}

function countByRole(grants: string[]) {
  const counts: Record<string, number> = {};
  for (const [role = ''] of grants.map(grant => grant.split(' '))) counts[role] = (counts[role] ?? 0) + 1;
  return counts;
}
