/*
 * Stores the permissions that exist, those of each role per centre, and exceptions for single
 * users. A key has to be in `permissions` before it can be granted, and deleting it there removes
 * its grants.
 */
import { boolean, index, pgTable, primaryKey, text, uuid } from 'drizzle-orm/pg-core';
import { type StaffRole, user } from './auth.ts';
import { instant } from './columns.ts';
import { tenants } from './tenancy.ts';
import { tenantId } from './tenant-columns.ts';

export const permissions = pgTable('permissions', {
  key: text().primaryKey(),
  label: text().notNull(),
  description: text(),
  category: text().notNull(),
  createdAt: instant().defaultNow(),
});

const permissionKey = () =>
  text()
    .notNull()
    .references(() => permissions.key, { onDelete: 'cascade' });

/**
 * The row itself is the grant, so taking a permission away means deleting it.
 */
export const rolePermissions = pgTable(
  'role_permissions',
  {
    tenantId: tenantId(),
    role: text().$type<StaffRole>().notNull(),
    permissionKey: permissionKey(),
    createdAt: instant().defaultNow(),
  },
  t => [
    primaryKey({ columns: [t.tenantId, t.role, t.permissionKey] }),
    index('idx_role_permissions_tenant_role').on(t.tenantId, t.role),
  ],
);

/**
 * `allowed` lets a row deny as well as grant. The primary key leaves out the centre, so a user has
 * one row per permission overall.
 */
export const userPermissions = pgTable(
  'user_permissions',
  {
    userId: text()
      .notNull()
      .references(() => user.id, { onDelete: 'cascade' }),
    permissionKey: permissionKey(),
    tenantId: uuid().references(() => tenants.id, { onDelete: 'cascade' }),
    allowed: boolean().notNull(),
    createdAt: instant().defaultNow(),
  },
  t => [
    primaryKey({ columns: [t.userId, t.permissionKey] }),
    index('idx_user_permissions_tenant').on(t.tenantId),
  ],
);
