import { and, eq } from 'drizzle-orm';
import { getDb, schema } from '../../../db/client.ts';
import type { PermissionKey } from './permission-catalog.ts';
import type { SessionContext } from './session.ts';
import { tenantIdFor } from './tenant.ts';

const { rolePermissions, user, userPermissions } = schema;

export class PermissionDeniedError extends Error {
  override readonly name = 'PermissionDeniedError';
  readonly code = 'PERMISSION_DENIED';
  readonly permissionKey: string;

  constructor(permissionKey: string) {
    super(`Permission required: ${permissionKey}`);
    this.permissionKey = permissionKey;
  }
}

/** Refuses unless the user may do it. Every operation that changes something asks this first. */
export async function requirePermission(ctx: SessionContext, key: PermissionKey) {
  if (!(await hasPermission(ctx, key))) throw new PermissionDeniedError(key);
}

export async function hasPermission(ctx: SessionContext, key: PermissionKey) {
  const held = await loadEffectivePermissions(ctx);
  return held === 'all' || held.has(key);
}

/** Refuses unless the user may do one of them. */
export async function requireAnyPermission(ctx: SessionContext, keys: PermissionKey[] = []) {
  if (keys.length === 0) return;
  const held = await loadEffectivePermissions(ctx);
  if (held !== 'all' && !keys.some(key => held.has(key))) throw new PermissionDeniedError(keys.join(' OR '));
}

export async function loadEffectivePermissions(ctx: SessionContext) {
  return (await loadAccess(ctx)).permissions;
}

const OWNER = { role: 'super_admin', permissions: 'all' } as const;

/**
 * The user's role and what it allows in this moment. Read anew for every check, and from the database rather than
 * from the session, so that what an owner or administrator changes holds from the next operation on.
 */
export async function loadAccess(ctx: SessionContext) {
  // Nobody can demote or disable an owner.
  if (ctx.user.role === 'super_admin') return OWNER;

  const db = getDb();
  const tenantId = tenantIdFor(ctx);
  const inCentre = tenantId ? eq(user.tenantId, tenantId) : undefined;
  const [staff] = await db
    .select({ role: user.role })
    .from(user)
    .where(and(eq(user.id, ctx.user.id), user.isActive, inCentre));
  if (!staff) return { role: null, permissions: new Set<string>() };
  if (staff.role === 'super_admin') return OWNER;
  if (!tenantId) return { role: staff.role, permissions: new Set<string>() };

  const [granted, overrides] = await Promise.all([
    db
      .select({ key: rolePermissions.permissionKey })
      .from(rolePermissions)
      .where(and(eq(rolePermissions.tenantId, tenantId), eq(rolePermissions.role, staff.role))),
    db
      .select({ key: userPermissions.permissionKey, allowed: userPermissions.allowed })
      .from(userPermissions)
      .where(eq(userPermissions.userId, ctx.user.id)),
  ]);
  const permissions = new Set(granted.map(({ key }) => key));
  for (const { key, allowed } of overrides) {
    if (allowed) permissions.add(key);
    else permissions.delete(key);
  }
  return { role: staff.role, permissions };
}
