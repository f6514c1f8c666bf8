import { sql } from 'drizzle-orm';
import { check, index, integer, jsonb, numeric, pgTable, text, uniqueIndex, uuid } from 'drizzle-orm/pg-core';
import { type Gender, groups, subjects } from './academic.ts';
import { createdAt, id, instant, updatedAt } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

/** Keyed by form field id. `label` and `words` are the texts that the family saw. */
type CustomAnswers = Record<string, { label?: string; value: unknown; words?: string[] }>;

export type BookingStatus = 'pending' | 'approved' | 'rejected' | 'cancelled';
export type PaymentStatus = 'pending' | 'submitted' | 'confirmed' | 'rejected' | 'not_required';

export const bookingRequests = pgTable(
  'booking_requests',
  {
    id: id(),
    tenantId: tenantId(),
    studentName: text().notNull(),
    studentPhone: text(),
    parentPhone: text().notNull(),
    parentEmail: text(),
    studentGrade: text(),
    studentGender: text().$type<Gender>(),
    customAnswers: jsonb().$type<CustomAnswers>().notNull().default({}),
    locale: text().$type<'ar' | 'en'>(),
    subjectId: uuid().references(() => subjects.id, { onDelete: 'set null' }),
    requestedGroupId: uuid().references(() => groups.id, { onDelete: 'set null' }),
    status: text().$type<BookingStatus>().notNull().default('pending'),
    reviewedBy: text(),
    reviewedAt: instant(),
    reviewNote: text(),
    paymentMethod: text(),
    paymentStatus: text().$type<PaymentStatus>().default('pending'),
    paymentAmount: numeric(),
    paymentCurrency: text().default('EGP'),
    paymentReference: text(),
    paymentProofUrl: text(),
    paymentNote: text(),
    paymentConfirmedAt: instant(),
    cancelToken: text(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    check('booking_requests_student_gender_check', sql`${t.studentGender} in ('male', 'female')`),
    index('idx_booking_requests_status').on(t.status),
    index('idx_booking_requests_tenant').on(t.tenantId),
    index('idx_booking_requests_subject').on(t.subjectId),
    index('idx_booking_requests_group').on(t.requestedGroupId),
  ],
);

export type BookingRequest = typeof bookingRequests.$inferSelect;

/** Approved bookings of earlier versions. Now they are enrolments. */
export const bookings = pgTable(
  'bookings',
  {
    id: id(),
    tenantId: tenantId(),
    bookingRequestId: uuid()
      .notNull()
      .references(() => bookingRequests.id, { onDelete: 'cascade' }),
    studentName: text().notNull(),
    studentPhone: text(),
    parentPhone: text(),
    subjectId: uuid().references(() => subjects.id),
    groupId: uuid().references(() => groups.id),
    status: text().notNull().default('active'),
    createdAt: createdAt(),
  },
  t => [
    index('bookings_by_request').on(t.bookingRequestId),
    index('idx_bookings_tenant').on(t.tenantId),
    index('idx_bookings_subject').on(t.subjectId),
    index('idx_bookings_group').on(t.groupId),
  ],
);

export const bookingCodes = pgTable(
  'booking_codes',
  {
    id: id(),
    tenantId: tenantId(),
    code: text().notNull(),
    groupId: uuid().references(() => groups.id, { onDelete: 'set null' }),
    maxUses: integer().notNull().default(1),
    usedCount: integer().notNull().default(0),
    status: text({ enum: ['active', 'used', 'disabled'] })
      .notNull()
      .default('active'),
    expiresAt: instant(),
    createdAt: createdAt(),
  },
  t => [
    uniqueIndex('uniq_booking_codes_per_tenant').on(t.tenantId, t.code),
    index('idx_booking_codes_group').on(t.groupId),
    index('idx_booking_codes_status').on(t.status),
  ],
);

export type BookingCode = typeof bookingCodes.$inferSelect;

export const bookingOtps = pgTable(
  'booking_otps',
  {
    id: id(),
    tenantId: tenantId(),
    email: text().notNull(),
    codeHash: text().notNull(),
    ipAddress: text(),
    attemptsCount: integer().notNull().default(0),
    consumedAt: instant(),
    verifiedToken: text(),
    expiresAt: instant().notNull(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_booking_otps_email_recent').on(t.tenantId, t.email, t.createdAt),
    uniqueIndex('uniq_booking_otps_verified_token').on(t.verifiedToken),
  ],
);
