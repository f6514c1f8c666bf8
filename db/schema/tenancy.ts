/*
 * Stores the centres, which most other tables point to, along with an email log, download events
 * and the database login of each centre. References to `tenants` are written out here because
 * tenant-columns.ts imports this file, and using its helpers would make the imports circular.
 */
import { boolean, index, integer, pgTable, text, uuid } from 'drizzle-orm/pg-core';
import { createdAt, id, instant, updatedAt } from './columns.ts';

/**
 * Deleting a centre also deletes the rows whose column comes from `tenantId()`.
 */
export const tenants = pgTable('tenants', {
  id: id(),
  name: text().notNull(),
  slug: text().notNull().unique(),
  ownerEmail: text().notNull(),
  contactPhone: text(),
  vertical: text().$type<Vertical>().notNull().default('school'),
  verticalChangedAt: instant(),
  verticalChangedCount: integer().notNull().default(0),
  verticalUnlimitedSwitching: boolean().notNull().default(false),
  createdAt: createdAt(),
  updatedAt: updatedAt(),
});

export type Vertical = 'school' | 'academic';
export type Tenant = typeof tenants.$inferSelect;

/**
 * Entries stay when their centre is deleted. `referenceId` is text without a foreign key, so it
 * can hold ids of different kinds.
 */
export const emailLog = pgTable(
  'email_log',
  {
    id: id(),
    tenantId: uuid().references(() => tenants.id, { onDelete: 'set null' }),
    sentAt: createdAt(),
    kind: text().notNull(),
    toAddress: text().notNull(),
    fromAddress: text(),
    subject: text().notNull(),
    status: text().$type<'sent' | 'failed'>().notNull(),
    errorMessage: text(),
    referenceType: text(),
    referenceId: text(),
  },
  t => [
    index('idx_email_log_sent_at').on(t.sentAt),
    index('idx_email_log_tenant').on(t.tenantId),
    index('idx_email_log_kind').on(t.kind),
  ],
);

export const downloadEvents = pgTable(
  'download_events',
  {
    id: id(),
    downloadedAt: createdAt(),
    ip: text(),
    userAgent: text(),
    referer: text(),
    country: text(),
    version: text(),
  },
  t => [
    index('idx_download_events_time').on(t.downloadedAt),
    index('idx_download_events_country').on(t.country),
  ],
);

/**
 * The centre is the primary key, so it has one login at most. Deleting the row doesn't drop the
 * Postgres role itself.
 */
export const tenantDbRoles = pgTable('tenant_db_roles', {
  tenantId: uuid()
    .primaryKey()
    .references(() => tenants.id, { onDelete: 'cascade' }),
  roleName: text().notNull().unique(),
  passwordEnc: text().notNull(),
  createdAt: instant().defaultNow(),
  rotatedAt: instant(),
});
