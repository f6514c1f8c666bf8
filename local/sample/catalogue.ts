/*
 * Stores the semesters, grades, subjects and teachers, and links each teacher to the subject of
 * their specialization. The stored subjects supply the teachers' specializations, and the stored
 * rows of both supply the ids for the links, so the order of the calls matters. A separate step
 * adds subjects and a teacher that are no longer in use.
 */
import { addDays } from '../../common/day.ts';
import { schema } from '../../db/client.ts';
import type { Gender } from '../../db/schema/academic.ts';
import { instantOn, type NewRow, type Sample } from './context.ts';
import { drawFamily, drawFirstName, drawGender, drawPhone } from './people.ts';

/** Subjects by grade level. */
const OFFER = {
  'الصف الثالث الإعدادي': ['العلوم', 'الدراسات الاجتماعية', 'الجبر والهندسة'],
  'الصف الأول الثانوي': ['اللغة العربية', 'اللغة الفرنسية', 'التاريخ'],
  'الصف الثاني الثانوي': ['اللغة الإنجليزية', 'الرياضيات البحتة', 'الأحياء'],
  'الصف الثالث الثانوي': ['الفيزياء', 'الكيمياء', 'التفاضل والتكامل'],
};

/** One for each subject, in the same order. Only the second can sign in. */
const TEACHERS: [name: string, login: string, gender: Gender, title: string][] = [
  ['عصام عبد الحميد', 'essam', 'male', 'Mr.'],
  ['هبة مصطفى', 'teacher', 'female', 'Ms.'],
  ['جورج نبيل', 'george', 'male', 'Mr.'],
  ['رضا الشرقاوي', 'reda', 'male', 'Mr.'],
  ['ماريان عادل', 'marian', 'female', 'Ms.'],
  ['صلاح أبو زيد', 'salah', 'male', 'Mr.'],
  ['دينا الألفي', 'dina', 'female', 'Ms.'],
  ['مدحت البحيري', 'medhat', 'male', 'Mr.'],
  ['إيمان عبد الفتاح', 'eman', 'female', 'Dr.'],
  ['حازم القاضي', 'hazem', 'male', 'Dr.'],
  ['نجلاء الصاوي', 'naglaa', 'female', 'Dr.'],
  ['ممدوح سلامة', 'mamdouh', 'male', 'Prof.'],
];

/**
 * Teachers take these in turn, so numbers 0, 5 and 10 have the same terms.
 */
const COMMISSIONS = [
  { commissionType: 'percent', commission: '60' },
  { commissionType: 'percent', commission: '50' },
  { commissionType: 'fixed_per_lesson', commission: '400' },
  { commissionType: 'percent', commission: '65' },
  { commissionType: 'none', commission: '0' },
] as const;

export async function addCatalogue(sample: Sample) {
  const { add, sizes, today } = sample;
  const createdAt = instantOn(addDays(today, -380));
  await add(schema.semesters, semestersAround(today));
  await add(
    schema.grades,
    Object.keys(OFFER).map(name => ({ name, createdAt })),
  );
  const subjects = await add(
    schema.subjects,
    Object.entries(OFFER).flatMap(([level, names]) => names.map(name => ({ name, level, createdAt }))),
  );
  // There are 12 subjects, so teachers 0 to 11 get one each and teacher 12 starts again with the
  // first. The large sample, with 60 teachers, has five for each subject.
  const teachers = await add(
    schema.teachers,
    Array.from({ length: sizes.teachers }, (_, i) => ({
      ...teacher(sample, i),
      ...COMMISSIONS[i % COMMISSIONS.length],
      specialization: subjects[i % subjects.length]?.name,
      createdAt,
    })),
  );
  // Matched by name, so a subject name may occur only once in the offer. Otherwise its teachers
  // would be linked to both subjects.
  await add(
    schema.subjectTeachers,
    subjects.flatMap(({ id: subjectId, name }) =>
      teachers
        .filter(({ specialization }) => specialization === name)
        .map(({ id }) => ({ subjectId, teacherId: id })),
    ),
  );
}

/** Added after the groups, because those use every teacher and subject that exists. */
export async function addCatalogueArchive({ add, today }: Sample) {
  const createdAt = instantOn(addDays(today, -400));
  await add(schema.subjects, [
    { name: 'الجيولوجيا', level: 'الصف الثالث الثانوي', status: 'archived', createdAt },
    { name: 'اللغة الألمانية', level: 'الصف الأول الثانوي', status: 'inactive', createdAt },
  ]);
  await add(schema.teachers, [
    {
      name: 'فتحي عبد الرازق',
      title: 'Mr.',
      gender: 'male',
      specialization: 'الجيولوجيا',
      active: false,
      createdAt,
    },
  ]);
}

/**
 * Takes the fixed teachers first and invents the rest. The index in an invented login, such as
 * teacher12, keeps the email addresses distinct.
 */
function teacher({ random }: Sample, i: number) {
  const [name, login, gender, title] = TEACHERS[i] ?? furtherTeacher();
  // Men rotate through three portraits and women through five, by index: teacher 4, a woman, gets
  // (4 % 5) + 1 = 5.
  const portrait = gender === 'male' ? `Male ${(i % 3) + 1}` : `Female ${(i % 5) + 1}`;
  // Teachers 5, 11, 17 and so on have no picture.
  const imagePath = i % 6 === 5 ? null : `bundled:teacher-avatars/${portrait}.webp`;
  return { name, gender, title, imagePath, email: `${login}@alpha.test`, phone: `+2${drawPhone(random)}` };

  function furtherTeacher() {
    const gender = drawGender(random);
    const name = `${drawFirstName(random, gender)} ${drawFamily(random).name}`;
    return [name, `teacher${i}`, gender, gender === 'male' ? 'Mr.' : 'Ms.'] as const;
  }
}

/**
 * The semesters of this school year and the last, as far as they have begun. There are no gaps between them, so that
 * the sample has lessons on any day. The current one and the one before aren't archived.
 */
function semestersAround(today: string): NewRow<typeof schema.semesters>[] {
  // The school year starts in September. The text after the year is compared with '09': '08-31' is
  // smaller and belongs to the year before, while '09-01' is longer than '09' and so isn't
  // smaller.
  const thisYear = Number(today.slice(0, 4)) - (today.slice(5) < '09' ? 1 : 0);
  // Gives six semesters in order of date, drops those that start after today and leaves the last
  // two active. In March five have begun, so the three of last school year are inactive. The order
  // matters, because the status depends on the index.
  return [thisYear - 1, thisYear]
    .flatMap(year => {
      const next = year + 1;
      return [
        { name: `الترم الأول ${year}/${next}`, startDate: `${year}-09-01`, endDate: `${next}-01-31` },
        { name: `الترم الثاني ${year}/${next}`, startDate: `${next}-02-01`, endDate: `${next}-06-15` },
        { name: `كورس صيف ${next}`, startDate: `${next}-06-16`, endDate: `${next}-08-31` },
      ];
    })
    .filter(({ startDate }) => startDate <= today)
    .map((semester, i, begun) => ({ ...semester, status: i < begun.length - 2 ? 'inactive' : 'active' }));
}
