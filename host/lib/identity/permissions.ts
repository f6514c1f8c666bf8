import { and, eq, sql } from 'drizzle-orm';
import { type Database, getDb, schema } from '../../../db/client.ts';
import type { PermissionKey } from '../../../db/permission-catalog.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';
import { type Reason, refused } from '../reasons.ts';
import { type SessionContext, windowWording } from './session.ts';
import { tenantIdFor } from './tenant.ts';

const { rolePermissions, tenants, user, userPermissions } = schema;

export class PermissionDeniedError extends Error {
  override readonly name = 'PermissionDeniedError';
  readonly code = 'PERMISSION_DENIED';
  readonly permissionKey: string;
  /** The screens name what is missing. */
  readonly details: { permissionKeys: PermissionKey[] };

  constructor(permissionKeys: PermissionKey[]) {
    const permissionKey = permissionKeys.join(' OR ');
    super(`Permission required: ${permissionKey}`);
    this.permissionKey = permissionKey;
    this.details = { permissionKeys };
  }
}

/**
 * Refuses unless the user may do it. Every operation that changes something asks this first. A transaction can ask
 * it beside its first question: then it costs no round trip.
 */
export const requirePermission = (ctx: SessionContext, key: PermissionKey, db?: Database) =>
  requireAnyPermission(ctx, [key], db);

export async function hasPermission(ctx: SessionContext, key: PermissionKey, db?: Database) {
  const held = await loadEffectivePermissions(ctx, db);
  return held === 'all' || held.has(key);
}

/** Refuses unless the user may do one of them. */
export async function requireAnyPermission(ctx: SessionContext, keys: PermissionKey[] = [], db?: Database) {
  if (keys.length === 0) return;
  const { permissions: held, vertical } = await loadAccess(ctx, db);
  if (held !== 'all' && !keys.some(key => held.has(key))) throw new PermissionDeniedError(keys);
  // What the window shows has been hidden meanwhile, and what it saves would go among the other data.
  const shown = windowWording.getStore();
  if (shown && vertical && shown !== vertical)
    throw refused('wording_changed', 'The centre has switched its wording');
}

/**
 * Refuses by the role that the caller signed in with. One that he was given since holds from his next sign-in on, and
 * the refusal tells him so: the owner, who has just promoted him, couldn't help.
 */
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

const OWNER = { role: 'super_admin', permissions: 'all', vertical: undefined } as const;

/**
 * The user's role and what it allows in this moment. Read anew for every check, and from the database rather than
 * from the session, so that what an owner or administrator changes holds from the next operation on.
 */
export async function loadAccess(ctx: SessionContext, db?: Database) {
  // Nobody can demote or disable an owner.
  if (ctx.user.role === 'super_admin') return OWNER;

  const tenantId = tenantIdFor(ctx);
  const staff = await readStaff(db ?? getDb(), ctx.user.id, tenantId);
  if (!staff) return { role: null, permissions: new Set<string>() };
  const { role, keys, vertical } = staff;
  if (role === 'super_admin') return { ...OWNER, vertical };
  return { role, permissions: new Set(tenantId ? keys : []), vertical };
}

/** One statement, because every save waits for it: the role's grants, plus and minus the user's own exceptions. */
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
      vertical: tenants.vertical,
      keys: sql<string[]>`array(${granted} union ${exceptions(true)} except ${exceptions(false)})`,
    })
    .from(user)
    .leftJoin(tenants, eq(tenants.id, user.tenantId))
    .where(and(eq(user.id, userId), user.isActive, tenantId ? eq(user.tenantId, tenantId) : undefined));
  return staff;
}
