import type { PgTable } from 'drizzle-orm/pg-core';
import { schema } from '../../db/client.ts';
import { hashOtpCode } from '../../host/lib/booking/tokens.ts';
import type { Ground } from '../support/ground.ts';

export const MARCH = { periodStart: '2025-03-01', periodEnd: '2025-03-31' };
export const OTP_CODE = '481516';
export const PORTAL_TOKEN = 'token-of-the-exam-portal';

/** The ids, names and tokens of a centre's rows. No other row refers to the `spare…` ones. */
export type Rows = Awaited<ReturnType<typeof furnish>>;

/** Adds rows for every operation to a centre. All their names and texts contain the centre's `mark`. */
export async function furnish(ground: Ground, tenantId: string, mark: string) {
  const centre = inCentre(ground, tenantId, mark);
  const staff = await addStaff(centre);
  const teaching = await addTeaching(centre, staff.branch);
  const [bookings, lessons, exams, money] = await Promise.all([
    addBookings(centre, teaching),
    addLessons(centre, teaching),
    addExams(centre, teaching),
    addMoney(centre, teaching),
  ]);
  return { ...staff, ...teaching, ...bookings, ...lessons, ...exams, ...money };
}

type Centre = ReturnType<typeof inCentre>;
type Teaching = Awaited<ReturnType<typeof addTeaching>>;

function inCentre({ make, database }: Ground, tenantId: string, mark: string) {
  let count = 0;
  const text = () => `${mark}-${++count}`;
  return {
    make,
    mark,
    text,
    tenantId,
    query: database.query,
    named: () => ({ tenantId, name: text() }),
    add: <T extends PgTable>(table: T, values: Omit<T['$inferInsert'], 'tenantId'>) =>
      idOf(make.row(table, { ...values, tenantId })),
  };
}

const idOf = async (row: Promise<object>) => ((await row) as { id: string }).id;

async function addStaff({ add, mark, query, text }: Centre) {
  const ownerEmail = `owner@${mark}.test`;
  const userWith = async (email: string): Promise<string> =>
    (await query('select id from "user" where email = $1', [email]))[0].id;
  const owner = await userWith(ownerEmail);
  await add(schema.branches, { name: text(), isDefault: true });
  await add(schema.activityLog, { action: 'auth.signin', description: text() });
  await add(schema.centerSettings, { value: { smtpFromName: text() } });
  await add(schema.formConfigs, { config: { title: text() } });
  await add(schema.meetingIntegrations, { provider: 'zoom', accountId: text() });
  return {
    ownerEmail,
    user: await userWith(`moderator@${mark}.test`),
    branch: await add(schema.branches, { name: text() }),
    notification: await add(schema.notifications, { userId: owner, type: 'user_created', title: text() }),
    ticket: await add(schema.supportTickets, { submitterEmail: ownerEmail, subject: text() }),
  };
}

async function addTeaching({ add, make, named, tenantId, text }: Centre, branchId: string) {
  const pay = { commissionType: 'fixed_per_lesson', commission: '100' } as const;
  const email = `${text()}@example.test`;
  const { id: teacher, name: teacherName } = await make.teacher({ ...named(), ...pay, email });
  const { id: subject, name: subjectName } = await make.subject(named());
  const { id: semester, name: semesterName } = await make.semester(named());
  const taught = { teacherId: teacher, subjectId: subject, semesterId: semester, branchId };
  const online = { deliveryMode: 'online', meetingUrl: `https://meet.example/${text()}` } as const;
  const group = await idOf(make.group({ ...named(), ...taught, ...online }));
  const { id: student, phone } = await make.student({ tenantId, fullName: text(), branchId });
  return {
    ...{ teacher, teacherName, subject, subjectName, semester, semesterName, group, student },
    studentPhone: phone as string,
    enrolment: await idOf(make.enrolment({ tenantId, studentId: student, groupId: group })),
    grade: await add(schema.grades, named()),
    spareTeacher: await idOf(make.teacher(named())),
    spareSubject: await idOf(make.subject(named())),
    spareSemester: await idOf(make.semester(named())),
    spareGroup: await idOf(make.group({ ...named(), ...taught })),
    spareStudent: await idOf(make.student({ tenantId, fullName: text(), branchId })),
  };
}

async function addBookings({ add, mark, text }: Centre, { subject, group }: Teaching) {
  const [cancelToken, prepaidCode] = [`${mark}-cancel-token`, `${mark}-prepaid-code`];
  const wish = { parentPhone: '01005550001', subjectId: subject, requestedGroupId: group };
  return {
    cancelToken,
    prepaidCode,
    request: await add(schema.bookingRequests, {
      ...wish,
      studentName: text(),
      parentEmail: 'family@example.test',
      cancelToken,
    }),
    bookingCode: await add(schema.bookingCodes, { code: prepaidCode }),
    otp: await add(schema.bookingOtps, {
      email: `${text()}@example.test`,
      codeHash: hashOtpCode(OTP_CODE),
      expiresAt: new Date(Date.now() + 86_400_000),
    }),
  };
}

async function addLessons({ add, text }: Centre, { group: groupId, student: studentId }: Teaching) {
  const startedAt = new Date('2025-03-15T14:00:00Z');
  const session = await add(schema.attendanceSessions, { groupId, startedAt });
  await add(schema.attendanceCheckins, { sessionId: session, studentId });
  return {
    session,
    spareSession: await add(schema.attendanceSessions, { groupId, startedAt, status: 'closed' }),
    override: await add(schema.lessonScheduleOverrides, {
      groupId,
      originalDate: '2025-03-08',
      originalStartTime: '16:00',
      action: 'cancelled',
      reason: text(),
    }),
  };
}

async function addExams(
  { add, mark, named, text }: Centre,
  { group: groupId, student: studentId }: Teaching,
) {
  const window = { openAt: new Date(MARCH.periodStart), closeAt: new Date(MARCH.periodEnd) };
  const exam = await add(schema.exams, { ...window, slug: text(), title: text(), groupId, totalMarks: 2 });
  const bank = await add(schema.questionBanks, named());
  const essay = (position: number) =>
    ({ position, questionType: 'essay', questionText: text(), correctAnswer: '' }) as const;
  return {
    exam,
    bank,
    question: await add(schema.examQuestions, { examId: exam, ...essay(1) }),
    nextQuestion: await add(schema.examQuestions, { examId: exam, ...essay(2) }),
    bankQuestion: await add(schema.bankQuestions, { bankId: bank, ...essay(1) }),
    nextBankQuestion: await add(schema.bankQuestions, { bankId: bank, ...essay(2) }),
    attempt: await add(schema.examAttempts, {
      examId: exam,
      studentId,
      sessionToken: `${PORTAL_TOKEN}-${mark}`,
      score: 0,
      totalMarks: 2,
      status: 'submitted',
      needsManualGrading: true,
    }),
  };
}

async function addMoney({ add, named, text }: Centre, { student: studentId, teacher: teacherId }: Teaching) {
  const product = await add(schema.products, { ...named(), price: '50', currentStock: 10 });
  const tier = await add(schema.membershipTiers, { ...named(), rank: 1 });
  const commission = await add(schema.teacherCommissionEntries, {
    ...MARCH,
    teacherId,
    commissionType: 'fixed_per_lesson',
    commissionValue: '100',
  });
  await add(schema.teacherCommissionAudit, { ...MARCH, teacherId, entryId: commission, action: 'settled' });
  await add(schema.productStockMovements, { productId: product, type: 'initial', qty: 10 });
  await add(schema.membershipAudit, { studentId, toTierId: tier, action: 'paid', reason: text() });
  return {
    product,
    tier,
    commission,
    spareTier: await add(schema.membershipTiers, { ...named(), rank: 2, entryMode: 'paid', priceEgp: 200 }),
    membership: await add(schema.studentMemberships, {
      studentId,
      tierId: tier,
      paidAmountEgp: 100,
      paidAt: new Date(),
    }),
    sale: await add(schema.productSales, {
      productId: product,
      studentId,
      qty: 1,
      unitPrice: '50',
      total: '50',
    }),
  };
}
