import { randomUUID } from 'node:crypto';
import { eq } from 'drizzle-orm';
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core';
import { type Database, schema } from '../../db/client.ts';
import type { GroupSchedule } from '../../db/schema/academic.ts';

const FIRST_NAMES = {
  male: ['أحمد', 'محمد', 'يوسف', 'عمر', 'مصطفى', 'كريم', 'زياد', 'مينا', 'حسن', 'مروان', 'بيشوي'],
  female: ['مريم', 'سلمى', 'نور', 'فاطمة', 'جنى', 'ملك', 'هنا', 'مارينا', 'حبيبة', 'رنا', 'آية'],
};
const FATHERS = ['محمود', 'إبراهيم', 'سامي', 'أشرف', 'خالد', 'عادل', 'طارق', 'هاني'];
const FAMILIES = ['السيد', 'الشناوي', 'عبد الله', 'رزق', 'حجازي', 'المصري', 'منصور', 'الجندي', 'فوزي'];
const GRADES = ['الصف الأول الثانوي', 'الصف الثاني الثانوي', 'الصف الثالث الثانوي', 'الصف الثالث الإعدادي'];
const SUBJECTS = [
  ...['اللغة العربية', 'اللغة الإنجليزية', 'الرياضيات', 'الفيزياء', 'الكيمياء', 'الأحياء'],
  ...['الجيولوجيا', 'التاريخ', 'الجغرافيا', 'الفلسفة والمنطق', 'اللغة الفرنسية', 'علم النفس والاجتماع'],
];
const SCHOOL_TERMS = 8;
const DAYS: GroupSchedule['days'][] = [
  ['Saturday', 'Tuesday'],
  ['Sunday', 'Wednesday'],
  ['Monday', 'Thursday'],
];

/** A centre of ordinary size. */
export const SIZES = { semesters: 8, grades: 4, teachers: 12, subjects: 12, groups: 24, students: 240 };

/** Adds a believable school year to a centre; it goes on from the rows that are there. */
export async function fillCentre(db: Database, tenantId: string, sizes: Partial<typeof SIZES>) {
  type CentreTable = PgTable & { tenantId: PgColumn };
  type Values<T extends CentreTable> = Omit<T['$inferInsert'], 'id' | 'tenantId'>;

  async function add<T extends CentreTable, Row extends Values<T>>(
    table: T,
    count = 0,
    row: (i: number) => Row,
  ) {
    const known = await db.$count(table, eq(table.tenantId, tenantId));
    const rows = Array.from({ length: count }, (_, i) => ({ id: randomUUID(), tenantId, ...row(known + i) }));
    // In portions: a statement takes at most 65,535 values.
    for (let i = 0; i < count; i += 1000) await db.insert(table as PgTable).values(rows.slice(i, i + 1000));
    return rows;
  }

  const semesters = await add(schema.semesters, sizes.semesters, semester);
  const term =
    semesters.find(({ startDate, endDate }) => startDate <= today && today <= endDate) ?? semesters[0];
  await add(schema.grades, sizes.grades, i => ({ name: pick(GRADES, i) }));
  const teachers = await add(schema.teachers, sizes.teachers, i => ({
    ...person(i * 5 + 3),
    title: 'Mr.',
    phone: phone(i, '0100'),
    specialization: pick(SUBJECTS, i),
  }));
  const subjects = await add(schema.subjects, sizes.subjects, i => ({
    name: pick(SUBJECTS, i),
    level: pick(GRADES, i),
  }));
  const groups = await add(schema.groups, sizes.groups, i => ({
    name: `${pick(SUBJECTS, i)} - مجموعة ${Math.floor(i / SUBJECTS.length) + 1}`,
    capacity: 30,
    monthlyFeeEgp: 200 + (i % 5) * 50,
    semesterId: term?.id,
    subjectId: pick(subjects, i)?.id,
    teacherId: pick(teachers, i)?.id,
    scheduleJson: schedule(i),
  }));
  const students = await add(schema.students, sizes.students, i => {
    const { name: fullName, gender } = person(i);
    const [own, family] = [phone(i, '0101'), phone(i, '0122')];
    return {
      ...{ fullName, gender, grade: pick(GRADES, i), phone: own, parentPhone: family },
      ...{ phoneNormalized: `+2${own}`, parentPhoneNormalized: `+2${family}` },
    };
  });
  await add(schema.subscriptions, groups.length && students.length * 2, i => ({
    studentId: pick(students, i).id,
    groupId: pick(groups, i + Math.floor(i / students.length)).id,
    startDate: term?.startDate,
  }));
}

const today = new Date().toISOString().slice(0, 10);

/** Goes round the list. */
const pick = <T>(list: T[], i: number) => list[i % list.length] as T;

function person(i: number) {
  const gender = i % 2 ? ('female' as const) : ('male' as const);
  const names = [FIRST_NAMES[gender], FATHERS, FAMILIES].map((list, place) => pick(list, i * (place + 1)));
  return { name: names.join(' '), gender };
}

const phone = (i: number, operator: string) =>
  operator + String((i * 7919 + 1_234_567) % 10_000_000).padStart(7, '0');

function schedule(i: number): GroupSchedule {
  const hour = 14 + (i % 4) * 2;
  return {
    days: DAYS[i % DAYS.length] ?? [],
    start_time: `${hour}:00`,
    end_time: `${hour + 1}:30`,
    location: `قاعة ${(i % 6) + 1}`,
  };
}

/** The terms of this school year and of those before it, then short courses of any number. */
function semester(i: number) {
  if (i >= SCHOOL_TERMS) {
    const start = Date.UTC(2024, 0, i % 1000);
    const [startDate = '', endDate = ''] = [0, 30].map(days =>
      new Date(start + days * 86_400_000).toISOString().slice(0, 10),
    );
    return { name: `دورة مكثفة ${i - SCHOOL_TERMS + 1}`, startDate, endDate };
  }
  const schoolYear = Number(today.slice(0, 4)) - (today.slice(5) < '09' ? 1 : 0) - Math.floor(i / 2);
  const years = `${schoolYear}/${schoolYear + 1}`;
  const [name, startDate, endDate] =
    i % 2 === 0
      ? [`الفصل الدراسي الأول ${years}`, `${schoolYear}-09-20`, `${schoolYear + 1}-01-28`]
      : [`الفصل الدراسي الثاني ${years}`, `${schoolYear + 1}-02-07`, `${schoolYear + 1}-06-10`];
  return { name, startDate, endDate, status: i < 2 ? ('active' as const) : ('inactive' as const) };
}
