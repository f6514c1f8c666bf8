import { boolean, index, pgTable, text, uuid } from 'drizzle-orm/pg-core';
import { createdAt, instant, updatedAt } from './columns.ts';
import { tenants } from './tenancy.ts';

export type StaffRole = 'super_admin' | 'admin' | 'moderator' | 'teacher' | 'staff';

export const user = pgTable(
  'user',
  {
    id: text().primaryKey(),
    email: text().notNull().unique(),
    emailVerified: boolean().notNull().default(false),
    name: text(),
    image: text(),
    role: text().$type<StaffRole>().notNull().default('admin'),
    isActive: boolean().notNull().default(true),
    tenantId: uuid().references(() => tenants.id, { onDelete: 'cascade' }),
    branchId: uuid(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [index('idx_user_tenant').on(t.tenantId)],
);

export type User = typeof user.$inferSelect;

const userId = () =>
  text()
    .notNull()
    .references(() => user.id, { onDelete: 'cascade' });

export const session = pgTable('session', {
  id: text().primaryKey(),
  expiresAt: instant().notNull(),
  token: text().notNull().unique(),
  ipAddress: text(),
  userAgent: text(),
  userId: userId(),
  createdAt: createdAt(),
  updatedAt: updatedAt(),
});

export const account = pgTable('account', {
  id: text().primaryKey(),
  accountId: text().notNull(),
  providerId: text().notNull(),
  userId: userId(),
  accessToken: text(),
  refreshToken: text(),
  idToken: text(),
  accessTokenExpiresAt: instant(),
  refreshTokenExpiresAt: instant(),
  scope: text(),
  password: text(),
  createdAt: createdAt(),
  updatedAt: updatedAt(),
});

export const verification = pgTable('verification', {
  id: text().primaryKey(),
  identifier: text().notNull(),
  value: text().notNull(),
  expiresAt: instant().notNull(),
  createdAt: instant().defaultNow(),
  updatedAt: instant().defaultNow(),
});
