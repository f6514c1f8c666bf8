/*
 * Stores the sessions of parents and the links for signing in, found by phone number and with
 * tokens kept as hashes. `studentId` has no foreign key in either table, so rows stay when the
 * student is deleted.
 */
import { index, integer, pgTable, text, uuid } from 'drizzle-orm/pg-core';
import { createdAt, id, instant } from './columns.ts';

/**
 * `lastSeenAt` starts at the time of insertion and moves only when an update sets it.
 */
export const parentSessions = pgTable(
  'parent_sessions',
  {
    id: id(),
    phone: text().notNull(),
    studentId: uuid(),
    email: text(),
    tokenHash: text().notNull().unique(),
    expiresAt: instant().notNull(),
    lastSeenAt: createdAt(),
    userAgent: text(),
    ipAddress: text(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_parent_sessions_phone').on(t.phone),
    index('idx_parent_sessions_expires').on(t.expiresAt),
    index('idx_parent_sessions_student').on(t.studentId),
  ],
);

/**
 * Using a link fills `consumedAt` rather than needing the row to go.
 */
export const parentMagicLinks = pgTable(
  'parent_magic_links',
  {
    id: id(),
    phone: text().notNull(),
    email: text().notNull(),
    studentId: uuid(),
    tokenHash: text().notNull().unique(),
    expiresAt: instant().notNull(),
    consumedAt: instant(),
    attempts: integer().notNull().default(0),
    createdAt: createdAt(),
  },
  t => [
    index('idx_parent_magic_links_phone').on(t.phone),
    index('idx_parent_magic_links_expires').on(t.expiresAt),
    index('idx_parent_magic_links_student').on(t.studentId),
  ],
);
