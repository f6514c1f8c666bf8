import { index, jsonb, pgTable, text } from 'drizzle-orm/pg-core';
import { user } from './auth.ts';
import { createdAt, id } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

export const activityLog = pgTable(
  'activity_log',
  {
    id: id(),
    tenantId: tenantId(),
    userId: text().references(() => user.id, { onDelete: 'set null' }),
    userEmail: text(),
    userName: text(),
    action: text().notNull(),
    resourceType: text(),
    resourceId: text(),
    description: text(),
    metadata: jsonb().$type<Record<string, unknown>>(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_activity_log_tenant_created').on(t.tenantId, t.createdAt),
    index('idx_activity_log_action').on(t.action),
  ],
);
