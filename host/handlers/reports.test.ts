import { expect, test } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';
import { makeCountedCentre } from '../../tests/support/counted-centre.ts';

const { api, make, query } = await startCentre();
const { reports } = api;
const { dokki, unused, winter } = await makeCountedCentre(make);
const bookings = { total: 8, pending: 5, approved: 1, rejected: 1, cancelled: 0 };

test('the overview counts the centre; a semester narrows only its enrolments', async () => {
  const whole = await reports.overview({});
  expect(whole).toMatchObject({
    totals: { students: 5, teachers: 1, subjects: 3, groups: 3, activeSubscriptions: 5 },
    attendance: { sessions: 3, checkins: 5, avgPerSession: 5 / 3 },
    bookings,
  });
  expect(await reports.overview({ semesterId: winter.id })).toEqual({
    ...whole,
    totals: { ...whole.totals, activeSubscriptions: 2 },
  });
});

test('a branch counts through its groups, and reports nothing without any', async () => {
  expect(await reports.overview({ branchId: dokki.id })).toMatchObject({
    totals: { students: 1, teachers: 2, subjects: 2, groups: 1, activeSubscriptions: 4 },
    attendance: { sessions: 2, checkins: 3, avgPerSession: 1.5 },
    bookings,
  });
  const { totals } = await reports.overview({ branchId: dokki.id, asShown: true });
  expect(totals.students).toBe(4); // like the list of students: with guests and students without a branch
  const scope = { branchId: unused.id };
  expect(await reports.overview(scope)).toMatchObject({ totals: { students: 0 }, bookings: { total: 0 } });
  for (const list of [reports.bySubject, reports.byTeacher, reports.byGroup])
    expect(await list(scope)).toEqual([]);
});

test('the trend has the months of the last half year that have enrolments of any status', async () => {
  const move = (age: string, which: string) =>
    query(
      `update subscriptions set created_at = now() - $1::interval where ${which}
      returning to_char(created_at, 'YYYY-MM') as month`,
      [age],
    );
  await move('6 months 1 day', 'true');
  const [earlier] = await move('4 months', `status in ('pending', 'confirmed')`);
  const [later] = await move('1 month', `status = 'cancelled'`);
  expect((await reports.overview({})).trend).toEqual([
    { ...earlier, subscriptions: 2 },
    { ...later, subscriptions: 1 },
  ]);
  expect((await reports.overview({ branchId: dokki.id })).trend).toEqual([]);
});

test('subjects and teachers are ranked by their active enrolments', async () => {
  expect(await reports.bySubject({})).toMatchObject([
    { name: 'Physics', groups: 2, teachers: 1, students: 4 },
    { name: 'Biology', groups: 1, teachers: 1, students: 1 },
    { name: 'Art', groups: 0, teachers: 0, students: 0 },
  ]);
  expect(await reports.bySubject({ branchId: dokki.id, semesterId: winter.id })).toMatchObject([
    { name: 'Biology', groups: 1, students: 1 },
  ]);
  expect(await reports.byTeacher({ semesterId: winter.id })).toMatchObject([
    { name: 'Amr', specialization: 'Mechanics', subjects: 1, groups: 1, students: 1 },
  ]);
});

test('groups show how full and how well attended they are, uncapped and never divided by zero', async () => {
  expect(await reports.byGroup({})).toMatchObject([
    { name: 'Physics A', teacher: 'Amr', enrolled: 3, utilization: 1.5, checkins: 3, attendanceRate: 0.5 },
    { name: 'Old', status: 'inactive', enrolled: 1, utilization: 0.25, sessions: 0, attendanceRate: 0 },
    { name: 'Physics B', subject: 'Physics', enrolled: 1, sessions: 1, attendanceRate: 2 },
    { name: 'Open', subject: null, teacher: null, utilization: 0, deliveryMode: 'online' },
  ]);
});

test('after a switch of wording, the screens’ reports leave out parked rows', async () => {
  for (const table of ['students', 'teachers', 'subjects', 'groups'])
    await query(`update ${table} set archived_for_vertical_switch_at = now()`);
  const [teacher, subject] = [await make.teacher({ name: 'Nour' }), await make.subject({ name: 'Law' })];
  const own = { teacherId: teacher.id, subjectId: subject.id };
  const full = await make.group({ ...own, name: 'Law A', capacity: 1, status: 'inactive' });
  await make.group({ ...own, name: 'Law B' });
  await make.enrolment({ groupId: full.id });

  const asShown = { asShown: true } as const;
  expect((await reports.overview(asShown)).totals).toEqual({
    students: 1,
    teachers: 1,
    subjects: 1,
    groups: 2,
    activeSubscriptions: 1,
  });
  expect(await reports.bySubject(asShown)).toMatchObject([{ name: 'Law', groups: 2, students: 1 }]);
  expect(await reports.byTeacher(asShown)).toMatchObject([{ name: 'Nour', groups: 2, students: 1 }]);
  expect(await reports.byGroup(asShown)).toMatchObject([{ name: 'Law A' }, { name: 'Law B' }]);
});
