import { expect, test } from 'vitest';
import { type TextKey, translate, translateAcademic } from '../../../common/texts.ts';
import {
  groupsImportConfig,
  studentsImportConfig,
  subjectsImportConfig,
  teachersImportConfig,
} from './configs.ts';
import { headingReader } from './headings.ts';

test('what the pages call a column is understood, in both languages and wordings', () => {
  const PAGES: [config: typeof studentsImportConfig, texts: Record<string, TextKey[]>][] = [
    [
      studentsImportConfig,
      {
        full_name: ['students.table.name', 'students.form.full_name', 'groups.add_student.full_name_label'],
        phone: ['students.table.student_phone', 'groups.add_student.student_phone_label', 'common.phone'],
        parent_phone: ['students.table.parent_phone', 'groups.add_student.parent_phone_label'],
        grade: ['students.table.grade', 'students.form.academic_year', 'student_profile.grade'],
        notes: ['students.form.notes', 'groups.add_student.notes_label'],
        parent_notes: ['students.form.parent_notes', 'groups.add_student.parent_notes_label'],
      },
    ],
    [
      teachersImportConfig,
      {
        name: ['teachers.form.full_name'],
        title: ['teachers.form.title_field'],
        email: ['teachers.form.email'],
        phone: ['teachers.form.phone'],
        gender: ['teachers.form.gender'],
        specialization: ['teachers.form.specialty'],
        commission: ['teachers.form.commission'],
      },
    ],
    [
      subjectsImportConfig,
      {
        name: ['subjects.table.name', 'subjects.form.name_label'],
        level: ['subjects.table.grade', 'subjects.form.grade_label'],
        status: ['subjects.table.status'],
        teachers: ['subjects.table.teachers'],
      },
    ],
    [
      groupsImportConfig,
      {
        name: ['groups.form.name_label'],
        capacity: ['groups.form.capacity_label'],
        subject: ['groups.form.subject_label'],
        teacher: ['groups.form.teacher_label'],
        semester: ['groups.form.semester_label'],
        gender: ['groups.form.gender_label'],
        status: ['groups.form.status_label'],
      },
    ],
  ];
  const unread = PAGES.flatMap(([config, texts]) =>
    Object.entries(texts).flatMap(([column, keys]) =>
      keys
        .flatMap(key => [translate, translateAcademic].flatMap(say => [say('ar', key), say('en', key)]))
        .filter(heading => headingReader(config.columns)(heading)?.key !== column),
    ),
  );
  expect(unread).toEqual([]);
});
