import { sql } from 'drizzle-orm';
import { getDb, schema } from '../../db/client.ts';
import type { SessionContext } from './identity/session.ts';
import { getActiveTenantId, tenantIdFor } from './identity/tenant.ts';

const { activityLog } = schema;
const RETENTION_DAYS = 30;

export type ActivityAction =
  | `auth.${'signin' | 'signout' | 'first_admin_created'}`
  | `user.${'create' | 'role_change' | 'set_branch' | 'enable' | 'disable'}`
  | `tenant.${'slug_changed' | 'vertical_switched'}`
  | 'settings.update'
  | `student.${'create' | 'update' | 'delete'}`
  | `booking.${'create' | 'status_change' | 'delete' | 'transfer'}`
  | `booking_request.${'create' | 'auto_approve' | 'approve' | 'reject' | 'cancel_by_parent'}`
  | `attendance.${'session_open' | 'session_close'}`
  | `lesson.${'cancel' | 'reschedule' | 'revert' | 'meeting_override'}`
  | `${'student' | 'teacher' | 'subject' | 'group'}.import`;

interface Details {
  resourceType?: string;
  resourceId?: string;
  metadata?: Record<string, unknown>;
}

/**
 * Logs what the signed-in user did. Never fails. Call it after the commit: the entry isn't part of the transaction and
 * would survive a rollback.
 */
export async function recordActivity(
  ctx: Pick<SessionContext, 'user'>,
  action: ActivityAction,
  description: string,
  details: Details = {},
) {
  const { id: userId, email: userEmail, name: userName } = ctx.user;
  await bestEffort(`failed to record: ${action}`, () =>
    write(tenantIdFor(ctx), { userId, userEmail, userName, action, description, ...details }),
  );
}

/** For actions without a signed-in user, such as a family's booking. */
export async function recordSystemActivity(
  action: ActivityAction,
  description: string,
  { userName = 'System', ...details }: Details & { userName?: string } = {},
) {
  await bestEffort(`failed to record system: ${action}`, () =>
    write(getActiveTenantId(), { userName, action, description, ...details }),
  );
}

/** In every centre that this database login sees. Uses the database's clock, since a desktop's can be wrong. */
export async function pruneOldActivity() {
  await bestEffort('prune failed:', async () => {
    const { rowCount } = await getDb()
      .delete(activityLog)
      .where(sql`${activityLog.createdAt} < now() - ${RETENTION_DAYS} * interval '24 hours'`);
    if (rowCount) console.log(`[activity] pruned ${rowCount} rows older than ${RETENTION_DAYS} days`);
  });
}

async function write(tenantId: string | null, entry: Omit<typeof activityLog.$inferInsert, 'tenantId'>) {
  if (tenantId)
    await getDb()
      .insert(activityLog)
      .values({ tenantId, ...entry });
}

async function bestEffort(failure: string, work: () => Promise<void>) {
  try {
    await work();
  } catch (error) {
    console.error(`[activity] ${failure}`, error instanceof Error ? error.message : error);
  }
}
