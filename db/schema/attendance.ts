import { sql } from 'drizzle-orm';
import { boolean, date, index, integer, jsonb, pgTable, text, uniqueIndex, uuid } from 'drizzle-orm/pg-core';
import { groups, type MeetingProvider, students } from './academic.ts';
import { createdAt, id, instant, updatedAt } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

const groupId = () =>
  uuid()
    .notNull()
    .references(() => groups.id, { onDelete: 'cascade' });

export type AttendanceMethod = 'both' | 'qr' | 'code' | 'manual';

export const attendanceSessions = pgTable(
  'attendance_sessions',
  {
    id: id(),
    tenantId: tenantId(),
    groupId: uuid()
      .notNull()
      .references(() => groups.id, { onDelete: 'restrict' }),
    status: text({ enum: ['open', 'closed'] })
      .notNull()
      .default('open'),
    method: text().$type<AttendanceMethod>().notNull().default('both'),
    rotationSeconds: integer().notNull().default(30),
    totalMinutesThreshold: integer(),
    startedAt: createdAt(),
    closedAt: instant(),
    archivedAt: instant(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    index('attendance_sessions_group_idx').on(t.groupId),
    index('attendance_sessions_status_idx').on(t.status),
    index('attendance_sessions_archived_idx').on(t.archivedAt),
    index('attendance_sessions_started_idx').on(t.startedAt),
    index('attendance_sessions_tenant_idx').on(t.tenantId),
  ],
);

export type AttendanceSession = typeof attendanceSessions.$inferSelect;

/** Changes of single lessons. Only rows without `supersedesId` are in force, at most one for each lesson. */
export const lessonScheduleOverrides = pgTable(
  'lesson_schedule_overrides',
  {
    id: id(),
    tenantId: tenantId(),
    groupId: groupId(),
    originalDate: date().notNull(),
    originalStartTime: text().notNull(),
    originalEndTime: text(),
    action: text().$type<'cancelled' | 'rescheduled' | 'reverted' | 'meta'>().notNull(),
    newDate: date(),
    newStartTime: text(),
    newEndTime: text(),
    reason: text(),
    refundable: boolean().notNull().default(false),
    cancelledBy: text(),
    cancelledAt: createdAt(),
    notificationSentAt: instant(),
    supersedesId: uuid(),
    meetingUrlOverride: text(),
    leadTimeOverrideMinutes: integer(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    index('idx_lesson_overrides_group_date').on(t.groupId, t.originalDate),
    index('idx_lesson_overrides_tenant_date').on(t.tenantId, t.originalDate),
    uniqueIndex('uniq_lesson_overrides_active_slot')
      .on(t.groupId, t.originalDate, t.originalStartTime)
      .where(sql`${t.supersedesId} is null`),
  ],
);

export type LessonScheduleOverride = typeof lessonScheduleOverrides.$inferSelect;

export const attendanceCheckins = pgTable(
  'attendance_checkins',
  {
    id: id(),
    tenantId: tenantId(),
    sessionId: uuid()
      .notNull()
      .references(() => attendanceSessions.id, { onDelete: 'restrict' }),
    studentId: uuid()
      .notNull()
      .references(() => students.id, { onDelete: 'restrict' }),
    checkedInAt: createdAt(),
    method: text({ enum: ['manual', 'qr', 'code'] })
      .notNull()
      .default('manual'),
    source: text().$type<'manual' | MeetingProvider>().notNull().default('manual'),
    meta: jsonb().$type<Record<string, unknown>>().notNull().default({}),
    deviceFingerprint: text(),
    createdAt: createdAt(),
  },
  t => [
    uniqueIndex('uniq_attendance_checkin_per_student_session').on(t.sessionId, t.studentId),
    index('attendance_checkins_session_idx').on(t.sessionId),
    index('attendance_checkins_student_idx').on(t.studentId),
    index('attendance_checkins_time_idx').on(t.checkedInAt),
    index('attendance_checkins_tenant_idx').on(t.tenantId),
    index('attendance_checkins_tenant_session_idx').on(t.tenantId, t.sessionId),
  ],
);

export type AttendanceCheckin = typeof attendanceCheckins.$inferSelect;

export const meetingAttendanceEvents = pgTable(
  'meeting_attendance_events',
  {
    id: id(),
    tenantId: tenantId(),
    groupId: groupId(),
    sessionId: uuid().references(() => attendanceSessions.id, { onDelete: 'set null' }),
    studentId: uuid().references(() => students.id, { onDelete: 'set null' }),
    provider: text().$type<MeetingProvider>().notNull(),
    meetingId: text().notNull(),
    kind: text().$type<'joined' | 'left'>().notNull(),
    participantEmail: text(),
    participantName: text(),
    participantExternalId: text(),
    occurredAt: instant().notNull(),
    raw: jsonb().$type<Record<string, unknown>>().notNull().default({}),
    createdAt: createdAt(),
  },
  t => [
    index('idx_meeting_events_session_time').on(t.sessionId, t.occurredAt),
    index('idx_meeting_events_group').on(t.groupId),
    index('idx_meeting_events_student').on(t.studentId),
    index('idx_meeting_events_provider_meeting').on(t.provider, t.meetingId, t.occurredAt),
    index('idx_meeting_events_tenant').on(t.tenantId, t.occurredAt),
  ],
);

export const meetingUrlHistory = pgTable(
  'meeting_url_history',
  {
    id: id(),
    tenantId: tenantId(),
    groupId: groupId(),
    source: text().$type<'group' | 'override'>().notNull().default('group'),
    overrideId: uuid().references(() => lessonScheduleOverrides.id, { onDelete: 'set null' }),
    oldUrl: text(),
    newUrl: text(),
    changedBy: text(),
    changedAt: createdAt(),
  },
  t => [
    index('idx_meeting_url_history_group_time').on(t.groupId, t.changedAt),
    index('idx_meeting_url_history_override').on(t.overrideId),
    index('idx_meeting_url_history_tenant_time').on(t.tenantId, t.changedAt),
  ],
);

export const lessonRemindersSent = pgTable(
  'lesson_reminders_sent',
  {
    id: id(),
    tenantId: tenantId(),
    groupId: groupId(),
    occurrenceDate: date().notNull(),
    occurrenceStartTime: text().notNull(),
    reminderKind: text().$type<'lead' | 'final' | 'manual' | 'flip'>().notNull(),
    sentAt: createdAt(),
    recipientsCount: integer().notNull().default(0),
    statusSummary: text(),
  },
  t => [
    uniqueIndex('uniq_lesson_reminder').on(
      t.groupId,
      t.occurrenceDate,
      t.occurrenceStartTime,
      t.reminderKind,
    ),
    index('idx_lesson_reminders_group_time').on(t.groupId, t.sentAt),
    index('idx_lesson_reminders_tenant_time').on(t.tenantId, t.sentAt),
  ],
);
