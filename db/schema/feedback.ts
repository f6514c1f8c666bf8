/*
 * Stores public reviews, feature requests with their votes, and hashed tokens for checking an
 * email address. People are identified by address, not by a reference to an account. Reviews,
 * requests and votes outlive their centre: its deletion only empties `tenantId`. Reviews and
 * requests start as pending.
 */
import { index, integer, pgTable, text, unique, uuid } from 'drizzle-orm/pg-core';
import { createdAt, id, instant, updatedAt } from './columns.ts';
import { formerTenantId } from './tenant-columns.ts';

/**
 * `moderatedBy` is plain text, so it survives whatever happens to the moderator's account. The
 * column takes any integer as a rating; its range is up to the code that inserts.
 */
export const publicReviews = pgTable(
  'public_reviews',
  {
    id: id(),
    submitterEmail: text().notNull(),
    tenantId: formerTenantId(),
    displayName: text().notNull(),
    rating: integer().notNull(),
    title: text(),
    body: text().notNull(),
    status: text().$type<'pending' | 'approved' | 'rejected'>().notNull().default('pending'),
    adminNote: text(),
    moderatedBy: text(),
    moderatedAt: instant(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_public_reviews_status').on(t.status),
    index('idx_public_reviews_tenant').on(t.tenantId),
    index('idx_public_reviews_email').on(t.submitterEmail),
    index('idx_public_reviews_created_at').on(t.createdAt),
  ],
);

/**
 * `votesCount` is stored apart from the rows in `featureRequestVotes`, so code that adds or
 * removes a vote has to change both, best in one transaction. Doing so through Drizzle also moves
 * `updatedAt`, unless the update gives a value for it.
 */
export const featureRequests = pgTable(
  'feature_requests',
  {
    id: id(),
    submitterEmail: text().notNull(),
    tenantId: formerTenantId(),
    displayName: text().notNull(),
    title: text().notNull(),
    body: text().notNull(),
    votesCount: integer().notNull().default(0),
    status: text()
      .$type<'pending' | 'approved' | 'planned' | 'in_progress' | 'completed' | 'rejected'>()
      .notNull()
      .default('pending'),
    adminResponse: text(),
    moderatedBy: text(),
    moderatedAt: instant(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    index('idx_feature_requests_status').on(t.status),
    index('idx_feature_requests_tenant').on(t.tenantId),
    index('idx_feature_requests_email').on(t.submitterEmail),
    index('idx_feature_requests_votes').on(t.votesCount),
  ],
);

/**
 * One vote per address and request: a repeated insert fails unless it handles the conflict.
 * Addresses are compared exactly, including upper and lower case.
 */
export const featureRequestVotes = pgTable(
  'feature_request_votes',
  {
    id: id(),
    requestId: uuid()
      .notNull()
      .references(() => featureRequests.id, { onDelete: 'cascade' }),
    voterEmail: text().notNull(),
    tenantId: formerTenantId(),
    createdAt: createdAt(),
  },
  t => [
    unique('feature_request_votes_uniq').on(t.requestId, t.voterEmail),
    index('idx_feature_request_votes_request').on(t.requestId),
    index('idx_feature_request_votes_email').on(t.voterEmail),
  ],
);

/**
 * A row can carry two tokens. The first is there from the start; the verified one and its expiry
 * stay null until they are set. The unique constraint allows many nulls, so unverified rows don't
 * collide.
 */
export const feedbackOtps = pgTable(
  'feedback_otps',
  {
    id: id(),
    email: text().notNull(),
    tokenHash: text().notNull().unique(),
    verifiedTokenHash: text().unique(),
    verifiedTokenExpiresAt: instant(),
    expiresAt: instant().notNull(),
    consumedAt: instant(),
    attempts: integer().notNull().default(0),
    createdAt: createdAt(),
  },
  t => [
    index('idx_feedback_otps_email').on(t.email),
    index('idx_feedback_otps_verified_token').on(t.verifiedTokenHash),
    index('idx_feedback_otps_expires').on(t.expiresAt),
  ],
);
