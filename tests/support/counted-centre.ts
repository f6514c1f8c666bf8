/*
 * Fills a centre with a small, fixed set of rows. Branches, semesters, subjects and teachers come
 * first, then groups and students, and last the enrolments, attendance and booking requests,
 * because later rows store the ids of earlier ones. Two rows of a second tenant follow, and the
 * caller gets back four of the records to refer to.
 */
import { schema } from '../../db/client.ts';
import { BETA } from '../../local/sample/index.ts';
import type { Ground } from './ground.ts';

/**
 * Small enough to count by hand. The enrolments were made in 2026, on the days in brackets (month-day).
 *
 *     group     subject  teacher       semester  branch  seats  enrolments
 *     Physics A Physics  Amr           Spring    Dokki   2      Ali (3-5), Bassem (3-6), Dina (3-7)
 *     Physics B Physics  Amr           Winter    -       8      Ali (1-10), Eman confirmed (1-11), Dina pending (2-1)
 *     Old       Biology  Mona, gone    Winter    Dokki   4      Bassem (1-12); archived
 *     Open      -        -             Spring    -       0      Eman cancelled (3-8)
 */
export async function makeCountedCentre(make: Ground['make']) {
  // No group is held at `unused`, though Bassem's own record points to it.
  const [dokki, unused] = [
    await make.row(schema.branches, { name: 'Dokki' }),
    await make.row(schema.branches, { name: 'Unused' }),
  ];
  // Winter ends the day before Spring begins, and each enrolment below is dated within its group's
  // semester.
  const winter = await make.semester({ name: 'Winter', startDate: '2026-01-01', endDate: '2026-02-28' });
  const spring = await make.semester({ name: 'Spring', startDate: '2026-03-01', endDate: '2026-05-31' });
  const physics = await make.subject({ name: 'Physics' });
  const biology = await make.subject({ name: 'Biology' });
  await make.subject({ name: 'Art' });
  const amr = await make.teacher({ name: 'Amr', specialization: 'Mechanics' });
  const mona = await make.teacher({ name: 'Mona', active: false });

  const ofAmr = { subjectId: physics.id, teacherId: amr.id };
  const a = await make.group({
    ...ofAmr,
    name: 'Physics A',
    semesterId: spring.id,
    branchId: dokki.id,
    capacity: 2,
  });
  const b = await make.group({ ...ofAmr, name: 'Physics B', semesterId: winter.id, capacity: 8 });
  const old = await make.group({
    name: 'Old',
    subjectId: biology.id,
    teacherId: mona.id,
    semesterId: winter.id,
    branchId: dokki.id,
    capacity: 4,
    status: 'inactive',
    archivedAt: new Date(),
  });
  const open = await make.group({
    name: 'Open',
    subjectId: null,
    teacherId: null,
    semesterId: spring.id,
    capacity: 0,
    deliveryMode: 'online',
  });

  // Noon UTC falls on the same calendar day in zones from UTC-12 to UTC+11, so the days hold on
  // machines in any of these.
  const at = (day: string) => new Date(`2026-${day}T12:00Z`);
  const ali = await make.student({ fullName: 'Ali', branchId: dokki.id, createdAt: at('01-02') });
  const bassem = await make.student({ fullName: 'Bassem', branchId: unused.id, createdAt: at('01-02') });
  const dina = await make.student({ fullName: 'Dina', createdAt: at('01-02') });
  const eman = await make.student({ fullName: 'Eman', createdAt: at('03-02') });
  await make.student({ archivedForVerticalSwitchAt: new Date(), createdAt: at('01-02') });

  // Each of the four students appears twice, so these eight enrolments aren't eight people.
  // Physics A gets three active ones for its two seats.
  for (const [student, group, day, status] of [
    [ali, b, '01-10', 'active'],
    [eman, b, '01-11', 'confirmed'],
    [bassem, old, '01-12', 'active'],
    [dina, b, '02-01', 'pending'],
    [ali, a, '03-05', 'active'],
    [bassem, a, '03-06', 'active'],
    [dina, a, '03-07', 'active'],
    [eman, open, '03-08', 'cancelled'],
  ] as const) {
    await make.enrolment({
      studentId: student.id,
      groupId: group.id,
      createdAt: at(day),
      status: status as 'active',
    });
  }

  // Physics A has 2 + 1 = 3 check-ins over two sessions, Physics B has 2 in its one session, and
  // Dina attends none.
  for (const [group, present] of [
    [a, [ali, bassem]],
    [a, [ali]],
    [b, [ali, eman]],
  ] as const) {
    const { id } = await make.row(schema.attendanceSessions, { groupId: group.id, status: 'closed' });
    for (const student of present)
      await make.row(schema.attendanceCheckins, { sessionId: id, studentId: student.id });
  }

  const statuses = ['pending', 'pending', 'pending', 'pending', 'pending', 'approved', 'rejected', 'waiting'];
  // The index gives each applicant a distinct phone number and day, from 03-10 to 03-17; an
  // eleventh entry would make the invalid date 03-110. Only the fifth, which is the last pending
  // one, names a subject and group, since spreading `false` adds nothing.
  for (const [i, status] of statuses.entries()) {
    await make.row(schema.bookingRequests, {
      studentName: `Applicant ${i}`,
      parentPhone: `0100000000${i}`,
      status: status as 'pending',
      createdAt: at(`03-1${i}`),
      ...(i === 4 && { subjectId: physics.id, requestedGroupId: b.id, paymentMethod: 'e_wallet' }),
    });
  }

  // Another centre's rows, which must not be counted.
  await make.enrolment({ tenantId: BETA, createdAt: at('03-09') });
  await make.row(schema.bookingRequests, {
    tenantId: BETA,
    studentName: 'Other',
    parentPhone: '01011111111',
  });
  return { dokki, unused, winter, amr };
}
