import { expect, test } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';
import { makeCountedCentre } from '../../tests/support/counted-centre.ts';

const { api, make, query } = await startCentre({ clock: '2026-03-20T10:00Z', timeZone: 'Africa/Cairo' });

const growth = (...counts: number[]) =>
  ['Oct 25', 'Nov 25', 'Dec 25', 'Jan 26', 'Feb 26', 'Mar 26'].map((month, i) => ({
    month,
    students: counts[i] ?? 0,
  }));

test('a new centre has zeros and empty lists', async () => {
  expect(await api.dashboard.summary()).toEqual({
    totalStudents: 0,
    totalStudentsPrev: 0,
    totalCapacity: 0,
    confirmedCount: 0,
    returningCount: 0,
    newCount: 0,
    pendingRequestsTotal: 0,
    topSubject: null,
    growthData: growth(),
    teacherPerf: [],
    recentBookings: [],
    semesterStats: [],
    capacityInsights: [],
    pendingRequests: [],
  });
});

test('every figure agrees with the centre that was counted by hand', async () => {
  const { amr } = await makeCountedCentre(make);
  const parked = { teacherId: amr.id, subjectId: null, semesterId: null };
  await make.group({ ...parked, archivedForVerticalSwitchAt: new Date() });

  expect(await api.dashboard.summary()).toMatchObject({
    totalStudents: 4,
    totalStudentsPrev: 3,
    totalCapacity: 10,
    confirmedCount: 6,
    returningCount: 2,
    newCount: 2,
    topSubject: { name: 'Physics', students: 5, groups: 2, occupancy: 50 },
    growthData: growth(0, 0, 0, 3, 1, 4),
    teacherPerf: [
      { teacher: 'Amr', subject: 'Physics', students: 5, groups: 2, occupancy: 50 },
      { teacher: 'Unknown', subject: '—', students: 0, groups: 1, occupancy: 0 },
    ],
    recentBookings: [
      { studentName: 'Eman', subject: '—', group: 'Open' },
      ...['Dina', 'Bassem', 'Ali', 'Dina'].map(studentName => ({ studentName, subject: 'Physics' })),
    ],
    semesterStats: [
      { semester: 'Spring', count: 3, changePct: 0 },
      { semester: 'Winter', count: 3, changePct: 0 },
    ],
    capacityInsights: [
      { groupName: 'Physics A', teacherName: 'Amr', filled: 3, capacity: 2, pct: 150 },
      { groupName: 'Physics B', subjectName: 'Physics', filled: 2, capacity: 8, pct: 25 },
    ],
    pendingRequests: [
      {
        studentName: 'Applicant 4',
        subjectName: 'Physics',
        groupName: 'Physics B',
        paymentMethod: 'e_wallet',
      },
      ...[3, 2, 1].map(i => ({ studentName: `Applicant ${i}`, groupName: null })),
    ],
    pendingRequestsTotal: 5,
  });

  // In Cairo this is February already, in the winter semester.
  await query(
    `update subscriptions set created_at = '2026-01-31T22:30Z' where created_at = '2026-03-05T12:00Z'`,
  );
  expect(await api.dashboard.summary()).toMatchObject({
    growthData: growth(0, 0, 0, 3, 2, 3),
    semesterStats: [{ count: 2, changePct: -50 }, { count: 4 }],
  });

  await make.semester({ startDate: '2026-07-01', endDate: '2026-08-31' });
  const [coming] = (await api.dashboard.summary()).semesterStats;
  expect(coming).toMatchObject({ count: 0, changePct: 0 });
});

test('the dashboard counts what the lists show: full groups too', async () => {
  const filled = await make.group({ name: 'Filled', capacity: 1, status: 'inactive' });
  await make.enrolment({ groupId: filled.id });
  const { id: otherMode } = await make.group({ archivedForVerticalSwitchAt: new Date() });
  await make.enrolment({ groupId: otherMode });
  const [plain, shown] = [await api.dashboard.summary(), await api.dashboard.summary({ asShown: true })];
  expect(shown.totalCapacity).toBe(plain.totalCapacity + 1);
  expect(shown.confirmedCount).toBe(plain.confirmedCount - 2); // also leaves out the archived group Old
  expect(shown.newCount).toBe(plain.newCount - 1);
  expect([plain, shown].map(({ recentBookings: [last] }) => last?.group === 'Filled')).toEqual([false, true]);
  expect(shown.capacityInsights).toContainEqual(expect.objectContaining({ groupName: 'Filled', pct: 100 }));
});

test('the screens don’t compare a running semester, nor let groups that are full or over hide those with a seat left', async () => {
  await query('truncate groups, semesters cascade');
  const [running, over] = [
    await make.semester({ startDate: '2026-03-01', endDate: '2026-03-20' }),
    await make.semester({ startDate: '2026-01-01', endDate: '2026-02-28' }),
  ];
  for (const [name, semester, capacity] of [
    ...['Full A', 'Full B', 'Full C'].map(name => [name, running, 1] as const),
    ['Over', over, 2],
    ['Open', running, 4],
  ] as const) {
    const { id: groupId } = await make.group({ name, semesterId: semester.id, capacity });
    await make.enrolment({ groupId, createdAt: new Date('2026-01-15') });
  }
  const [plain, shown] = [await api.dashboard.summary(), await api.dashboard.summary({ asShown: true })];
  const namesIn = ({ capacityInsights }: typeof shown) => capacityInsights.map(({ groupName }) => groupName);
  expect(namesIn(plain)).toEqual(['Full A', 'Full B', 'Full C', 'Over']);
  expect(namesIn(shown)).toEqual(['Open', 'Full A', 'Full B', 'Full C']);
  expect(shown.runningPcts).toEqual([100, 100, 100, 25]); // without Over
  expect(plain.semesterStats).toMatchObject([{ count: 0, changePct: -100 }, { count: 5 }]);
  expect(shown.semesterStats).toMatchObject([{ count: 0, changePct: 0 }, { count: 5 }]);
});
