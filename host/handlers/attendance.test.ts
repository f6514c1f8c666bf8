import { afterEach, expect, onTestFinished, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';

const { ground, host, api, make, query, hostOf } = await startCentre();
const { attendance } = api;

afterEach(() => {
  ground.control.answer('attendance-session-code', null);
  ground.control.answer('attendance-door-token', null);
});

const openSession = async (groupId?: string) =>
  attendance.createSession({ groupId: groupId ?? (await make.group()).id });
const ids = (rows: { id: string }[]) => rows.map(({ id }) => id);

test.each([
  [{}, 30],
  [{ rotationSeconds: 0 }, 10],
  [{ rotationSeconds: 900 }, 300],
  [{ rotation_seconds: 45, rotationSeconds: 60 }, 45],
])('a session begun with %o turns its code every %i seconds', async (rotation, rotationSeconds) => {
  const { id, name } = await make.group();
  const session = await host.call('attendance.createSession', { group_id: id, ...rotation });
  expect(session).toMatchObject({ status: 'open', method: 'both', rotationSeconds, group: { id, name } });
});

test('a session is closed, archived, restored, and deleted once nobody is checked in', async () => {
  const [{ id }, student] = await Promise.all([openSession(), make.student()]);
  expect((await attendance.closeSession(id)).closedAt).toBeInstanceOf(Date);
  await expect(attendance.addCheckin(id, student.id)).rejects.toThrow('Session is closed');
  expect(await attendance.reopenSession(id)).toMatchObject({ status: 'open', closedAt: null });
  await attendance.addCheckin(id, student.id);

  expect(await attendance.archiveSession(id)).toMatchObject({ status: 'closed', closedAt: null });
  expect(ids(await attendance.listSessions())).not.toContain(id);
  expect(ids(await attendance.listArchivedSessions())).toEqual([id]);
  await attendance.restoreSession(id);
  expect((await attendance.listSessions())[0]).toMatchObject({ id, status: 'closed' });

  await expect(attendance.deleteSession(id)).rejects.toThrow('Cannot delete session with check-ins');
  await attendance.removeCheckin(id, student.id);
  await attendance.deleteSession(id);
  expect(await attendance.getSession(id)).toBeNull();
  await expect(attendance.closeSession(id)).rejects.toThrow('Session not found');
  expect(
    await query('select action from activity_log where resource_id = $1 order by created_at', [id]),
  ).toEqual([{ action: 'attendance.session_open' }, { action: 'attendance.session_close' }]);
});

test("another centre's sessions, groups and students are out of reach", async () => {
  const { attendance: beta } = (await hostOf('owner@beta.test')).api;
  const { groupId, studentId } = await make.enrolment();
  const { id } = await openSession(groupId);
  await attendance.addCheckin(id, studentId);
  const own = await beta.createSession({ groupId: (await make.group({ tenantId: BETA })).id });

  await expect(beta.createSession({ groupId })).rejects.toThrow('Group does not belong to your tenant');
  await expect(beta.addCheckin(own.id, studentId)).rejects.toThrow('Student does not belong to your tenant');
  for (const act of [
    beta.getSession,
    beta.archiveSession,
    beta.deleteSession,
    beta.getPublicCode,
    beta.getDoorToken,
  ]) {
    await expect(act(id)).rejects.toThrow('Session does not belong to your tenant');
  }
  await beta.removeCheckin(id, studentId);
  expect([await beta.rosterFor(groupId), await beta.listCheckins(id)]).toEqual([[], []]);
  expect(await attendance.listCheckins(id)).toHaveLength(1);
});

test('of two desks that check a student in, one does; the check-in promotes, and stands if that fails', async () => {
  const [{ id }, student, other] = await Promise.all([openSession(), make.student(), make.student()]);
  await make.row(schema.membershipTiers, {
    name: 'Regular',
    rank: 1,
    entryMode: 'auto',
    autoMinAttendance: 1,
  });
  const outcomes = await Promise.allSettled([1, 2].map(() => attendance.addCheckin(id, student.id)));
  expect(outcomes.filter(({ status }) => status === 'rejected')).toMatchObject([
    { reason: { message: 'Already checked in' } },
  ]);
  expect(await query('select student_id from student_memberships')).toEqual([{ student_id: student.id }]);

  await query('alter table membership_tiers rename to gone');
  const checkin = attendance
    .addCheckin(id, other.id)
    .finally(() => query('alter table gone rename to membership_tiers'));
  expect(await checkin).toMatchObject({ studentId: other.id, method: 'manual' });
});

test('of two desks that start a lesson’s session at once, one does', async () => {
  const [{ id: groupId }, other] = [await make.group(), await hostOf('admin@alpha.test')];
  const start = (desk: typeof host) => desk.api.attendance.createSession({ groupId, alone: true });
  const outcomes = await Promise.allSettled([start(host), start(other), start(host)]);
  const refusal = { reason: { reason: 'session_just_started' } };
  expect(outcomes.filter(({ status }) => status === 'rejected')).toMatchObject([refusal, refusal]);
  const [{ id = '' } = {}] = await attendance.listSessions({ groupId });
  await attendance.closeSession(id);
  await start(other);
});

test.each([
  ['2026-03-07T16:00', '2026-03-10T15:50', ['code', 'qr']],
  ['2026-03-09T22:30', '2026-03-10T00:10', []], // a lesson in Ramadan
])(
  'of the check-ins to a session begun at %s, those at %s go into the next day’s: %j',
  async (startedAt, at, taken) => {
    onTestFinished(() => ground.setClock(null));
    await ground.setClock('2026-03-10T16:00');
    const { id: groupId } = await make.group();
    const earlier = { groupId, startedAt: new Date(startedAt), status: 'closed' } as const;
    const { id: sessionId } = await make.row(schema.attendanceSessions, earlier);
    const checkIn = async (method: 'qr' | 'code' | 'manual', checkedInAt: string) => {
      const { id: studentId } = await make.student();
      const row = { sessionId, studentId, method, checkedInAt: new Date(checkedInAt) };
      await make.row(schema.attendanceCheckins, row);
    };
    await checkIn('qr', startedAt);
    for (const method of ['qr', 'code', 'manual'] as const) await checkIn(method, at);
    const { id } = await attendance.createSession({ groupId, alone: true });
    expect((await attendance.listCheckins(id)).map(({ method }) => method).sort()).toEqual(taken);
  },
);

test('only active enrolments stand on the roster and have a code that checks in', async () => {
  const { groupId, studentId } = await make.enrolment({ attendanceCode: 'ABC234' });
  await make.enrolment({ groupId, attendanceCode: 'GXNE22', status: 'cancelled' });
  await make.enrolment({ attendanceCode: 'ELSE22' });
  const { id: sessionId } = await openSession(groupId);
  const byCode = (studentAttendanceCode: string) =>
    host.call('attendance.addCheckin', { sessionId, studentAttendanceCode });

  const guest = await make.student();
  await attendance.addCheckin(sessionId, guest.id);
  expect(ids(await attendance.rosterFor(groupId))).toEqual([studentId]);
  expect(ids(await attendance.rosterFor({ groupId, sessionId })).sort()).toEqual(
    [studentId, guest.id].sort(),
  );
  await expect(byCode('GXNE22')).rejects.toMatchObject({ code: 'INVALID_ATTENDANCE_CODE' });
  await expect(byCode('ELSE22')).rejects.toMatchObject({ code: 'CODE_GROUP_MISMATCH' });
  await expect(byCode('  ')).rejects.toThrow('Student attendance code is required');
  expect(await byCode(' abc234 ')).toMatchObject({ studentId });
});

test('who joined the group after a roll was begun is on it until it is closed, and was not in that lesson', async () => {
  const [{ groupId }, late] = [await make.enrolment(), await make.student()];
  const { id: sessionId } = await openSession(groupId);
  await api.subscriptions.create({ groupId, studentId: late.id });
  const lacking = async () =>
    ids((await attendance.rosterFor({ groupId, sessionId })).filter(({ wasSeated }) => !wasSeated));
  expect(await lacking()).toEqual([]);
  await attendance.closeSession(sessionId);
  expect(await lacking()).toEqual([late.id]);
});

test('a device that checked a student in waits before it does so for another in another session', async () => {
  const [first, second] = await Promise.all([openSession(), openSession()]);
  const [a, b] = await Promise.all([make.student(), make.student()]);
  const checkIn = (session: { id: string }, student: { id: string }) =>
    host.call('attendance.addCheckin', {
      sessionId: session.id,
      studentId: student.id,
      deviceFingerprint: 'phone',
    });
  const ago = (minutes: number) =>
    query(`update attendance_checkins set checked_in_at = now() - $1 * interval '1 minute'`, [minutes]);

  await checkIn(first, a);
  await checkIn(first, b);
  await attendance.removeCheckin(first.id, b.id);
  await checkIn(second, a);
  await ago(10);
  await expect(checkIn(second, b)).rejects.toMatchObject({
    code: 'DEVICE_COOLDOWN_ACTIVE',
    message: expect.stringContaining('last 30 minutes'),
  });
  await make.row(schema.centerSettings, {
    key: 'default',
    value: { attendanceFingerprintCooldownMinutes: '9.5' },
  });
  expect(await checkIn(second, b)).toMatchObject({ deviceFingerprint: 'phone' });
});

test('the code is asked for with the door token, or without where there is none', async () => {
  const { id } = await openSession();
  const lastQuery = () =>
    ground.control.requests.findLast(({ name }) => name === 'attendance-session-code')?.body;

  ground.control.answer('attendance-door-token', { status: 500 });
  expect(await attendance.getPublicCode(id)).toMatchObject({ publicCode: expect.stringMatching(/^\d{6}$/) });
  expect(lastQuery()).not.toHaveProperty('t');
  await expect(attendance.getDoorToken(id)).rejects.toMatchObject({ code: 'HTTP_500' });

  ground.control.answer('attendance-door-token', { body: { token: 'a&b' } });
  ground.control.answer('attendance-session-code', { body: {} });
  expect(await attendance.getPublicCode(id)).toEqual({
    publicCode: null,
    codeExpiresAt: null,
    rotationSeconds: 30,
  });
  expect(lastQuery()).toMatchObject({ sessionId: id, t: 'a&b' });

  ground.control.answer('attendance-session-code', { status: 503, body: 'down' });
  await expect(attendance.getPublicCode(id)).rejects.toThrow('Failed to fetch session code (HTTP 503): down');
});

test('the front desk may look, but not take attendance', async () => {
  const { attendance: desk } = (await hostOf('staff@alpha.test')).api;
  const { id, groupId } = await openSession();
  expect(await desk.getSession(id)).toMatchObject({ id });
  const writes = [
    () => desk.createSession({ groupId }),
    () => desk.closeSession(id),
    () => desk.deleteSession(id),
    () => desk.addCheckin(id, id),
    () => desk.removeCheckin(id, id),
  ];
  for (const write of writes) await expect(write()).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
});
