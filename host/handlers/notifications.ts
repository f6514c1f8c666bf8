import { and, desc, eq, isNull, type SQL } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { getDb, schema } from '../../db/client.ts';
import {
  getDesktopPushPrefs,
  setDesktopPushLanguage,
  setDesktopPushPrefs,
} from '../lib/desktop-push/prefs.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { limitOf, offsetOf } from '../lib/paging.ts';
import { register } from '../lib/registry.ts';
import { ofTenant } from '../lib/rows.ts';

const { notifications } = schema;

export type NotificationItem = typeof notifications.$inferSelect;

interface Filter {
  limit?: number;
  unreadOnly?: boolean;
}

export const notificationOperations = {
  async list(ctx: SessionContext, { limit, offset, unreadOnly }: Filter & { offset?: number }) {
    const filter = ofUser(ctx, unreadOnly);
    const [rows, total] = await Promise.all([
      newest(filter)
        .limit(limitOf(limit, 20, 100))
        .offset(offsetOf(offset)),
      getDb().$count(notifications, filter),
    ]);
    return { rows, total };
  },

  async listRecent(ctx: SessionContext, { limit, unreadOnly }: Filter) {
    return newest(ofUser(ctx, unreadOnly)).limit(limitOf(limit, 10, 50));
  },

  unreadCount: async (ctx: SessionContext) => getDb().$count(notifications, ofUser(ctx, true)),

  async markRead(ctx: SessionContext, id: string) {
    requireTenant(ctx);
    return markAsRead(and(ofUser(ctx), eq(notifications.id, id)));
  },

  markAllRead: (ctx: SessionContext) => markAsRead(ofUser(ctx, true)),
};

export const desktopPushOperations = {
  getPrefs: (_ctx: SessionContext) => getDesktopPushPrefs(),
  setPrefs: (_ctx: SessionContext, patch?: { enabled?: boolean }) => setDesktopPushPrefs(patch),
  setLanguage: setDesktopPushLanguage,
};

export function registerNotificationsHandlers() {
  register('notifications', notificationOperations);
  // Public, because the sign-in page calls it too: a refusal there would sign out and reload at every start.
  register('desktopPush', desktopPushOperations, ['setLanguage']);
}

function ofUser(ctx: SessionContext, unreadOnly?: boolean) {
  return and(
    ofTenant(ctx, notifications),
    eq(notifications.userId, ctx.user.id),
    unreadOnly ? isNull(notifications.readAt) : undefined,
  );
}

const newest = (filter?: SQL) =>
  getDb().select().from(notifications).where(filter).orderBy(desc(notifications.createdAt));

async function markAsRead(filter: SQL | undefined) {
  await getDb().update(notifications).set({ readAt: now() }).where(filter);
  return { ok: true };
}
