import { and, eq, inArray, lt, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, getDb, type StatementError, schema } from '../../../db/client.ts';
import {
  type GrantedRole,
  LEGACY_KEY_MAP,
  PERMISSION_CATALOG,
  type PermissionKey,
  ROLE_BACKFILLS,
  ROLE_DEFAULTS,
  STANDING_GRANTS,
} from '../../../db/permission-catalog.ts';
import { resolveActiveTenant } from './tenant.ts';

/*
 * The passes that fill the permission tables and keep them up to date, at every start and sign-in. Many
 * installations run them at once and without a lock: inserts leave the rows that exist alone, and all insert in
 * the same order, so that no two wait for each other.
 */

const { centerSettings, permissions, rolePermissions, tenants, userPermissions } = schema;

type Grant = typeof rolePermissions.$inferInsert;
type Override = typeof userPermissions.$inferInsert;

const RETIRED_KEYS = Object.keys(LEGACY_KEY_MAP);
const TOP_UP = 'role_defaults_topup_2026_10';
const TOP_UP_BEFORE = new Date('2026-10-05T00:00:00Z');

/**
 * Whether none of the passes below would change anything: on a distant database, a usual start or sign-in asks this
 * once in place of their round trips. What a pass looks for is restated here.
 */
export async function arePermissionsCurrent() {
  const tenantId = await resolveActiveTenant();
  if (!tenantId) return false;
  const due = grantRows(tenantId, STANDING_GRANTS);
  const list = (texts: string[]) => sql`${sql.param(texts)}::text[]`;
  const catalogue = list(PERMISSION_CATALOG.map(({ key }) => key));
  const retired = list(RETIRED_KEYS);
  const roles = list(due.map(({ role }) => role));
  const keys = list(due.map(({ permissionKey }) => permissionKey));

  const { rows } = await getDb().execute<{ isCurrent: boolean }>(sql`
    select not exists (select unnest(${catalogue}) except select key from permissions)
      and not exists (select from role_permissions where permission_key = any (${retired}))
      and not exists (select from user_permissions where permission_key = any (${retired}))
      and not (exists (select from permissions where key = any (${retired}))
        and has_table_privilege('permissions', 'delete'))
      and not exists (select * from unnest(${roles}, ${keys})
        except select role, permission_key from role_permissions where tenant_id = ${tenantId})
      and (exists (select from center_settings where tenant_id = ${tenantId} and key = ${TOP_UP})
        or not exists (select from tenants where id = ${tenantId} and created_at < ${TOP_UP_BEFORE.toISOString()}))
      as "isCurrent"`);
  return Boolean(rows[0]?.isCurrent);
}

/** Fills an empty database. */
export async function seedPermissionsIfEmpty() {
  const db = getDb();
  if (await db.$count(permissions)) return;
  console.log('[seed] permissions catalog is empty — auto-seeding...');
  const tenantId = await resolveActiveTenant();
  await insertCatalog(db);
  if (tenantId) await insertGrants(db, roleDefaultRows(tenantId));
  console.log(`[seed] permissions catalog seeded: ${PERMISSION_CATALOG.length} keys`);
}

/** Adds the keys that are new and replaces the retired ones, for every tenant of the database. */
export async function migratePermissionsCatalog() {
  const db = getDb();
  await insertCatalog(db);
  await replaceRetiredKeys(db);
  await removeRetiredKeys(db);
}

async function replaceRetiredKeys(db: Database) {
  const ofRole = inArray(rolePermissions.permissionKey, RETIRED_KEYS);
  const ofUser = inArray(userPermissions.permissionKey, RETIRED_KEYS);
  const [grants, overrides] = await Promise.all([
    db.select().from(rolePermissions).where(ofRole),
    db.select().from(userPermissions).where(ofUser),
  ]);
  if (!grants.length && !overrides.length) return;

  const found = `${grants.length} role assignments, ${overrides.length} user overrides`;
  console.log(`[migrate] upgrading legacy permission keys — ${found}`);
  await insertGrants(db, grants.flatMap(withSuccessors));
  await insertOverrides(db, overrides.flatMap(withSuccessors));
  await db.delete(rolePermissions).where(ofRole);
  await db.delete(userPermissions).where(ofUser);
  console.log('[migrate] permissions catalog upgraded');
}

function withSuccessors<R extends { permissionKey: string }>(row: R) {
  const successors = LEGACY_KEY_MAP[row.permissionKey] ?? [];
  return successors.map(permissionKey => ({ ...row, permissionKey, createdAt: undefined }));
}

/** A tenant's own login may not delete from the shared catalogue; what stays there does no harm. */
async function removeRetiredKeys(db: Database) {
  const retired = inArray(permissions.key, RETIRED_KEYS);
  if (!(await db.$count(permissions, retired))) return;
  try {
    await db.delete(permissions).where(retired);
  } catch (error) {
    if ((error as StatementError).code !== '42501') throw error;
    console.log('[migrate] legacy catalog rows not removed (no DELETE privilege on permissions); continuing');
  }
}

/** Gives a new tenant its defaults. One that has any grants keeps what its owner made of them. */
export async function seedTenantRoleDefaultsIfEmpty() {
  const tenantId = await resolveActiveTenant();
  if (!tenantId) return;
  const db = getDb();
  if (await db.$count(rolePermissions, eq(rolePermissions.tenantId, tenantId)))
    return topUpUnseededRoles(db, tenantId);
  await insertGrants(db, roleDefaultRows(tenantId));
  console.log(`[seed] default role grants seeded for tenant ${tenantId}`);
}

/** Older tenants can have roles that never got more than the standing grants: these get their defaults, once. */
async function topUpUnseededRoles(db: Database, tenantId: string) {
  const isOlder = and(eq(tenants.id, tenantId), lt(tenants.createdAt, TOP_UP_BEFORE));
  if (!(await db.$count(tenants, isOlder))) return;
  const isDone = and(eq(centerSettings.tenantId, tenantId), eq(centerSettings.key, TOP_UP));
  if (await db.$count(centerSettings, isDone)) return;

  const grants = await db.select().from(rolePermissions).where(eq(rolePermissions.tenantId, tenantId));
  for (const role of ['teacher', 'staff'] as const) {
    const standing: string[] = ROLE_BACKFILLS[role];
    const held = grants.filter(grant => grant.role === role);
    if (!held.length || !held.every(grant => standing.includes(grant.permissionKey))) continue;
    await insertGrants(db, grantRows(tenantId, { [role]: ROLE_DEFAULTS[role] }));
    console.log(`[seed] default grants restored for ${role} in tenant ${tenantId}`);
  }
  const value = { at: now().toISOString() };
  await db.insert(centerSettings).values({ tenantId, key: TOP_UP, value }).onConflictDoNothing();
}

export async function reconcileStandingGrants() {
  const tenantId = await resolveActiveTenant();
  if (tenantId) await insertGrants(getDb(), grantRows(tenantId, STANDING_GRANTS));
}

/** The passes of one tenant. Never fails: whoever signs in can work, if need be with yesterday's grants. */
export async function ensureTenantPermissions() {
  try {
    if (await arePermissionsCurrent()) return;
    await insertCatalog(getDb()); // a start without the database has left it as it was
    await seedTenantRoleDefaultsIfEmpty();
    await reconcileStandingGrants();
  } catch (error) {
    console.error('[seed] tenant permissions pass failed:', (error as Error).message);
  }
}

export const roleDefaultRows = (tenantId: string) => grantRows(tenantId, ROLE_DEFAULTS);

function grantRows(tenantId: string, grants: Partial<Record<GrantedRole, PermissionKey[]>>): Grant[] {
  return Object.entries(grants).flatMap(([role, keys]) =>
    keys.map(permissionKey => ({ tenantId, role: role as GrantedRole, permissionKey })),
  );
}

/** Keys that are newer than the database come with its next update: a centre's own login can't add them. */
async function insertCatalog(db: Database) {
  try {
    await db.insert(permissions).values(PERMISSION_CATALOG).onConflictDoNothing();
  } catch (error) {
    if ((error as StatementError).code !== '42501') throw error;
    console.log('[seed] the database does not know all permission keys of this version yet; continuing');
  }
}

async function insertGrants(db: Database, grants: Grant[]) {
  const rows = inOrder(await knownOf(db, grants), ({ tenantId, role, permissionKey }) => [
    tenantId,
    role,
    permissionKey,
  ]);
  if (rows.length) await db.insert(rolePermissions).values(rows).onConflictDoNothing();
}

async function insertOverrides(db: Database, overrides: Override[]) {
  const rows = inOrder(await knownOf(db, overrides), ({ userId, permissionKey }) => [userId, permissionKey]);
  if (rows.length) await db.insert(userPermissions).values(rows).onConflictDoNothing();
}

async function knownOf<R extends { permissionKey: string }>(db: Database, rows: R[]) {
  const known = new Set((await db.select({ key: permissions.key }).from(permissions)).map(({ key }) => key));
  return rows.filter(row => known.has(row.permissionKey));
}

function inOrder<R>(rows: R[], key: (row: R) => string[]) {
  const rank = (row: R) => key(row).join(' ');
  return rows.toSorted((a, b) => (rank(a) < rank(b) ? -1 : 1));
}
