import { and, eq } from 'drizzle-orm';
import { getDb, schema } from '../../db/client.ts';
import {
  type GrantedRole,
  HIDING_NOTHING,
  type PermissionKey,
  STANDING_GRANTS,
} from '../../db/permission-catalog.ts';
import { loadAccess } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { invalidValue } from '../lib/input.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ofTenant } from '../lib/rows.ts';

const { permissions, rolePermissions, tenants } = schema;

export const authzOperations = {
  /** The screens hide what isn't in this list. A single `*` stands for everything. */
  async getMine(ctx: SessionContext) {
    const { role, permissions: held } = await loadAccess(ctx);
    return { role, permissions: held === 'all' ? ['*'] : [...held] };
  },
};

export const permissionOperations = {
  async listAll(_ctx: SessionContext) {
    const rows = await getDb().select().from(permissions).orderBy(permissions.category);
    const roles = Object.keys(STANDING_GRANTS) as GrantedRole[];
    return rows.map(row => {
      const key = row.key as PermissionKey;
      const returnsTo = roles.filter(role => STANDING_GRANTS[role].includes(key));
      return { ...row, returnsTo, hidesNothing: HIDING_NOTHING.includes(key) };
    });
  },

  async listRolePermissions(ctx: SessionContext) {
    return getDb().select().from(rolePermissions).where(ofTenant(ctx, rolePermissions));
  },

  async setRolePermission(
    ctx: SessionContext,
    { role, permissionKey, granted }: { role: GrantedRole; permissionKey: PermissionKey; granted: boolean },
  ) {
    const tenantId = tenantOfOwner(ctx);
    if (typeof granted !== 'boolean') throw refused('invalid_value', 'granted must be true or false');
    const db = getDb();
    if (granted)
      await db.insert(rolePermissions).values({ tenantId, role, permissionKey }).onConflictDoNothing();
    else
      await db
        .delete(rolePermissions)
        .where(and(grantsOf(tenantId, role), eq(rolePermissions.permissionKey, permissionKey)));
    return { ok: true };
  },

  async saveRolePermissions(
    ctx: SessionContext,
    { role, permissionKeys }: { role: GrantedRole; permissionKeys: PermissionKey[] },
  ) {
    const tenantId = tenantOfOwner(ctx);
    // Anything else would act as an empty list, and remove all of the role's permissions.
    if (!Array.isArray(permissionKeys)) throw invalidValue('permissionKeys must be a list');
    await getDb().transaction(async db => {
      // One save at a time: two at once would leave a mixture of both.
      await db.select().from(tenants).where(eq(tenants.id, tenantId)).for('no key update');
      await db.delete(rolePermissions).where(grantsOf(tenantId, role));
      if (permissionKeys.length)
        await db
          .insert(rolePermissions)
          .values(permissionKeys.map(permissionKey => ({ tenantId, role, permissionKey })));
    });
    return { ok: true };
  },
};

export function registerPermissionHandlers() {
  register('authz', authzOperations);
  register('permissions', permissionOperations);
}

function tenantOfOwner(ctx: SessionContext) {
  if (ctx.user.role !== 'super_admin')
    throw refused('owner_only', 'Only super_admin can manage role permissions');
  return requireTenant(ctx);
}

function grantsOf(tenantId: string, role: GrantedRole) {
  return and(eq(rolePermissions.tenantId, tenantId), eq(rolePermissions.role, role));
}
