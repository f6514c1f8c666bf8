import { and, eq, sql } from 'drizzle-orm';
import { type Database, getDb, schema } from '../../../db/client.ts';
import type { PermissionKey } from '../../../db/permission-catalog.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';
import { type Reason, refused } from '../reasons.ts';
import type { SessionContext } from './session.ts';
import { tenantIdFor } from './tenant.ts';

const { rolePermissions, user, userPermissions } = schema;

export class PermissionDeniedError extends Error {
  override readonly name = 'PermissionDeniedError';
  readonly code = 'PERMISSION_DENIED';
  readonly permissionKey: string;
  /** For the screens, which name the missing permissions. */
  readonly details: { permissionKeys: PermissionKey[] };

  constructor(permissionKeys: PermissionKey[]) {
    const permissionKey = permissionKeys.join(' OR ');
    super(`Permission required: ${permissionKey}`);
    this.permissionKey = permissionKey;
    this.details = { permissionKeys };
  }
}

/**
 * Comes first in every operation that changes something. A transaction can run it together with its first query, which
 * saves a round trip.
 */
export const requirePermission = (ctx: SessionContext, key: PermissionKey, db?: Database) =>
  requireAnyPermission(ctx, [key], db);

export async function hasPermission(ctx: SessionContext, key: PermissionKey, db?: Database) {
  const held = await loadEffectivePermissions(ctx, db);
  return held === 'all' || held.has(key);
}

export async function requireAnyPermission(ctx: SessionContext, keys: PermissionKey[] = [], db?: Database) {
  if (keys.length === 0) return;
  const held = await loadEffectivePermissions(ctx, db);
  if (held !== 'all' && !keys.some(key => held.has(key))) throw new PermissionDeniedError(keys);
}

/** Checks the role at the sign-in. A user who has got the right role since is told to sign in again. */
export async function requireRole(
  ctx: SessionContext,
  suits: (role: StaffRole) => boolean,
  reason: Reason,
  message: string,
) {
  if (suits(ctx.user.role)) return;
  const { role } = await loadAccess(ctx);
  throw refused(role && suits(role) ? 'sign_in_again' : reason, message);
}

export async function loadEffectivePermissions(ctx: SessionContext, db?: Database) {
  return (await loadAccess(ctx, db)).permissions;
}

const OWNER = { role: 'super_admin', permissions: 'all' } as const;

/** Read from the database for every check, so that changed permissions apply from the next operation on. */
export async function loadAccess(ctx: SessionContext, db?: Database) {
  // Nobody can demote or disable an owner.
  if (ctx.user.role === 'super_admin') return OWNER;

  const tenantId = tenantIdFor(ctx);
  const staff = await readStaff(db ?? getDb(), ctx.user.id, tenantId);
  if (!staff) return { role: null, permissions: new Set<string>() };
  const { role, keys } = staff;
  if (role === 'super_admin') return OWNER;
  return { role, permissions: new Set(tenantId ? keys : []) };
}

/** The role's grants with the user's own exceptions, in one statement, since every save waits for it. */
async function readStaff(db: Database, userId: string, tenantId: string | null) {
  const granted = db
    .select({ key: rolePermissions.permissionKey })
    .from(rolePermissions)
    .where(and(eq(rolePermissions.tenantId, user.tenantId), eq(rolePermissions.role, user.role)));
  const exceptions = (allowed: boolean) =>
    db
      .select({ key: userPermissions.permissionKey })
      .from(userPermissions)
      .where(and(eq(userPermissions.userId, userId), eq(userPermissions.allowed, allowed)));
  const [staff] = await db
    .select({
      role: user.role,
      keys: sql<string[]>`array(${granted} union ${exceptions(true)} except ${exceptions(false)})`,
    })
    .from(user)
    .where(and(eq(user.id, userId), user.isActive, tenantId ? eq(user.tenantId, tenantId) : undefined));
  return staff;
}
