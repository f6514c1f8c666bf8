/*
 * Stores JSON settings and form configurations, one row per centre and key.
 */
import { sql } from 'drizzle-orm';
import { jsonb, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core';
import { id, instant } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

/**
 * Unlike `updatedAt()`, this column may be null. Only updates through Drizzle refresh it; plain
 * SQL has to set it.
 */
const savedAt = () =>
  instant()
    .defaultNow()
    .$onUpdate(() => sql`now()`);

/**
 * Saving again has to update the existing row, as a second insert with the same key fails. An
 * update replaces the whole JSON value unless it merges.
 */
export const centerSettings = pgTable(
  'center_settings',
  {
    id: id(),
    tenantId: tenantId(),
    key: text().notNull().default('default'),
    value: jsonb().$type<Record<string, unknown>>().notNull().default({}),
    updatedAt: savedAt(),
  },
  t => [uniqueIndex('uniq_center_settings_per_tenant').on(t.tenantId, t.key)],
);

export const formConfigs = pgTable(
  'form_configs',
  {
    id: id(),
    tenantId: tenantId(),
    key: text().notNull().default('booking_form'),
    config: jsonb().$type<Record<string, unknown>>().notNull().default({}),
    updatedAt: savedAt(),
  },
  t => [uniqueIndex('uniq_form_configs_per_tenant').on(t.tenantId, t.key)],
);
