import { sql } from 'drizzle-orm';
import {
  boolean,
  date,
  index,
  integer,
  jsonb,
  numeric,
  pgTable,
  primaryKey,
  text,
  uniqueIndex,
  uuid,
} from 'drizzle-orm/pg-core';
import { archivedForVerticalSwitchAt, createdAt, id, instant, updatedAt } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

export type Gender = 'male' | 'female';
export type CommissionType = 'none' | 'percent' | 'fixed_per_lesson';

export const teachers = pgTable(
  'teachers',
  {
    id: id(),
    tenantId: tenantId(),
    name: text().notNull(),
    title: text(),
    email: text(),
    phone: text(),
    gender: text().$type<Gender>(),
    specialization: text(),
    commissionType: text().$type<CommissionType>().notNull().default('none'),
    commission: numeric().default('0'),
    imagePath: text(),
    academicTitle: text(),
    active: boolean().notNull().default(true),
    archivedForVerticalSwitchAt: archivedForVerticalSwitchAt(),
    createdAt: createdAt(),
  },
  t => [
    uniqueIndex('uniq_teachers_email_per_tenant').on(t.tenantId, t.email),
    index('idx_teachers_tenant').on(t.tenantId),
  ],
);

export type Teacher = typeof teachers.$inferSelect;

export const subjects = pgTable(
  'subjects',
  {
    id: id(),
    tenantId: tenantId(),
    name: text().notNull(),
    level: text(),
    courseCode: text(),
    status: text({ enum: ['active', 'inactive', 'archived'] })
      .notNull()
      .default('active'),
    archivedForVerticalSwitchAt: archivedForVerticalSwitchAt(),
    createdAt: instant().defaultNow(),
  },
  t => [
    index('idx_subjects_tenant').on(t.tenantId),
    index('idx_subjects_course_code').on(t.tenantId, t.courseCode),
  ],
);

export type Subject = typeof subjects.$inferSelect;

export const subjectTeachers = pgTable(
  'subject_teachers',
  {
    subjectId: uuid()
      .notNull()
      .references(() => subjects.id, { onDelete: 'cascade' }),
    teacherId: uuid()
      .notNull()
      .references(() => teachers.id, { onDelete: 'cascade' }),
    tenantId: tenantId(),
    createdAt: createdAt(),
  },
  t => [
    primaryKey({ columns: [t.subjectId, t.teacherId] }),
    index('idx_subject_teachers_subject').on(t.subjectId),
    index('idx_subject_teachers_teacher').on(t.teacherId),
    index('idx_subject_teachers_tenant').on(t.tenantId),
  ],
);

export const semesters = pgTable(
  'semesters',
  {
    id: id(),
    tenantId: tenantId(),
    name: text().notNull(),
    startDate: date().notNull(),
    endDate: date().notNull(),
    status: text({ enum: ['active', 'inactive'] })
      .notNull()
      .default('active'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [index('idx_semesters_tenant').on(t.tenantId)],
);

export type Semester = typeof semesters.$inferSelect;

export const grades = pgTable(
  'grades',
  {
    id: id(),
    tenantId: tenantId(),
    name: text().notNull(),
    status: text().notNull().default('active'),
    createdAt: instant().defaultNow(),
  },
  t => [index('idx_grades_tenant').on(t.tenantId)],
);

export type Grade = typeof grades.$inferSelect;

export type Weekday = 'Sunday' | 'Monday' | 'Tuesday' | 'Wednesday' | 'Thursday' | 'Friday' | 'Saturday';
export type DeliveryMode = Group['deliveryMode'];
export type MeetingProvider = 'zoom' | 'teams';

/** Times are `HH:mm` in the centre's time zone. */
export type GroupSchedule = {
  days: Weekday[];
  start_time: string;
  end_time: string;
  location: string | null;
};

/** The settings for one weekday. Missing ones are the group's. */
export type HybridDay = {
  mode: 'online' | 'offline';
  start_time?: string | null;
  end_time?: string | null;
  meeting_url: string | null;
  location: string | null;
};

export type HybridDaySettings = Partial<Record<Lowercase<Weekday>, HybridDay>>;

export const groups = pgTable(
  'groups',
  {
    id: id(),
    tenantId: tenantId(),
    name: text().notNull(),
    capacity: integer().notNull().default(0),
    teacherId: uuid().references(() => teachers.id, { onDelete: 'set null' }),
    subjectId: uuid().references(() => subjects.id, { onDelete: 'set null' }),
    semesterId: uuid().references(() => semesters.id, { onDelete: 'set null' }),
    status: text({ enum: ['active', 'inactive'] })
      .notNull()
      .default('active'),
    gender: text({ enum: ['male', 'female', 'mixed'] })
      .notNull()
      .default('mixed'),
    scheduleJson: jsonb().$type<GroupSchedule>(),
    branchId: uuid(),
    deliveryMode: text({ enum: ['offline', 'online', 'hybrid'] })
      .notNull()
      .default('offline'),
    meetingProvider: text({ enum: ['manual', 'zoom', 'teams'] }),
    meetingUrl: text(),
    meetingId: text(),
    meetingPassword: text(),
    autoAttendanceEnabled: boolean().notNull().default(false),
    attendanceThresholdMinutes: integer().notNull().default(30),
    leadTimeOverrideMinutes: integer(),
    hybridDaySettings: jsonb().$type<HybridDaySettings>(),
    monthlyFeeEgp: integer(),
    archivedForVerticalSwitchAt: archivedForVerticalSwitchAt(),
    archivedAt: instant(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_groups_subject_id').on(t.subjectId),
    index('idx_groups_teacher_id').on(t.teacherId),
    index('idx_groups_semester_id').on(t.semesterId),
    index('idx_groups_tenant').on(t.tenantId),
    index('idx_groups_branch').on(t.branchId),
  ],
);

export type Group = typeof groups.$inferSelect;

export const students = pgTable(
  'students',
  {
    id: id(),
    tenantId: tenantId(),
    fullName: text().notNull(),
    phone: text(),
    parentPhone: text(),
    email: text(),
    grade: text(),
    gender: text({ enum: ['male', 'female'] }),
    faculty: text(),
    academicYear: text(),
    notes: text(),
    parentNotes: text(),
    phoneNormalized: text(),
    parentPhoneNormalized: text(),
    branchId: uuid(),
    archivedForVerticalSwitchAt: archivedForVerticalSwitchAt(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_students_tenant').on(t.tenantId),
    index('idx_students_branch').on(t.branchId),
    // `coalesce`, since the index would accept two equal rows with null.
    uniqueIndex('uniq_students_identity_per_tenant').on(
      t.tenantId,
      sql`lower(${t.fullName})`,
      sql`coalesce(${t.phone}, '')`,
      sql`coalesce(${t.parentPhone}, '')`,
    ),
    index('idx_students_phone_normalized').on(t.tenantId, t.phoneNormalized),
    index('idx_students_parent_phone_normalized').on(t.tenantId, t.parentPhoneNormalized),
  ],
);

export type Student = typeof students.$inferSelect;

/**
 * Enrolments. One that was made by a family's booking has the id of the booking request. If a cancelled enrolment is
 * resumed after days, its row starts anew, and a copy keeps the time before. `transferredFromSubscriptionId` is the
 * student's enrolment in the group that he came from.
 */
export const subscriptions = pgTable(
  'subscriptions',
  {
    id: id(),
    tenantId: tenantId(),
    studentId: uuid()
      .notNull()
      .references(() => students.id, { onDelete: 'cascade' }),
    groupId: uuid()
      .notNull()
      .references(() => groups.id, { onDelete: 'cascade' }),
    startDate: date(),
    endDate: date(),
    status: text().$type<'active' | 'pending' | 'cancelled'>().notNull().default('active'),
    transferredFromSubscriptionId: uuid(),
    transferReason: text(),
    attendanceCode: text(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_subscriptions_student').on(t.studentId),
    index('idx_subscriptions_group').on(t.groupId),
    index('idx_subscriptions_tenant').on(t.tenantId),
    uniqueIndex('uniq_active_subscription_per_student_group')
      .on(t.tenantId, t.studentId, t.groupId)
      .where(sql`${t.status} = 'active'`),
    uniqueIndex('uniq_subscriptions_attendance_code_per_tenant')
      .on(t.tenantId, t.attendanceCode)
      .where(sql`${t.attendanceCode} is not null`),
  ],
);

export type Subscription = typeof subscriptions.$inferSelect;

export type CommissionLineItem = {
  groupId: string;
  groupName: string;
  contribution: number;
  /** For what was added to a paid entry: when the entry was paid, and its amount until then. */
  addedTo?: { paidAt: string; computedAmount: string };
} & (
  | {
      kind: 'fixed_per_lesson';
      sessionCount: number;
      ratePerLesson: number;
      /** Missing in entries that an earlier version or another program has settled. */
      sessionIds?: string[];
    }
  | { kind: 'percent'; month: string; monthlyFeeEgp: number; percent: number; headcount: number }
);

export type CommissionWarning =
  | { message: 'no_monthly_fee'; month: string; groupId: string; groupName: string }
  | { message: 'paid_otherwise'; groupId: string; groupName: string }
  | { message: 'unknown_type'; type: string };

export const teacherCommissionEntries = pgTable(
  'teacher_commission_entries',
  {
    id: id(),
    tenantId: tenantId(),
    teacherId: uuid()
      .notNull()
      .references(() => teachers.id, { onDelete: 'cascade' }),
    periodStart: date().notNull(),
    periodEnd: date().notNull(),
    commissionType: text().$type<CommissionType>().notNull(),
    commissionValue: numeric().notNull(),
    computedAmount: numeric().notNull().default('0'),
    adjustment: numeric().notNull().default('0'),
    lineItems: jsonb().$type<CommissionLineItem[]>(),
    warnings: jsonb().$type<CommissionWarning[]>(),
    paidAt: instant(),
    paidMethod: text(),
    paidReference: text(),
    notes: text(),
    settledAt: createdAt(),
    settledByUserId: text(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    uniqueIndex('uniq_teacher_commission_period').on(t.tenantId, t.teacherId, t.periodStart, t.periodEnd),
    index('idx_teacher_commission_tenant_period').on(t.tenantId, t.periodStart, t.periodEnd),
    index('idx_teacher_commission_teacher').on(t.teacherId),
  ],
);

export type TeacherCommissionEntry = typeof teacherCommissionEntries.$inferSelect;

// No foreign keys to the entry and the teacher, since the history stays when they are deleted.
export const teacherCommissionAudit = pgTable(
  'teacher_commission_audit',
  {
    id: id(),
    tenantId: tenantId(),
    entryId: uuid(),
    teacherId: uuid().notNull(),
    periodStart: date().notNull(),
    periodEnd: date().notNull(),
    action: text()
      .$type<'settled' | 'adjusted' | 'paid' | 'unpaid' | 'notes_changed' | 'deleted'>()
      .notNull(),
    beforeValue: numeric(),
    afterValue: numeric(),
    detail: text(),
    userId: text(),
    createdAt: createdAt(),
  },
  t => [
    index('idx_commission_audit_tenant_period').on(t.tenantId, t.periodStart, t.periodEnd),
    index('idx_commission_audit_entry').on(t.entryId),
    index('idx_commission_audit_teacher').on(t.teacherId),
  ],
);
