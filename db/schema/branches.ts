import { sql } from 'drizzle-orm';
import { boolean, index, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core';
import { createdAt, id, updatedAt } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

export const branches = pgTable(
  'branches',
  {
    id: id(),
    tenantId: tenantId(),
    name: text().notNull(),
    address: text(),
    phone: text(),
    isDefault: boolean().notNull().default(false),
    isArchived: boolean().notNull().default(false),
    managerUserId: text(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    index('idx_branches_tenant').on(t.tenantId),
    uniqueIndex('uniq_branches_tenant_default').on(t.tenantId).where(sql`${t.isDefault}`),
    index('idx_branches_tenant_archived').on(t.tenantId, t.isArchived),
  ],
);

export type Branch = typeof branches.$inferSelect;
