/*
 * Stores support tickets and the messages in them. Messages go with their ticket, but a ticket
 * blocks the deletion of its centre, so the tickets have to be removed first. Activity and unread
 * marks are kept on the ticket, which lets a list of tickets do without reading the messages.
 */
import { boolean, index, pgTable, text, uuid } from 'drizzle-orm/pg-core';
import { createdAt, id, instant, updatedAt } from './columns.ts';
import { tenants } from './tenancy.ts';

/**
 * Inserting a message doesn't change `lastActivityAt` or the unread marks; the code that adds it
 * has to. A new ticket starts as unread for the admin and read for the customer.
 */
export const supportTickets = pgTable(
  'support_tickets',
  {
    id: id(),
    tenantId: uuid()
      .notNull()
      .references(() => tenants.id, { onDelete: 'restrict' }),
    submitterEmail: text().notNull(),
    submitterName: text(),
    subject: text().notNull(),
    priority: text().$type<'standard' | 'priority' | 'premium'>().notNull().default('standard'),
    status: text().$type<'open' | 'resolved' | 'closed'>().notNull().default('open'),
    category: text().$type<'bug' | 'feature' | 'billing' | 'how_to' | 'other'>(),
    locale: text().$type<'ar' | 'en'>(),
    assignedAdmin: text(),
    lastActivityAt: createdAt(),
    unreadByAdmin: boolean().notNull().default(true),
    unreadByCustomer: boolean().notNull().default(false),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
    resolvedAt: instant(),
    closedAt: instant(),
  },
  t => [
    index('idx_support_tickets_tenant').on(t.tenantId),
    index('idx_support_tickets_status_priority').on(t.status, t.priority),
    index('idx_support_tickets_submitter').on(t.submitterEmail),
    index('idx_support_tickets_last_activity').on(t.lastActivityAt),
    index('idx_support_tickets_assigned').on(t.assignedAdmin),
  ],
);

/**
 * The index serves the usual read: the messages of one ticket in order of time.
 */
export const supportTicketMessages = pgTable(
  'support_ticket_messages',
  {
    id: id(),
    ticketId: uuid()
      .notNull()
      .references(() => supportTickets.id, { onDelete: 'cascade' }),
    senderType: text().$type<'customer' | 'admin' | 'system'>().notNull(),
    senderEmail: text().notNull(),
    senderName: text(),
    body: text().notNull(),
    createdAt: createdAt(),
  },
  t => [index('idx_support_ticket_messages_ticket_time').on(t.ticketId, t.createdAt)],
);
