/*
 * Stores messages for the users of a centre, which are deleted with the user or the centre.
 */
import { index, jsonb, pgTable, text } from 'drizzle-orm/pg-core';
import { user } from './auth.ts';
import { createdAt, id, instant } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

/**
 * A null `readAt` means unread. `title` is required even if `i18nKey` is given, so there is text
 * to show without a translation.
 */
export const notifications = pgTable(
  'notifications',
  {
    id: id(),
    tenantId: tenantId(),
    userId: text()
      .notNull()
      .references(() => user.id, { onDelete: 'cascade' }),
    type: text().notNull(),
    title: text().notNull(),
    body: text(),
    i18nKey: text(),
    i18nParams: jsonb().$type<Record<string, unknown>>(),
    link: text(),
    readAt: instant(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_notifications_user_created').on(t.userId, t.createdAt),
    index('idx_notifications_user_unread').on(t.userId, t.readAt),
  ],
);
