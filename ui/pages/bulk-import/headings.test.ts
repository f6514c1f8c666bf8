import { expect, test } from 'vitest';
import { type TextKey, translate, translateAcademic } from '../../../common/texts.ts';
import { createRandom } from '../../../local/sample/random.ts';
import {
  groupsImportConfig,
  studentsImportConfig,
  subjectsImportConfig,
  teachersImportConfig,
} from './configs.ts';
import { headingReader } from './headings.ts';

const read = headingReader(studentsImportConfig);

test('a heading is understood by its words, in whatever order and however they are joined', () => {
  const random = createRandom('headings');
  const FIELDS: [words: string[], ofStudent: string, ofParent?: string][] = [
    [['اسم', 'إسم', 'name'], 'full_name'],
    [
      ['تليفون', 'موبايل', 'هاتف', 'جوال', 'واتساب', 'واتس اب', 'رقم موبايل', 'phone', 'mobile'],
      'phone',
      'parent_phone',
    ],
    [['صف', 'سنة', 'فرقة', 'مرحلة', 'grade'], 'grade'],
    [['ملاحظات', 'notes'], 'notes', 'notes'],
  ];
  const STUDENT = ['', 'طالب', 'الطالبه', 'student'];
  const PARENT = ['ولي الأمر', 'ولى امر الطالب', 'الأب', 'الأم', 'والد الطالب', "parent's"];
  const FILLER = ['', 'بالكامل', 'الدراسي', 'رباعى'];
  const STRANGE = ['القومي', 'الجلوس', 'الميلاد', 'المدرسة', 'المدرس', 'school'];
  const withArticle = (words: string) =>
    /^[a-z]/.test(words) ? words : words.replace(/^(?!ال|ول)(?=.)/, random.pick(['', 'ال']));

  for (let i = 0; i < 3000; i++) {
    const [words, ofStudent, ofParent] = random.pick(FIELDS);
    const isOfParent = random.chance(0.5);
    const isStrange = random.chance(0.2);
    const parts = [
      withArticle(random.pick(words)),
      withArticle(random.pick(isOfParent ? PARENT : STUDENT)),
      random.pick(FILLER),
      isStrange ? random.pick(STRANGE) : '',
    ].filter(Boolean);
    const heading = random.shuffle(parts).join(random.pick([' ', '  ', '\n', ' / ', ': ']));
    expect(read(heading)?.column.key, heading).toBe(
      isStrange ? undefined : isOfParent ? ofParent : ofStudent,
    );
  }
});

test.for([
  ['رقم ولي الأمر', 'parent_phone'],
  ['ملاحظات لولي الأمر', 'parent_notes'],
  ['موبايل 2', 'phone'],
  ['رقم', undefined],
  ['الطالب', undefined],
  ['ولي الأمر', undefined],
  ['رقم الصف', undefined],
  ['الاسم والصف', undefined],
  ['أحمد كامل', undefined],
] as const)('%s is read as %s', ([heading, key]) => {
  expect(read(heading)?.column.key).toBe(key);
});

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
        .filter(heading => headingReader(config)(heading)?.column.key !== column),
    ),
  );
  expect(unread).toEqual([]);
});
