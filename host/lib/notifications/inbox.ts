import { and, eq, inArray, sql } from 'drizzle-orm';
import { getDb, schema } from '../../../db/client.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';

/*
 * Notifications under the bell of the staff. Nothing here throws. Call it after the commit: the rows are written
 * outside the transaction, so a rollback wouldn't remove them.
 */

const { notifications, user } = schema;

/** Those who are notified of bookings and enrolments. */
export const MANAGING_ROLES: StaffRole[] = ['admin', 'super_admin', 'moderator'];

interface NotificationPayload {
  type: 'booking_request' | 'user_created';
  /** In English, like `body`. Shown if `i18nKey` has no text. */
  title: string;
  body?: string;
  i18nKey?: `notifications.events.${string}`;
  i18nParams?: Record<string, unknown>;
  link?: string;
}

export async function notifyUsers(tenantId: string | null, userIds: string[], payload: NotificationPayload) {
  if (!tenantId || !userIds.length) return;
  try {
    await getDb()
      .insert(notifications)
      .values(userIds.map(userId => ({ ...payload, tenantId, userId })));
  } catch (error) {
    console.error('[notifications] failed to insert:', payload.type, (error as Error).message);
  }
}

export async function notifyByRoles(
  tenantId: string | null,
  roles: readonly StaffRole[],
  payload: NotificationPayload,
) {
  if (!tenantId || !roles.length) return;
  const { type, title, body = null, i18nKey = null, i18nParams = null, link = null } = payload;
  const isMeant = and(eq(user.tenantId, tenantId), eq(user.isActive, true), inArray(user.role, roles));
  try {
    // One statement, because every booking and enrolment waits for it.
    await getDb().execute(sql`
      insert into ${notifications} (user_id, tenant_id, type, title, body, i18n_key, i18n_params, link)
      select ${user.id}, ${user.tenantId}, ${type}, ${title}, ${body}, ${i18nKey},
        ${i18nParams && JSON.stringify(i18nParams)}::jsonb, ${link}
      from ${user} where ${isMeant}`);
  } catch (error) {
    console.error('[notifications] failed to notify by roles:', payload.type, (error as Error).message);
  }
}

export const notifyAdmins = (tenantId: string | null, payload: NotificationPayload) =>
  notifyByRoles(tenantId, ['admin', 'super_admin'], payload);
