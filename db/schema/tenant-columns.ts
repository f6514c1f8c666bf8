import { uuid } from 'drizzle-orm/pg-core';
import { tenants } from './tenancy.ts';

/** The column that makes a row a centre's own. */
export const tenantId = () =>
  uuid()
    .notNull()
    .references(() => tenants.id, { onDelete: 'cascade' });

/** For rows that outlive their centre. */
export const formerTenantId = () => uuid().references(() => tenants.id, { onDelete: 'set null' });
