/*
 * Stores the administrators of the platform with their roles, invitations, sessions and backup
 * codes, plus password reset tokens that are tied to an email address. Nothing here belongs to a
 * centre. Deleting an administrator deletes their sessions and codes, while deleting a role leaves
 * its users and invitations without one. Tokens and codes are stored as hashes, so they are looked
 * up by hashing the given value.
 */
import { boolean, index, pgTable, primaryKey, text, uuid } from 'drizzle-orm/pg-core';
import { createdAt, id, instant, updatedAt } from './columns.ts';

export const adminRoles = pgTable('admin_roles', {
  id: id(),
  name: text().notNull().unique(),
  description: text(),
  isPreset: boolean().notNull().default(false),
  createdAt: createdAt(),
  updatedAt: updatedAt(),
});

/**
 * `permissionKey` is plain text here, so it isn't checked against the `permissions` table.
 */
export const adminRolePermissions = pgTable(
  'admin_role_permissions',
  {
    roleId: uuid()
      .notNull()
      .references(() => adminRoles.id, { onDelete: 'cascade' }),
    permissionKey: text().notNull(),
  },
  t => [
    primaryKey({ columns: [t.roleId, t.permissionKey] }),
    index('idx_admin_role_permissions_role').on(t.roleId),
  ],
);

/**
 * Null both before a role is given and after the role was deleted.
 */
const optionalRoleId = () => uuid().references(() => adminRoles.id, { onDelete: 'set null' });

/**
 * The password columns may be null, which lets a row exist before a password is set. Setting
 * `status` to deactivated doesn't touch the sessions, which have a `revokedAt` of their own.
 */
export const adminUsers = pgTable(
  'admin_users',
  {
    id: id(),
    email: text().notNull().unique(),
    passwordHash: text(),
    passwordSalt: text(),
    displayName: text(),
    status: text().$type<'active' | 'invited' | 'deactivated'>().notNull().default('active'),
    isOwner: boolean().notNull().default(false),
    roleId: optionalRoleId(),
    totpSecret: text(),
    totpEnabled: boolean().notNull().default(false),
    totpVerifiedAt: instant(),
    lastLoginAt: instant(),
    lastLoginIp: text(),
    invitedBy: text(),
    invitedAt: instant(),
    acceptedAt: instant(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
    deactivatedAt: instant(),
  },
  t => [index('idx_admin_users_status').on(t.status), index('idx_admin_users_role').on(t.roleId)],
);

/**
 * The address isn't unique, so one person can have several invitations. Whether one is still open
 * depends on three columns: `acceptedAt`, `revokedAt` and `expiresAt`.
 */
export const adminInvites = pgTable(
  'admin_invites',
  {
    id: id(),
    email: text().notNull(),
    tokenHash: text().notNull().unique(),
    roleId: optionalRoleId(),
    invitedBy: text().notNull(),
    expiresAt: instant().notNull(),
    acceptedAt: instant(),
    revokedAt: instant(),
    createdAt: createdAt(),
  },
  t => [index('idx_admin_invites_email').on(t.email), index('idx_admin_invites_expires').on(t.expiresAt)],
);

const adminUserId = () =>
  uuid()
    .notNull()
    .references(() => adminUsers.id, { onDelete: 'cascade' });

/**
 * A session ends by its expiry or by `revokedAt`; the row stays in both cases until it is deleted.
 */
export const adminSessions = pgTable(
  'admin_sessions',
  {
    id: id(),
    adminUserId: adminUserId(),
    tokenHash: text().notNull().unique(),
    expiresAt: instant().notNull(),
    lastSeenAt: createdAt(),
    ipAddress: text(),
    userAgent: text(),
    revokedAt: instant(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_admin_sessions_user').on(t.adminUserId),
    index('idx_admin_sessions_expires').on(t.expiresAt),
  ],
);

/**
 * `usedAt` marks a spent code, and the row keeps its hash.
 */
export const adminBackupCodes = pgTable(
  'admin_backup_codes',
  {
    id: id(),
    adminUserId: adminUserId(),
    codeHash: text().notNull().unique(),
    usedAt: instant(),
    createdAt: createdAt(),
  },
  t => [index('idx_admin_backup_codes_user').on(t.adminUserId)],
);

/**
 * The address has no foreign key, so the row doesn't show whether an account exists.
 */
export const appPasswordResetTokens = pgTable(
  'app_password_reset_tokens',
  {
    id: id(),
    userEmail: text().notNull(),
    tokenHash: text().notNull().unique(),
    expiresAt: instant().notNull(),
    consumedAt: instant(),
    requestIp: text(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_app_password_reset_tokens_email').on(t.userEmail),
    index('idx_app_password_reset_tokens_expires').on(t.expiresAt),
  ],
);
