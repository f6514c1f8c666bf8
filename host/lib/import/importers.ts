import { randomInt, randomUUID } from 'node:crypto';
import { EMAIL_RE } from '../../../common/email.ts';
import { withStatus } from '../../../common/group-state.ts';
import {
  choiceOf,
  GROUP_GENDERS,
  GROUP_STATUSES,
  isCapacity,
  isPercentage,
  PHONE_RE,
  SUBJECT_STATUSES,
  TEACHER_GENDERS,
} from '../../../common/import-rules.ts';
import { LONGEST_TEXT } from '../../../common/input.ts';
import { schema } from '../../../db/client.ts';
import type { Gender } from '../../../db/schema/academic.ts';
import { refused } from '../reasons.ts';
import { asStored } from '../students/record.ts';
import { freeEmails } from '../teacher-emails.ts';
import { type Importer, reject } from './batch.ts';
import { loadNames, type Names } from './names.ts';

/* A row is refused for its first error, so the order of the fields below is the order of the checks. */

const { groups, students, subjects, subjectTeachers, teachers } = schema;

export function studentImporter(
  tenantId: string,
  branchId: string | null,
): Importer<typeof students.$inferInsert & { id: string }> {
  return {
    read: row =>
      asStored({
        id: randomUUID(),
        tenantId,
        branchId,
        fullName: nameIn(row.full_name ?? row.fullName, 'full_name'),
        phone: matching(PHONE_RE, text(row.phone), 'phone'),
        parentPhone: matching(PHONE_RE, text(row.parent_phone ?? row.parentPhone), 'parent_phone'),
        email: text(row.email) || null,
        grade: text(row.grade) || null,
        notes: text(row.notes) || null,
        parentNotes: text(row.parent_notes ?? row.parentNotes) || null,
      }),
    // Many rows can be duplicates, since a corrected sheet is imported again: they must not cost a round trip each.
    async insert(db, values) {
      const stored = await db
        .insert(students)
        .values(values)
        .onConflictDoNothing()
        .returning({ id: students.id });
      const ids = new Set(stored.map(({ id }) => id));
      const duplicates = values.filter(({ id }) => !ids.has(id));
      const refusal = refused('student_identity_taken', 'Duplicate student (same name + phone)');
      return new Map(duplicates.map(student => [student, refusal]));
    },
  };
}

export function teacherImporter(tenantId: string): Importer<typeof teachers.$inferInsert> {
  return {
    read(row) {
      const commission = text(row.commission);
      if (!isPercentage(commission)) reject('commission must be a number between 0 and 100');
      const teacher = {
        tenantId,
        name: nameIn(row.name, 'name'),
        email: matching(EMAIL_RE, text(row.email).toLowerCase(), 'email'),
        phone: matching(PHONE_RE, text(row.phone), 'phone'),
        gender: text(row.gender)
          ? (choiceOf(TEACHER_GENDERS, text(row.gender)) ?? reject("gender must be 'male' or 'female'"))
          : null,
        title: text(row.title) || null,
        specialization: text(row.specialization) || null,
        commission: commission ? String(Number(commission)) : null,
        // The sheet only has percentages. With the default type, a commission would pay nothing.
        commissionType: Number(commission) > 0 ? ('percent' as const) : undefined,
      };
      return { ...teacher, imagePath: pickBundledAvatar(teacher.gender) };
    },
    async insert(db, values) {
      const emails = values.map(({ email }) => email);
      await freeEmails(db, { user: { tenantId } }, emails);
      await db.insert(teachers).values(values);
    },
  };
}

type LinkedSubject = { subject: typeof subjects.$inferInsert & { id: string }; teacherIds: string[] };

export async function subjectImporter(tenantId: string): Promise<Importer<LinkedSubject>> {
  const { find } = await loadNames(tenantId, 'teachers');
  return {
    read(row) {
      const subject = {
        id: randomUUID(),
        tenantId,
        name: nameIn(row.name, 'name'),
        level: text(row.level) || null,
        status:
          choiceOf(SUBJECT_STATUSES, text(row.status) || 'active') ??
          reject("status must be 'active', 'inactive', or 'archived'"),
      };
      const names = text(row.teachers).split(';').map(text).filter(Boolean);
      const strangers = names.filter(name => find(name).length === 0);
      if (strangers.length) rejectUnknown('teacher', strangers);
      return { subject, teacherIds: names.map(name => idOf('teacher', name, find)) };
    },
    async insert(db, values) {
      await db.insert(subjects).values(values.map(({ subject }) => subject));
      const links = values.flatMap(({ subject, teacherIds }) =>
        teacherIds.map(teacherId => ({ tenantId, subjectId: subject.id, teacherId })),
      );
      if (links.length) await db.insert(subjectTeachers).values(links);
    },
  };
}

export async function groupImporter(
  tenantId: string,
  branchId: string | null,
): Promise<Importer<typeof groups.$inferInsert>> {
  const [subject, teacher, semester] = await Promise.all([
    loadNames(tenantId, 'subjects'),
    loadNames(tenantId, 'teachers'),
    loadNames(tenantId, 'semesters'),
  ]);
  const link = (column: LinkedColumn, cell: unknown) =>
    idOf(column, text(cell) || reject(`${column} is required`), { subject, teacher, semester }[column].find);
  return {
    read: row => ({
      tenantId,
      branchId,
      name: text(row.name) || reject('name is required'),
      capacity: isCapacity(text(row.capacity))
        ? Number(row.capacity)
        : reject('capacity must be a positive integer'),
      subjectId: link('subject', row.subject),
      teacherId: text(row.teacher) ? link('teacher', row.teacher) : null,
      semesterId: link('semester', row.semester),
      gender:
        choiceOf(GROUP_GENDERS, text(row.gender) || 'mixed') ??
        reject("gender must be 'male', 'female', or 'mixed'"),
      ...withStatus(
        choiceOf(GROUP_STATUSES, text(row.status) || 'active') ??
          reject("status must be 'active' or 'inactive'"),
      ),
    }),
    async insert(db, values) {
      await db.insert(groups).values(values);
    },
  };
}

function text(cell: unknown) {
  const written = cell instanceof Object ? reject('A cell must hold a text or a number') : String(cell ?? '');
  return written.length > LONGEST_TEXT ? reject('A cell holds too long a text') : written.trim();
}

type LinkedColumn = 'subject' | 'teacher' | 'semester';

/** Refuses a name that several rows have: otherwise the wrong teacher could be paid, for example. */
function idOf(column: LinkedColumn, name: string, find: Names['find']) {
  const [found, ...others] = find(name);
  if (!found) return rejectUnknown(column, [name]);
  if (others.length === 0) return found.id;
  const message = `Several ${column}s are called "${name}"`;
  if (column === 'teacher') return reject(message, 'teacher_of_several', { name });
  const clear = [found, ...others].map(({ names }) => names.find(own => find(own).length === 1)).join(' · ');
  return reject(`${message}: ${clear}`, 'subject_of_several', { name, names: clear });
}

function rejectUnknown(column: LinkedColumn, names: string[]) {
  const message = names.map(name => `Unknown ${column}: "${name}"`).join('; ');
  const details = names.map(name => ({ name }));
  return reject(message, `unknown_${column}`, details);
}

const nameIn = (cell: unknown, column: string) =>
  text(cell).length >= 2 ? text(cell) : reject(`${column} is required (min 2 chars)`, 'name_too_short');

function matching(pattern: RegExp, value: string, column: string) {
  if (value && !pattern.test(value)) reject(`${column} has invalid format`);
  return value || null;
}

/** Files in `ui/public/teacher-avatars`. */
const BUNDLED_AVATARS = {
  male: ['Male 1.webp', 'Male 2.webp', 'Male 3.webp'],
  female: ['Female 1.webp', 'Female 2.webp', 'Female 3.webp', 'Female 4.webp', 'Female 5.webp'],
};

function pickBundledAvatar(gender: Gender | null) {
  const pool = BUNDLED_AVATARS[gender ?? 'male'];
  return `bundled:teacher-avatars/${pool[randomInt(pool.length)]}`;
}
