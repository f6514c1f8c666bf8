/*
 * Stores browser push subscriptions and inbox messages for staff, parents and students. Recipients
 * are given by kind and id without a foreign key, so deleting one leaves the rows.
 */
import { index, jsonb, pgTable, text } from 'drizzle-orm/pg-core';
import { createdAt, id, instant } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

type RecipientKind = 'staff' | 'parent' | 'student';

/**
 * An endpoint exists once across all centres, so subscribing the same browser again has to update
 * its row.
 */
export const pushSubscriptions = pgTable(
  'push_subscriptions',
  {
    id: id(),
    tenantId: tenantId(),
    subscriberKind: text().$type<RecipientKind>().notNull(),
    subscriberId: text().notNull(),
    endpoint: text().notNull().unique(),
    p256dh: text().notNull(),
    auth: text().notNull(),
    userAgent: text(),
    createdAt: createdAt(),
    lastUsedAt: createdAt(),
  },
  t => [index('idx_push_subs_subscriber').on(t.tenantId, t.subscriberKind, t.subscriberId)],
);

/**
 * Lookups need centre, kind and recipient together to use the index, which then also gives the
 * order by time.
 */
export const inboxNotifications = pgTable(
  'inbox_notifications',
  {
    id: id(),
    tenantId: tenantId(),
    recipientKind: text().$type<RecipientKind>().notNull(),
    recipientId: text().notNull(),
    type: text().notNull(),
    title: text().notNull(),
    body: text(),
    i18nKey: text(),
    i18nParams: jsonb().$type<Record<string, unknown>>(),
    link: text(),
    readAt: instant(),
    createdAt: createdAt(),
  },
  t => [index('idx_inbox_recipient_created').on(t.tenantId, t.recipientKind, t.recipientId, t.createdAt)],
);
