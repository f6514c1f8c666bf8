import { eq } from 'drizzle-orm';
import { readUuid } from '../../../common/uuid.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import { readText, removeFile, replaceFile } from '../../files.ts';
import { userFile } from '../installation/desktop.ts';
import { withPatience } from '../patience.ts';
import { refused } from '../reasons.ts';
import type { SessionUser } from './session.ts';

/*
 * An installation works for one centre. Its id is kept on the machine, because the login to the database is
 * fetched for it.
 */

let active: { id: string | null; name: string | null } = { id: null, name: null };
let goneTenantId: string | null = null;

export const getActiveTenantId = () => active.id;
export const getActiveTenantName = () => active.name;

export function setActiveTenant(id: string | null, name: string | null = null) {
  active = { id, name };
}

/** An installation that never had a sign-in can be bound by its settings. */
export const readKeptTenantId = () => readKeptFile() ?? readUuid(process.env.TENANT_ID ?? '');

const readKeptFile = () => readUuid(readText(userFile('tenant')) ?? '');

/** Answers the way back, for a sign-in that comes to nothing. */
export function keepTenantId(id: string) {
  const before = readKeptFile();
  if (before !== id) replaceFile(userFile('tenant'), id);
  return () => (before ? replaceFile(userFile('tenant'), before) : removeFile(userFile('tenant')));
}

/** The one centre whose users may sign in here; null when any may. */
export function boundTenantId() {
  const kept = readKeptTenantId();
  return active.id ?? (kept === goneTenantId ? null : kept);
}

export function isOfOtherTenant({ tenantId }: Pick<SessionUser, 'tenantId'>) {
  const bound = boundTenantId();
  return Boolean(bound && tenantId && tenantId !== bound);
}

/** A centre that the database can't be asked about counts as well: its lists fill once the line is back. */
export async function resolveActiveTenant() {
  if (active.id) return active.id;
  const id = readKeptTenantId();
  if (!id) {
    console.log('[tenant] no tenant is bound to this installation');
    return null;
  }
  const name = await findTenantName(id);
  if (name === null) {
    console.warn('[tenant] the tenant of this installation does not exist:', id);
    goneTenantId = id;
    return null;
  }
  setActiveTenant(id, name);
  if (name !== undefined) keepTenantId(id);
  console.log(`[tenant] ${name ?? 'a tenant that the database could not name'} (${id})`);
  return id;
}

/** Null when there is no such centre, undefined while the database doesn't tell. */
export async function findTenantName(id: string) {
  const { tenants } = schema;
  try {
    const found = await withPatience(
      getDb().select({ name: tenants.name }).from(tenants).where(eq(tenants.id, id)).execute(),
    );
    return found && (found[0]?.name ?? null);
  } catch (error) {
    console.warn('[tenant] the tenant could not be read:', (error as Error).message);
    return undefined;
  }
}

/** Undefined for no centre. */
export async function readVertical(tenantId: string | null, db?: Database) {
  if (!tenantId) return undefined;
  const { tenants } = schema;
  const [tenant] = await (db ?? getDb())
    .select({ vertical: tenants.vertical })
    .from(tenants)
    .where(eq(tenants.id, tenantId));
  return tenant?.vertical;
}

/** Whom an operation works for: its session, or null in a public one, which serves the installation's centre. */
export type Caller = { user?: Pick<SessionUser, 'tenantId'> | null } | null;

/** The tenant that an operation works for: the signed-in user's, else the installation's. */
export function tenantIdFor(ctx?: Caller) {
  return ctx?.user?.tenantId || getActiveTenantId();
}

/**
 * For what is read without a sign-in: where no centre is bound yet there is nothing to find, and often no login to
 * the database either.
 */
export async function readOfCentre<T>(ctx: Caller, read: (db: Database) => Promise<T>, nothing: NoInfer<T>) {
  return tenantIdFor(ctx) ? read(getDb()) : nothing;
}

/** The same, for operations that can do nothing without one. */
export function requireTenant(ctx?: Caller) {
  const tenantId = tenantIdFor(ctx);
  if (!tenantId) throw refused('no_tenant', 'No active tenant');
  return tenantId;
}

/** Refuses a row that an id from the screens has led to, unless it belongs to the caller's tenant. */
export function assertTenantOwns<T extends { tenantId: string | null }>(
  ctx: Caller,
  row: T | null | undefined,
  label = 'resource',
): asserts row is T {
  const tenantId = tenantIdFor(ctx);
  if (!row || !tenantId) throw refused('gone', `${label} not found`);
  if (row.tenantId !== tenantId) throw refused('gone', `${label} does not belong to your tenant`);
}
