import { uuid } from 'drizzle-orm/pg-core';
import { tenants } from './tenancy.ts';

/** The centre that the row belongs to. */
export const tenantId = () =>
  uuid()
    .notNull()
    .references(() => tenants.id, { onDelete: 'cascade' });

/** For rows that stay when their centre is deleted. */
export const formerTenantId = () => uuid().references(() => tenants.id, { onDelete: 'set null' });
