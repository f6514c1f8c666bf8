import { and, desc, eq, type SQL } from 'drizzle-orm';
import { getDb, schema } from '../../db/client.ts';
import { requireRole } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { limitOf, offsetOf } from '../lib/paging.ts';
import { register } from '../lib/registry.ts';
import { ofTenant } from '../lib/rows.ts';

const { activityLog } = schema;

export type ActivityEntry = typeof activityLog.$inferSelect;

export const activityOperations = {
  async list(ctx: SessionContext, query: { limit?: number; offset?: number; action?: string }) {
    await ensureCanView(ctx);
    const { limit, offset, action } = query;
    const wanted = and(ofTenant(ctx, activityLog), action ? eq(activityLog.action, action) : undefined);
    const [rows, total] = await Promise.all([
      newest(wanted, limitOf(limit, 50, 200)).offset(offsetOf(offset)),
      getDb().$count(activityLog, wanted),
    ]);
    return { rows, total };
  },

  async listRecent(ctx: SessionContext, { limit }: { limit?: number }) {
    await ensureCanView(ctx);
    return newest(ofTenant(ctx, activityLog), limitOf(limit, 10, 50));
  },
};

export function registerActivityHandlers() {
  register('activity', activityOperations);
}

const ensureCanView = (ctx: SessionContext) =>
  requireRole(
    ctx,
    role => role === 'admin' || role === 'super_admin',
    'permission_denied',
    'You do not have permission to view activity log',
  );

function newest(wanted: SQL | undefined, limit: number) {
  return getDb().select().from(activityLog).where(wanted).orderBy(desc(activityLog.createdAt)).limit(limit);
}
