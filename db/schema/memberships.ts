/*
 * Stores membership tiers, the memberships of students and a log of changes to them. A membership
 * points to its tier and blocks the tier's deletion, while log entries merely lose the link.
 * Partial unique indexes hold the main rules: names and ranks are unique among tiers in use, and a
 * student has one active membership. They also dictate the order of writes when a student changes
 * tier.
 */
import { sql } from 'drizzle-orm';
import { boolean, index, integer, pgTable, text, uniqueIndex, uuid } from 'drizzle-orm/pg-core';
import { students } from './academic.ts';
import { createdAt, id, instant, updatedAt } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

/**
 * Stored on the tier and again on the membership, so changing a tier's mode leaves existing
 * memberships as they are.
 */
type MembershipEntryMode = 'manual' | 'auto' | 'paid';

/**
 * 'Gold' and 'gold' clash within a centre because the index compares lower case. Archiving a tier
 * frees its name and rank; restoring it fails if another tier has taken either. Prices are whole
 * numbers here, unlike the decimal strings in the inventory tables.
 */
export const membershipTiers = pgTable(
  'membership_tiers',
  {
    id: id(),
    tenantId: tenantId(),
    name: text().notNull(),
    nameAr: text(),
    description: text(),
    descriptionAr: text(),
    rank: integer().notNull(),
    color: text(),
    icon: text(),
    entryMode: text().$type<MembershipEntryMode>().notNull().default('manual'),
    priceEgp: integer(),
    durationDays: integer(),
    autoMinSpendEgp: integer(),
    autoMinAttendance: integer(),
    discountGroupsPercent: integer().notNull().default(0),
    discountProductsPercent: integer().notNull().default(0),
    priorityBooking: boolean().notNull().default(false),
    priorityBookingExtraSeats: integer().notNull().default(0),
    freeLessonsPerMonth: integer().notNull().default(0),
    archived: boolean().notNull().default(false),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    index('idx_membership_tiers_tenant').on(t.tenantId, t.archived),
    uniqueIndex('uniq_membership_tiers_name')
      .on(t.tenantId, sql`lower(${t.name})`)
      .where(sql`not ${t.archived}`),
    uniqueIndex('uniq_membership_tiers_rank').on(t.tenantId, t.rank).where(sql`not ${t.archived}`),
  ],
);

export type MembershipTier = typeof membershipTiers.$inferSelect;

/**
 * A function, so that each table gets a column builder of its own.
 */
const studentId = () =>
  uuid()
    .notNull()
    .references(() => students.id, { onDelete: 'cascade' });

/**
 * To change tier, end the active row before inserting the new one; the other way round breaks
 * `uniq_student_memberships_active`. Passing `expiresAt` doesn't change `status`, so an outdated
 * row still takes the active place until it is updated.
 */
export const studentMemberships = pgTable(
  'student_memberships',
  {
    id: id(),
    tenantId: tenantId(),
    studentId: studentId(),
    tierId: uuid()
      .notNull()
      .references(() => membershipTiers.id, { onDelete: 'restrict' }),
    entryMode: text().$type<MembershipEntryMode>().notNull().default('manual'),
    startsAt: createdAt(),
    expiresAt: instant(),
    status: text().$type<'active' | 'cancelled' | 'expired'>().notNull().default('active'),
    paidAmountEgp: integer(),
    paymentMethod: text(),
    paymentReference: text(),
    paidAt: instant(),
    assignedByUserId: text(),
    notes: text(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    index('idx_student_memberships_student').on(t.tenantId, t.studentId),
    index('idx_student_memberships_student_id').on(t.studentId),
    index('idx_student_memberships_tier').on(t.tierId),
    uniqueIndex('uniq_student_memberships_active')
      .on(t.tenantId, t.studentId)
      .where(sql`${t.status} = 'active'`),
  ],
);

export type StudentMembership = typeof studentMemberships.$inferSelect;

/**
 * A null tier can also mean that the tier has since been deleted. The log of a student goes with
 * the student.
 */
export const membershipAudit = pgTable(
  'membership_audit',
  {
    id: id(),
    tenantId: tenantId(),
    studentId: studentId(),
    fromTierId: uuid().references(() => membershipTiers.id, { onDelete: 'set null' }),
    toTierId: uuid().references(() => membershipTiers.id, { onDelete: 'set null' }),
    action: text()
      .$type<'assigned' | 'changed' | 'paid' | 'cancelled' | 'expired' | 'promoted_auto'>()
      .notNull(),
    reason: text(),
    actorUserId: text(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_membership_audit_student').on(t.tenantId, t.studentId, t.createdAt),
    index('idx_membership_audit_student_id').on(t.studentId),
  ],
);
