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
 * Fills the permission tables and keeps them up to date, at every start and sign-in. Many installations do this at once
 * and without a lock: they skip existing rows, and insert in the same order, which prevents deadlocks.
 */

const { centerSettings, permissions, rolePermissions, tenants, userPermissions } = schema;

type Grant = typeof rolePermissions.$inferInsert;
type Override = typeof userPermissions.$inferInsert;

const RETIRED_KEYS = Object.keys(LEGACY_KEY_MAP);
const TOP_UP = 'role_defaults_topup_2026_10';
const TOP_UP_BEFORE = new Date('2026-10-05T00:00:00Z');

/**
 * True if the functions below have nothing to change: at most starts, this one query replaces theirs. It repeats their
 * conditions, so change both.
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

export async function seedPermissionsIfEmpty() {
  const db = getDb();
  if (await db.$count(permissions)) return;
  console.log('[seed] permissions catalog is empty — auto-seeding...');
  const tenantId = await resolveActiveTenant();
  await insertCatalog(db);
  if (tenantId) await insertGrants(db, roleDefaultRows(tenantId));
  console.log(`[seed] permissions catalog seeded: ${PERMISSION_CATALOG.length} keys`);
}

/** For all centres of the database. */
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

/** A centre's own login may not delete from the shared catalogue. Retired keys do no harm there. */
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

/** A centre that has any grants keeps them, since its owner may have chosen them. */
export async function seedTenantRoleDefaultsIfEmpty() {
  const tenantId = await resolveActiveTenant();
  if (!tenantId) return;
  const db = getDb();
  if (await db.$count(rolePermissions, eq(rolePermissions.tenantId, tenantId)))
    return topUpUnseededRoles(db, tenantId);
  await insertGrants(db, roleDefaultRows(tenantId));
  console.log(`[seed] default role grants seeded for tenant ${tenantId}`);
}

/** In older centres, a role may have only the standing grants. It then gets its defaults, once. */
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

/** Never fails, so that the user can sign in: he can work with the stored permissions. */
export async function ensureTenantPermissions() {
  try {
    if (await arePermissionsCurrent()) return;
    await insertCatalog(getDb()); // not done at the start if there was no database connection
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

/** A centre's own login may not add keys: they come with the database's next update. */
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
