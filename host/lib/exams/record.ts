import { randomBytes } from 'node:crypto';
import { eq } from 'drizzle-orm';
import { nonEmpty } from '../../../common/questions.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Exam } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { optionalText } from '../input.ts';
import { refused } from '../reasons.ts';
import { assertOwnReferences, ownedRows } from '../rows.ts';

const { exams, groups, semesters, subjects } = schema;

export const examRows = ownedRows(exams, 'Exam');

/** Converts the fields that the screens may change. */
const STORED = {
  title: optionalText,
  titleAr: optionalText,
  description: orNull,
  slug: (slug: unknown) => optionalText(slug) ?? undefined, // an exam never loses its link
  subjectId: orNull,
  groupId: orNull,
  semesterId: orNull,
  examType: (type: unknown) => type,
  durationMinutes: Number,
  passingMarks: (marks: unknown) => (marks === null ? null : Number(marks)),
  openAt: toInstant,
  closeAt: toInstant,
  shuffleQuestions: Boolean,
  shuffleOptions: Boolean,
  showScoreImmediately: Boolean,
  showCorrectAnswersAfterClose: Boolean,
  navigationMode: (mode: unknown) => (mode === 'free' ? 'free' : 'locked'),
};

type ExamFields = Partial<Pick<Exam, keyof typeof STORED>>;
export type ExamInput = Omit<ExamFields, 'openAt' | 'closeAt'> & { openAt?: string; closeAt?: string };

function orNull(value: unknown) {
  return value || null;
}

function toInstant(value: unknown) {
  return value ? new Date(value as string) : null;
}

export function toExamChanges(input: ExamInput): ExamFields {
  const sent = Object.entries(STORED).flatMap(([name, store]) => {
    const value = input[name as keyof ExamInput];
    return value === undefined ? [] : [[name, store(value)]];
  });
  return Object.fromEntries(sent);
}

export const toNewExam = (input: ExamInput): ExamFields => ({
  ...toExamChanges(input),
  description: optionalText(input.description),
  examType: input.examType || 'monthly',
  durationMinutes: Number(input.durationMinutes) || 60,
  showScoreImmediately: input.showScoreImmediately !== false,
  navigationMode: input.navigationMode === 'locked' ? 'locked' : 'free',
});

export function assertValidExam(
  exam: ExamFields,
): asserts exam is ExamFields & Pick<Exam, 'openAt' | 'closeAt'> {
  const { title, titleAr, openAt, closeAt } = exam;
  if (!nonEmpty(title) && !nonEmpty(titleAr))
    throw refused('name_required', 'Exam title is required (English or Arabic)');
  if (!openAt || !closeAt) throw refused('exam_dates_missing', 'Open and close dates are required');
  if (closeAt <= openAt) throw refused('exam_dates_reversed', 'Close date must be after open date');
}

export const assertOwnScope = (db: Database, ctx: Caller, exam: ExamFields) =>
  assertOwnReferences(db, ctx, {
    Subject: [subjects, exam.subjectId],
    Group: [groups, exam.groupId],
    Semester: [semesters, exam.semesterId],
  });

/** Without characters that look alike, since students copy the link from a blackboard. */
const SLUG_ALPHABET = 'abcdefghjkmnpqrstuvwxyz23456789';
const SLUG_TRIES = 5;

const randomSlug = () =>
  `ex_${Array.from(randomBytes(8), byte => SLUG_ALPHABET[byte % SLUG_ALPHABET.length]).join('')}`;

/** Unique in all centres, since the portal's link doesn't contain the centre. */
export async function generateUniqueSlug(db: Database) {
  for (let tries = 0; tries < SLUG_TRIES; tries++) {
    const slug = randomSlug();
    if ((await db.$count(exams, eq(exams.slug, slug))) === 0) return slug;
  }
  throw new Error(`Failed to generate a unique exam slug after ${SLUG_TRIES} tries`);
}
