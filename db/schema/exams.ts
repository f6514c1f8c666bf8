/*
 * Defines the tables for exams, their questions, banks of reusable questions and the attempts of
 * students. A question row belongs to exactly one exam or one bank and goes when its parent goes.
 * An exam question may point to the bank question in `sourceBankQuestionId`, but it has its own
 * text, options and marks, so the exam stays complete when the bank question is deleted. An
 * attempt joins one student to one exam and keeps the answers and manual grades as JSON in its own
 * row. Only exams and banks store the centre; for questions and attempts it is found through the
 * parent.
 */
import {
  boolean,
  index,
  integer,
  jsonb,
  numeric,
  pgTable,
  text,
  uniqueIndex,
  uuid,
} from 'drizzle-orm/pg-core';
import { groups, semesters, students, subjects } from './academic.ts';
import { archivedForVerticalSwitchAt, createdAt, id, instant, updatedAt } from './columns.ts';
import { tenantId } from './tenant-columns.ts';

/**
 * This union is checked by TypeScript only. `$type` adds no constraint to the column, so plain SQL
 * can store other values.
 */
type QuestionType = 'mcq' | 'true_false' | 'fill_blank' | 'essay';
/**
 * The shape of each element in the `options` JSON. Rows already stored keep their old shape when
 * this type changes, so a new required field also needs a data migration. A missing Arabic text is
 * written as null, not left out.
 */
export type QuestionOption = { key: string; text: string; textAr: string | null };

/**
 * The slug is unique across all centres, so two centres can't both have an exam with the slug
 * 'algebra-1'. Deleting a subject, group or semester keeps the exam and empties the link.
 * `totalMarks` is a stored number that the table doesn't derive from the marks of the questions,
 * so changing a question leaves it as it is. The lists of statuses and modes exist in the types,
 * not as database checks.
 */
export const exams = pgTable(
  'exams',
  {
    id: id(),
    tenantId: tenantId(),
    slug: text().notNull(),
    title: text(),
    titleAr: text(),
    description: text(),
    subjectId: uuid().references(() => subjects.id, { onDelete: 'set null' }),
    groupId: uuid().references(() => groups.id, { onDelete: 'set null' }),
    semesterId: uuid().references(() => semesters.id, { onDelete: 'set null' }),
    examType: text().$type<'monthly' | 'review' | 'quiz' | 'final'>().notNull().default('monthly'),
    durationMinutes: integer().notNull().default(60),
    totalMarks: integer().notNull().default(0),
    passingMarks: integer(),
    openAt: instant().notNull(),
    closeAt: instant().notNull(),
    status: text({ enum: ['draft', 'published', 'closed', 'archived'] })
      .notNull()
      .default('draft'),
    shuffleQuestions: boolean().notNull().default(false),
    shuffleOptions: boolean().notNull().default(false),
    showScoreImmediately: boolean().notNull().default(true),
    showCorrectAnswersAfterClose: boolean().notNull().default(false),
    navigationMode: text().$type<'locked' | 'free'>().notNull().default('locked'),
    createdBy: text(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    uniqueIndex('uniq_exams_slug').on(t.slug),
    index('idx_exams_tenant').on(t.tenantId),
    index('idx_exams_subject').on(t.subjectId),
    index('idx_exams_group').on(t.groupId),
    index('idx_exams_semester').on(t.semesterId),
    index('idx_exams_status').on(t.tenantId, t.status),
  ],
);

/**
 * A row as it is read: columns without `notNull` are null when empty, not undefined.
 */
export type Exam = typeof exams.$inferSelect;

/**
 * A position is taken once per exam, and Postgres checks the index row by row. Swapping 1 and 2
 * therefore can't start by moving 1 to 2, since 2 is still taken: one row has to go to a free
 * position first. The reference to `bankQuestions`, which is declared further down, works because
 * Drizzle calls the arrow function later.
 */
export const examQuestions = pgTable(
  'exam_questions',
  {
    id: id(),
    examId: uuid()
      .notNull()
      .references(() => exams.id, { onDelete: 'cascade' }),
    position: integer().notNull(),
    questionType: text().$type<QuestionType>().notNull(),
    questionText: text(),
    questionTextAr: text(),
    options: jsonb().$type<QuestionOption[]>(),
    correctAnswer: text().notNull(),
    acceptableAnswers: jsonb().$type<string[]>(),
    marks: integer().notNull().default(1),
    explanation: text(),
    sourceBankQuestionId: uuid().references(() => bankQuestions.id, { onDelete: 'set null' }),
    imagePath: text(),
    createdAt: createdAt(),
  },
  t => [
    uniqueIndex('uniq_exam_questions_position').on(t.examId, t.position),
    index('idx_exam_questions_exam').on(t.examId),
    index('idx_exam_questions_source').on(t.sourceBankQuestionId),
    index('idx_exam_questions_image').on(t.imagePath),
  ],
);

export type ExamQuestion = typeof examQuestions.$inferSelect;

/**
 * `subjectId` has no foreign key, so it keeps its value when the subject is deleted, while
 * `exams.subjectId` becomes null. `status` and `archivedForVerticalSwitchAt` are independent: a
 * bank can be active and still be hidden by the switch.
 */
export const questionBanks = pgTable(
  'question_banks',
  {
    id: id(),
    tenantId: tenantId(),
    name: text().notNull(),
    nameAr: text(),
    description: text(),
    subjectId: uuid(),
    status: text({ enum: ['active', 'archived'] })
      .notNull()
      .default('active'),
    archivedForVerticalSwitchAt: archivedForVerticalSwitchAt(),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  t => [
    index('idx_question_banks_tenant').on(t.tenantId),
    index('idx_question_banks_subject').on(t.subjectId),
  ],
);

export type QuestionBank = typeof questionBanks.$inferSelect;

/**
 * `correctAnswer` has a default here, so a bank question can be saved without one, while an insert
 * into `examQuestions` has to give it. Code that edits the content has to set `updatedAt` itself.
 * Positions follow the same rule as in `examQuestions`.
 */
export const bankQuestions = pgTable(
  'bank_questions',
  {
    id: id(),
    bankId: uuid()
      .notNull()
      .references(() => questionBanks.id, { onDelete: 'cascade' }),
    position: integer().notNull(),
    questionType: text().$type<QuestionType>().notNull(),
    questionText: text(),
    questionTextAr: text(),
    options: jsonb().$type<QuestionOption[]>(),
    correctAnswer: text().notNull().default(''),
    acceptableAnswers: jsonb().$type<string[]>(),
    marks: integer().notNull().default(1),
    explanation: text(),
    tags: jsonb().$type<string[]>().notNull().default([]),
    imagePath: text(),
    createdAt: createdAt(),
    // Not `updatedAt()`, since moving a question to another position doesn't count.
    updatedAt: instant().notNull().defaultNow(),
  },
  t => [
    index('idx_bank_questions_bank').on(t.bankId),
    index('idx_bank_questions_image').on(t.imagePath),
    uniqueIndex('uniq_bank_questions_position').on(t.bankId, t.position),
  ],
);

export type BankQuestion = typeof bankQuestions.$inferSelect;

/**
 * A student has at most one attempt per exam, whatever its status, so a second insert fails even
 * after the first has expired. `totalMarks` has no default: each attempt stores its own figure,
 * which later changes to the exam don't touch. `score` holds up to 99999.99 and is rounded to two
 * decimals, so 12.345 is stored as 12.35.
 */
export const examAttempts = pgTable(
  'exam_attempts',
  {
    id: id(),
    examId: uuid()
      .notNull()
      .references(() => exams.id, { onDelete: 'cascade' }),
    studentId: uuid()
      .notNull()
      .references(() => students.id, { onDelete: 'cascade' }),
    sessionToken: text().notNull(),
    startedAt: createdAt(),
    submittedAt: instant(),
    score: numeric({ precision: 7, scale: 2, mode: 'number' }),
    totalMarks: integer().notNull(),
    status: text()
      .$type<'in_progress' | 'submitted' | 'expired' | 'abandoned'>()
      .notNull()
      .default('in_progress'),
    answers: jsonb().$type<Record<string, string>>().notNull().default({}),
    needsManualGrading: boolean().notNull().default(false),
    manualGrades: jsonb().$type<Record<string, number>>(),
    ipAddress: text(),
    userAgent: text(),
  },
  t => [
    uniqueIndex('uniq_exam_attempt_per_student').on(t.examId, t.studentId),
    uniqueIndex('uniq_exam_attempt_session_token').on(t.sessionToken),
    index('idx_exam_attempts_student').on(t.studentId),
    index('idx_exam_attempts_exam_status').on(t.examId, t.status),
  ],
);

/**
 * `score` is a number or null here because of `mode: 'number'`; without it, Drizzle would return a
 * string.
 */
export type ExamAttempt = typeof examAttempts.$inferSelect;
