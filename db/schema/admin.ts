import { index, jsonb, pgTable, text } from 'drizzle-orm/pg-core';
import { createdAt, id } from './columns.ts';

export const adminAuditLog = pgTable(
  'admin_audit_log',
  {
    id: id(),
    ipAddress: text(),
    userAgent: text(),
    actor: text(),
    action: text().notNull(),
    targetType: text(),
    targetId: text(),
    metadata: jsonb().$type<Record<string, unknown>>(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_admin_audit_created').on(t.createdAt),
    index('idx_admin_audit_action').on(t.action),
    index('idx_admin_audit_ip').on(t.ipAddress),
  ],
);
