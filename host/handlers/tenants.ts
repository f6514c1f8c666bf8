import { eq } from 'drizzle-orm';
import { getDb, schema } from '../../db/client.ts';
import { authedHandler } from '../lib/handlers.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { tenantIdFor } from '../lib/identity/tenant.ts';

const { students, tenants } = schema;

export const tenantOperations = {
  async getCurrent(ctx: SessionContext) {
    const tenantId = tenantIdFor(ctx);
    if (!tenantId) return null;
    const { id, name, slug } = tenants;
    const [tenant] = await getDb().select({ id, name, slug }).from(tenants).where(eq(id, tenantId));
    return tenant ?? null;
  },

  /** Which wording the centre uses, and what its settings say about the last switch. */
  async getVertical(ctx: SessionContext) {
    const tenantId = tenantIdFor(ctx);
    const [tenant] = tenantId ? await getDb().select().from(tenants).where(eq(tenants.id, tenantId)) : [];
    return {
      vertical: tenant?.vertical || 'school',
      changedAt: tenant?.verticalChangedAt?.toISOString() ?? null,
      changedCount: tenant?.verticalChangedCount ?? 0,
      studentCount: tenant ? await getDb().$count(students, eq(students.tenantId, tenant.id)) : 0,
      tenantCreatedAt: tenant?.createdAt.toISOString() ?? null,
    };
  },
};

export function registerTenantsHandlers() {
  authedHandler('tenants.getCurrent', tenantOperations.getCurrent);
  authedHandler('tenants.getVertical', tenantOperations.getVertical);
}
