import { eq } from 'drizzle-orm';
import { readUuid } from '../../../common/uuid.ts';
import { type Database, getDb, schema } from '../../../db/client.ts';
import { readText, replaceFile } from '../../files.ts';
import { userFile } from '../installation/desktop.ts';
import { withPatience } from '../patience.ts';
import { refused } from '../reasons.ts';
import type { SessionUser } from './session.ts';

/* An installation works for one centre. The centre's id is stored on the computer: the database login depends on it. */

let active: { id: string | null; name: string | null } = { id: null, name: null };
let goneTenantId: string | null = null;

export const getActiveTenantId = () => active.id;
export const getActiveTenantName = () => active.name;

export function setActiveTenant(id: string | null, name: string | null = null) {
  active = { id, name };
}

/** Before the first sign-in, the settings can name the centre. */
export const readKeptTenantId = () => readKeptFile() ?? readUuid(process.env.TENANT_ID ?? '');

const readKeptFile = () => readUuid(readText(userFile('tenant')) ?? '');

export function keepTenantId(id: string) {
  if (readKeptFile() !== id) replaceFile(userFile('tenant'), id);
}

/** The only centre whose users may sign in here; null if those of all centres may. */
export function boundTenantId() {
  const kept = readKeptTenantId();
  return active.id ?? (kept === goneTenantId ? null : kept);
}

export function isOfOtherTenant({ tenantId }: Pick<SessionUser, 'tenantId'>) {
  const bound = boundTenantId();
  return Boolean(bound && tenantId && tenantId !== bound);
}

/** Without a database connection, the centre is assumed to exist: its lists load when the connection is back. */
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

/** Null if there is no such centre; undefined if the database doesn't answer. */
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

export async function readVertical(tenantId: string | null, db: Database = getDb()) {
  if (!tenantId) return undefined;
  const { tenants } = schema;
  const [tenant] = await db
    .select({ vertical: tenants.vertical })
    .from(tenants)
    .where(eq(tenants.id, tenantId));
  return tenant?.vertical;
}

/** An operation's session; null for public operations, which work for the installation's centre. */
export type Caller = { user?: Pick<SessionUser, 'tenantId'> | null } | null;

export function tenantIdFor(ctx?: Caller) {
  return ctx?.user?.tenantId || getActiveTenantId();
}

/** Returns `nothing` while the installation has no centre, since it may have no database login then either. */
export async function readOfCentre<T>(ctx: Caller, read: (db: Database) => Promise<T>, nothing: NoInfer<T>) {
  return tenantIdFor(ctx) ? read(getDb()) : nothing;
}

export function requireTenant(ctx?: Caller) {
  const tenantId = tenantIdFor(ctx);
  if (!tenantId) throw refused('no_tenant', 'No active tenant');
  return tenantId;
}

/** For rows that were found by an id from the screens. */
export function assertTenantOwns<T extends { tenantId: string | null }>(
  ctx: Caller,
  row: T | null | undefined,
  label = 'resource',
): asserts row is T {
  const tenantId = tenantIdFor(ctx);
  if (!row || !tenantId) throw refused('gone', `${label} not found`);
  if (row.tenantId !== tenantId) throw refused('gone', `${label} does not belong to your tenant`);
}
