/*
 * Leads every builder to `row`, which inserts a single row and returns it as the database stored
 * it. `group` and `enrolment` first settle the ids they refer to through `idOr`, which may call
 * further builders. One counter serves them all and keeps the generated names, phone numbers and
 * codes apart.
 */
import type { PgTable } from 'drizzle-orm/pg-core';
import { addDays, toDay } from '../../common/day.ts';
import { normalizePhone } from '../../common/phone.ts';
import { type Database, schema } from '../../db/client.ts';
import { ALPHA } from '../../local/sample/index.ts';

type Values<T extends PgTable> = Partial<T['$inferInsert']>;
export type Builders = ReturnType<typeof createBuilders>;

/**
 * Writes rows directly to the tables, for the centre Alpha unless `tenantId` is given. Values that a test leaves out are
 * valid, and different in each row. The rows to which a row refers are made too, unless their id is given, or null.
 */
export function createBuilders(db: Database, now: () => number) {
  // The numbers of one table can have gaps: the first group takes 1, and the teacher, subject and
  // semester made for it take 2, 3 and 4.
  let count = 0;
  // Reads the clock at each call, so rows made after it was moved get dates around the new time.
  const day = (offset = 0) => addDays(toDay(now()), offset);

  /** For any table: `make.row(schema.products, { name: 'مذكرة' })`. */
  async function row<T extends PgTable>(
    table: T,
    values: Omit<T['$inferInsert'], 'tenantId'> & { tenantId?: string },
  ) {
    const [stored] = await db
      .insert(table as PgTable)
      .values({ ...values, tenantId: values.tenantId ?? ALPHA })
      .returning();
    return stored as T['$inferSelect'];
  }

  // Null is handed on as it is, which allows a group without a teacher. `build` is a function, so
  // that nothing is inserted when an id is given.
  const idOr = async <Id>(given: Id | undefined, build: () => Promise<{ id: string }>) =>
    given === undefined ? (await build()).id : given;

  const teacher = (values: Values<typeof schema.teachers> = {}) =>
    row(schema.teachers, { name: `مدرس ${++count}`, ...values });

  const subject = (values: Values<typeof schema.subjects> = {}) =>
    row(schema.subjects, { name: `مادة ${++count}`, ...values });

  /** The current one, by the time that `setClock` has set. */
  const semester = (values: Values<typeof schema.semesters> = {}) =>
    row(schema.semesters, { name: `فصل ${++count}`, startDate: day(-90), endDate: day(90), ...values });

  async function group(values: Values<typeof schema.groups> = {}) {
    const { tenantId = ALPHA } = values;
    // Fixed before the first wait, because the builders below raise `count`, and groups made at
    // the same time could otherwise read the same number.
    const number = ++count;
    const teacherId = await idOr(values.teacherId, () => teacher({ tenantId }));
    const subjectId = await idOr(values.subjectId, () => subject({ tenantId }));
    const semesterId = await idOr(values.semesterId, () => semester({ tenantId }));
    // Links the teacher to the subject as well. With given ids, the pair may exist already, which
    // must not fail; if one of them is null, there is no pair.
    if (teacherId && subjectId) {
      await db
        .insert(schema.subjectTeachers)
        .values({ tenantId, teacherId, subjectId })
        .onConflictDoNothing();
    }
    // The ids come after `values`, since a `teacherId: undefined` in there would otherwise replace
    // the one just settled.
    return row(schema.groups, {
      name: `مجموعة ${number}`,
      capacity: 20,
      scheduleJson: {
        days: ['Saturday', 'Tuesday'],
        start_time: '16:00',
        end_time: '17:30',
        location: `قاعة ${number}`,
      },
      ...values,
      teacherId,
      subjectId,
      semesterId,
    });
  }

  function student(values: Values<typeof schema.students> = {}) {
    // Seven digits complete the number: a count of 5 gives 01010000005 for the student and
    // 01220000005 for the parent.
    const digits = String(++count).padStart(7, '0');
    // Settled first, so that the normalized forms below follow a number that the test has given.
    const { phone = `0101${digits}`, parentPhone = `0122${digits}` } = values;
    return row(schema.students, {
      fullName: `طالب ${count}`,
      email: `family${count}@example.test`,
      gender: 'male',
      phoneNormalized: normalizePhone(phone),
      parentPhoneNormalized: normalizePhone(parentPhone),
      ...values,
      phone,
      parentPhone,
    });
  }

  async function enrolment(values: Values<typeof schema.subscriptions> = {}) {
    // A student or group made here belongs to the same centre as the enrolment.
    const { tenantId = ALPHA } = values;
    // Codes contain neither 0 nor 1.
    const digits = (++count).toString(8).replace(/\d/g, digit => String(Number(digit) + 2));
    // Adding 2 turns the octal digits 0 to 7 into 2 to 9: a count of 8 is 10 in octal, becomes 32,
    // and is filled up to TTTT32.
    return row(schema.subscriptions, {
      startDate: day(-30),
      createdAt: new Date(now()),
      attendanceCode: digits.padStart(6, 'T'),
      ...values,
      studentId: await idOr(values.studentId, () => student({ tenantId })),
      groupId: await idOr(values.groupId, () => group({ tenantId })),
    });
  }

  return { row, teacher, subject, semester, group, student, enrolment };
}
