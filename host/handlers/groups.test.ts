import { expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { asOneTransaction } from '../../db/connection.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';

// A Wednesday evening, after the lesson.
const { ground, host, api, make, query, hostOf, becomeUniversity } = await startCentre({
  clock: '2026-03-11T19:00:00Z',
  timeZone: 'Africa/Cairo',
});
await ground.pointAtStandIns();

const LINK = 'https://meet.example/physics';
const SCHEDULE = { days: ['monday', 'Wednesday'], start_time: '16:00', end_time: '17:00', location: null };
const makeOnline = (values: object = {}) =>
  make.group({ deliveryMode: 'online', meetingUrl: LINK, scheduleJson: SCHEDULE as never, ...values });
const enrol = async (groupId: string, student: Parameters<typeof make.student>[0]) =>
  make.enrolment({ groupId, studentId: (await make.student(student)).id });

test('a group is created with defaults in the default branch, and changed field by field', async () => {
  const [teacher, semester] = await Promise.all([make.teacher(), make.semester()]);
  const group = await host.call('groups.create', {
    name: 'Physics',
    capacity: '12',
    teacher_id: teacher.id,
    semesterId: semester.id,
    gender: null,
    monthly_fee_egp: -5,
    attendance_threshold_minutes: null,
    tenant_id: BETA,
  });
  expect(group).toMatchObject({
    capacity: 12,
    gender: 'mixed',
    monthlyFeeEgp: 0,
    attendanceThresholdMinutes: 30,
    subject: null,
    teacher: { name: teacher.name },
    semester: { startDate: semester.startDate },
    occupancyCount: 0,
  });
  expect(await query('select id from branches where is_default')).toEqual([{ id: group.branchId }]);

  const patch = { monthly_fee_egp: '', teacherId: null, lead_time_override_minutes: '45' };
  expect(await host.call('groups.update', { id: group.id, patch })).toEqual({
    ...group,
    monthlyFeeEgp: null,
    teacherId: null,
    teacher: null,
    leadTimeOverrideMinutes: 45,
  });
});

test('lists keep branch, archive and parked groups apart, and count active enrolments only', async () => {
  const branchId = crypto.randomUUID();
  const open = await make.group({ name: 'open', branchId });
  const closed = await make.group({ name: 'closed', branchId });
  await make.group({ name: 'parked', branchId, archivedForVerticalSwitchAt: new Date() });
  await make.enrolment({ groupId: open.id });
  await make.enrolment({ groupId: open.id, status: 'pending' });
  expect(await api.groups.archive(closed.id)).toMatchObject({ archivedAt: expect.any(Date) });

  expect(await api.groups.list({ branchId })).toMatchObject([{ name: 'open', occupancyCount: 1 }]);
  expect(await api.groups.listArchived({ branchId })).toMatchObject([{ name: 'closed', occupancyCount: 0 }]);
  expect((await api.groups.listAll({ branchId })).map(({ name }) => name)).toEqual([
    'parked',
    'closed',
    'open',
  ]);
  expect(await api.groups.restore(closed.id)).toMatchObject({ status: 'active', archivedAt: null });
  expect(await api.groups.teachersForSubject(open.subjectId)).toMatchObject([{ id: open.teacherId }]);
});

test("another centre's group cannot be reached, nor its teacher, subject or semester named", async () => {
  const [own, foreign] = [await make.group(), await make.group({ tenantId: BETA })];
  const { groups } = (await hostOf('owner@alpha.test')).api;
  const refusal = { message: expect.stringContaining('does not belong to your tenant') };
  for (const field of ['teacherId', 'subjectId', 'semesterId'] as const) {
    await expect(groups.create({ name: 'x', [field]: foreign[field] })).rejects.toMatchObject(refusal);
    await expect(groups.update(own.id, { [field]: foreign[field] })).rejects.toMatchObject(refusal);
  }
  for (const call of [groups.get, groups.archive, groups.delete, groups.sendMeetingLinkNow]) {
    await expect(call(foreign.id)).rejects.toMatchObject(refusal);
  }
  expect(await groups.get(crypto.randomUUID())).toBeNull();
});

test('families hear of a switch to online teaching; a changed link only leaves its trace', async () => {
  const { id } = await make.group();
  await enrol(id, { fullName: 'سلمى', email: 'switch@family.test' });
  const notices = () => ground.mail.messages.filter(({ to }) => to.includes('switch@family.test'));

  await api.groups.update(id, { deliveryMode: 'hybrid', meetingUrl: LINK });
  expect(notices()).toHaveLength(1);
  await api.groups.update(id, { deliveryMode: 'online', meetingUrl: LINK });
  await api.groups.update(id, { deliveryMode: 'offline', meetingUrl: null });
  expect(notices()).toHaveLength(1);
  expect(
    await query('select old_url, new_url from meeting_url_history where group_id = $1 order by changed_at', [
      id,
    ]),
  ).toEqual([
    { old_url: null, new_url: LINK },
    { old_url: LINK, new_url: null },
  ]);

  ground.mail.refuse('login');
  const byWhatsApp = await api.groups.update(id, { deliveryMode: 'online' });
  expect(byWhatsApp).toMatchObject({ deliveryMode: 'online' });
  expect(byWhatsApp).not.toHaveProperty('untold');
  await api.groups.update(id, { deliveryMode: 'offline' });
  ground.whatsApp.answer({ status: 500 });
  expect(await api.groups.update(id, { deliveryMode: 'online' })).toMatchObject({
    untold: [{ name: 'سلمى' }],
  });
});

test('a university student without an address is named after the switch, since the link comes by e-mail', async () => {
  await becomeUniversity();
  const { id } = await make.group();
  const phone = '01001230001';
  await enrol(id, { fullName: 'with address', parentPhone: null });
  await enrol(id, { fullName: 'without', email: null, parentPhone: null, phone });
  await enrol(id, {
    fullName: 'without, own twice',
    email: null,
    parentPhone: '+201001230002',
    phone: '01001230002',
  });
  expect(await api.groups.update(id, { deliveryMode: 'online', meetingUrl: LINK })).toMatchObject({
    untold: [{ name: 'without', phone }, { name: 'without, own twice' }],
  });
  expect(await api.groups.sendMeetingLinkNow(id)).toMatchObject({ recipients: 3, reached: 3 });
});

test('the link is not sent for a group that meets in person, or has no link or no schedule', async () => {
  const cases = [
    [{ deliveryMode: 'offline' }, 'NOT_ONLINE_GROUP'],
    [{ meetingUrl: '' }, 'NO_MEETING_URL'],
    [{ scheduleJson: { ...SCHEDULE, days: ['Someday'] } }, 'NO_SCHEDULE'],
  ] as const;
  for (const [values, code] of cases) {
    await expect(api.groups.sendMeetingLinkNow((await makeOnline(values)).id)).rejects.toMatchObject({
      code,
    });
  }
});

test('the link goes out once for each lesson, and messages and students are counted apart', async () => {
  const { id } = await makeOnline();
  await enrol(id, { email: 'both@family.test' });
  await enrol(id, { email: 'refused@family.test', parentPhone: null });
  await make.enrolment({ groupId: id, status: 'cancelled' });
  ground.mail.refuse('refused@family.test');

  const send = () => api.groups.sendMeetingLinkNow(id).catch(error => error.code);
  expect(await Promise.all([send(), send()])).toEqual(
    expect.arrayContaining(['ALREADY_SENT', { sent: 2, failed: 1, recipients: 2, reached: 1 }]),
  );
  expect(ground.mail.messages.at(-1)?.text).toContain(LINK);

  await query("update subscriptions set status = 'cancelled' where group_id = $1", [id]);
  await ground.setClock('2026-03-11T22:30:00Z'); // Thursday in Cairo
  expect(await send()).toEqual({ sent: 0, failed: 0, recipients: 0, reached: 0 });
  const claims =
    'select occurrence_date::text as day, status_summary from lesson_reminders_sent where group_id = $1';
  expect(await query(`${claims} order by day`, [id])).toEqual([
    { day: '2026-03-11', status_summary: 'sent:2 failed:1' },
    { day: '2026-03-16', status_summary: 'no_recipients' },
  ]);
});

test('a claim of another centre, which this one can’t see, fails the sending instead of holding it up for ever', async () => {
  const { id: groupId } = await makeOnline();
  const lesson = { lessonDate: '2026-03-25', lessonTime: '16:00', meetingUrl: LINK };
  await make.row(schema.lessonRemindersSent, {
    tenantId: BETA,
    groupId,
    occurrenceDate: lesson.lessonDate,
    occurrenceStartTime: lesson.lessonTime,
    reminderKind: 'manual',
  });
  const sent = api.groups.sendMeetingLinkNow(groupId, lesson);
  await expect(sent).rejects.toMatchObject({ reason: 'still_in_the_way' });
});

test('a lesson that the calendar names is announced with its own link, and again once that is mended', async () => {
  const wednesdays = 'https://meet.example/wednesdays';
  const { id } = await makeOnline({
    meetingPassword: 'of-the-group',
    meetingProvider: 'zoom',
    deliveryMode: 'hybrid',
    hybridDaySettings: { wednesday: { mode: 'online', meeting_url: wednesdays } },
  });
  await enrol(id, { email: 'moved@family.test' });
  await enrol(id, { fullName: 'to call', email: null, parentPhone: '02 27921234' });
  const lesson = { lessonDate: '2026-03-20', lessonTime: '18:30', meetingUrl: 'meet.example/worng' };
  const send = (changes = {}) =>
    api.groups.sendMeetingLinkNow(id, { ...lesson, ...changes }).catch(error => error);
  const mails = () => ground.mail.messages.filter(({ to }) => to.includes('moved@family.test'));

  await send();
  expect(mails()).toHaveLength(1);
  expect(mails()[0]?.text).toContain('https://meet.example/worng');
  expect(mails()[0]?.text).not.toContain('of-the-group');
  expect(mails()[0]?.subject).not.toContain('اليوم');

  const mended = { meetingUrl: 'https://meet.example/right' };
  const refusal = await send(mended);
  expect(refusal).toMatchObject({
    code: 'ALREADY_SENT',
    details: { sentAt: expect.any(String), reachedNobody: false },
  });
  const again = { ...mended, sentAt: refusal.details.sentAt };
  const answers = await Promise.all([send(again), send(again)]);
  expect(answers.map(({ code }) => code).sort()).toEqual(['ALREADY_SENT', undefined]);
  expect(answers.flatMap(({ missed = [] }) => missed)).toMatchObject([{ name: 'to call' }]);
  expect(mails()).toHaveLength(2);
  expect(mails()[1]?.text).toContain(mended.meetingUrl);
  await send({ lessonDate: '2026-03-25', meetingUrl: wednesdays });
  expect(mails()[2]?.text).toContain('of-the-group');

  expect(await send({ lessonDate: '2026-03-23', meetingUrl: 'javascript:alert(1)' })).toMatchObject({
    code: 'NO_MEETING_URL',
  });
});

test('the link is sent again once the passcode is added, or the lesson is back at its old hour', async () => {
  const { id } = await makeOnline();
  await enrol(id, { email: 'hour@family.test', parentPhone: null });
  const send = async (lessonTime: string) => {
    const lesson = { lessonDate: '2026-03-20', lessonTime, meetingUrl: LINK };
    const { details } = await api.groups.sendMeetingLinkNow(id, lesson).catch(error => error);
    if (details?.untold.length)
      await api.groups.sendMeetingLinkNow(id, { ...lesson, sentAt: details.sentAt });
    return ground.mail.messages.filter(({ to }) => to === 'hour@family.test').length;
  };
  expect([await send('16:00'), await send('16:00')]).toEqual([1, 1]);
  await api.groups.update(id, { meetingPassword: '4711' });
  expect([await send('16:00'), await send('16:00')]).toEqual([2, 2]);
  expect([await send('18:00'), await send('16:00'), await send('16:00')]).toEqual([3, 4, 4]);
  expect(ground.mail.messages.at(-1)?.text).toContain('4711');
});

test('a link that was being sent when the power went is sent to the others only', async ({
  onTestFinished,
}) => {
  const switchWhatsApp = (enabled: boolean) =>
    query(`update center_settings set value = value || $1 where key = 'whatsapp_integration'`, [{ enabled }]);
  await switchWhatsApp(false);
  onTestFinished(async () => void (await switchWhatsApp(true)));
  const { id } = await makeOnline();
  for (const name of ['one', 'two', 'three']) await enrol(id, { email: `${name}@power.test` });
  await enrol(id, { fullName: 'to call', email: null });
  const lesson = { lessonDate: '2026-03-20', lessonTime: '18:30', meetingUrl: LINK };
  const send = (sentAt?: string) =>
    api.groups.sendMeetingLinkNow(id, { ...lesson, sentAt }).catch(error => error);
  ground.mail.refuse('two@power.test');
  expect(await send()).toMatchObject({ reached: 2, missed: { length: 2 } });
  await query(`update lesson_reminders_sent set status_summary = 'in_progress' where group_id = $1`, [id]);

  ground.mail.refuse(null);
  const { code, details } = await send();
  expect([code, details.told, details.untold.length]).toEqual(['ALREADY_SENT', 2, 1]);
  const toCall = { missed: [{ name: 'to call' }] };
  expect(await send(details.sentAt)).toMatchObject({ recipients: 1, reached: 1, ...toCall });
  const refusal = { code: 'ALREADY_SENT', details: toCall };
  expect(await send((await send()).details.sentAt)).toMatchObject(refusal);
  const told = ground.mail.messages.map(({ to }) => to).filter(to => to.endsWith('@power.test'));
  expect(told.sort()).toEqual(['one@power.test', 'three@power.test', 'two@power.test']);
});

test.each([
  [
    'enrolled',
    'insert into subscriptions (tenant_id, student_id, group_id) select tenant_id, student_id, group_id from subscriptions where id = $1',
  ],
  ['confirmed', "update subscriptions set status = 'active' where id = $1"],
])('a group stays when a student is %s at the very moment of its deletion', async (_, statement) => {
  const { id, groupId } = await make.enrolment({ status: 'pending' });
  const { outcome } = await asOneTransaction(ground.database.url, async desk => {
    await desk.query(statement, [id]);
    const outcome = api.groups.delete(groupId).catch(error => error.message);
    await expect.poll(ground.database.countWaiting).toBe(1);
    return { outcome };
  });
  expect(await outcome).toBe('Cannot delete: group has active students');
});

test('a group goes with its cancelled enrolments, unless attendance was taken in it', async () => {
  const { groupId } = await make.enrolment({ status: 'cancelled' });
  const session = await make.row(schema.attendanceSessions, { groupId });
  await expect(api.groups.delete(groupId)).rejects.toMatchObject({ code: '23503' });
  expect(await api.subscriptions.listByGroup(groupId)).toHaveLength(1);
  await query('delete from attendance_sessions where id = $1', [session.id]);
  expect(await api.groups.delete(groupId)).toEqual({ ok: true });
  expect(await api.subscriptions.listByGroup(groupId)).toEqual([]);
});
