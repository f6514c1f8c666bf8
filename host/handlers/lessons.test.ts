import { once } from 'node:events';
import { connect } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { addDays, today } from '../../common/day.ts';
import { WEEKDAYS } from '../../common/schedule.ts';
import { startCentre } from '../../tests/support/centre.ts';
import { refusals } from '../../tests/support/refusals.ts';

const { ground, host, api, make, query, hostOf, becomeUniversity } = await startCentre();
const { lessons } = api;
await ground.pointAtStandIns();

const LINK = 'https://meet.example/revision';
const ONLINE = { mode: 'online', meeting_url: null, location: null } as const;
const MOVE = { newDate: '2026-03-20', newStartTime: '19:00' };

/** A lesson next week, of a group that meets every day. */
async function aComingLesson() {
  const { id: groupId } = await make.group({ scheduleJson: weekly('16:00') });
  return { groupId, originalDate: addDays(today(), 7), originalStartTime: '16:00' };
}

async function aLesson(values: Parameters<typeof make.group>[0] = { deliveryMode: 'online' }) {
  const { id: groupId } = await make.group(values);
  return { groupId, originalDate: '2026-03-10', originalStartTime: '16:00' };
}

const weekly = (start_time: string) => ({ days: WEEKDAYS, start_time, end_time: '19:00', location: null });

/** Whether the host accepts new connections. */
function takesCalls() {
  const line = connect(Number(new URL(host.origin).port), '127.0.0.1');
  return once(line, 'connect').then(
    () => Boolean(line.destroy()),
    () => false,
  );
}

/** As if a change had been made some minutes ago. */
const age = ({ id }: { id: string }, minutes: number) =>
  query(
    `update lesson_schedule_overrides set cancelled_at = now() - $2 * interval '1 minute' where id = $1`,
    [id, minutes],
  );

const wereFamiliesTold = async ({ groupId }: { groupId: string }) =>
  Boolean((await lessons.listOverrides({ groupId }))[0]?.notificationSentAt);

test('a change stands whatever becomes of its notices, and is stamped when one went out', async () => {
  const [told, silent, failed] = await Promise.all([aLesson(), aLesson(), aLesson()]);
  for (const { groupId } of [told, silent, failed]) await make.enrolment({ groupId });

  const { notification } = await lessons.reschedule({ ...told, ...MOVE });
  expect(notification.results.map(({ status }) => status)).toEqual(['sent', 'sent']);
  expect(await lessons.cancel({ ...silent, notify: false })).toMatchObject({
    notification: { results: [], anySent: false },
  });
  ground.mail.refuse('recipients');
  ground.whatsApp.answer({ status: 500 });
  expect(await lessons.cancel({ ...failed, refundable: true })).toMatchObject({
    override: { action: 'cancelled', refundable: true },
    notification: { anySent: false },
  });
  expect(await Promise.all([told, silent, failed].map(wereFamiliesTold))).toEqual([true, false, false]);
});

test('a family whose address was made up counts as not told', async () => {
  const lesson = await aComingLesson();
  const studentId = (await make.student({ email: 'student77@Example.com ', parentPhone: null })).id;
  await make.enrolment({ groupId: lesson.groupId, studentId });

  expect(await lessons.findReach({ ...lesson, event: 'lesson_cancelled' })).toMatchObject({ reached: 0 });
  const { notification } = await lessons.cancel(lesson);
  expect(notification.results.map(({ status }) => status)).toEqual(['skipped', 'skipped']);
  expect(await lessons.listMisled(lesson)).toMatchObject({ misled: [{ studentId, told: 'nothing' }] });
});

test('a landline, and what was typed to fill the field, count as no address, and the list has whom to call', async () => {
  const lesson = await aComingLesson();
  const enrol = async (values: Parameters<typeof make.student>[0]) =>
    make.enrolment({ groupId: lesson.groupId, studentId: (await make.student(values)).id });
  const filler = { email: 'none@family.test', parentPhone: '01012345678' };
  const others = Array.from({ length: 20 }, () => make.student(filler));
  await enrol({ fullName: '1', ...filler, phone: '01001234567' });
  await enrol({ fullName: '2', email: null, parentPhone: '02 27921234' });
  await enrol({ fullName: '3', email: null, parentPhone: '+201221234567' });
  await enrol({ fullName: '4', email: null, parentPhone: '+201111111111', phone: '01007654321' });
  await enrol({ fullName: '5', email: null, parentPhone: '', phone: '٠١٠ ٠٠٠٠ ٠٠٠٠' });
  await enrol({ fullName: '6', email: 'mona@gmial.com', parentPhone: '02 27921235' });
  await Promise.all(others);

  expect(await lessons.findReach({ ...lesson, event: 'lesson_cancelled' })).toMatchObject({ reached: 1 });
  await lessons.cancel(lesson);
  expect((await lessons.listMisled(lesson)).misled.map(({ phone }) => phone)).toEqual([
    '01001234567',
    '02 27921234',
    '01007654321',
    null,
    '02 27921235',
  ]);
});

test("in a university, a message goes to the student's own phone if the parents' takes none", async () => {
  await becomeUniversity();
  const lesson = await aComingLesson();
  const centres = '01001230000';
  await Promise.all(Array.from({ length: 20 }, () => make.student({ phone: centres })));
  for (const [parentPhone, phone] of [
    ['01221230001', '01001230001'],
    [null, '01001230002'],
    ['02 27921234', '01001230003'],
    ['0122', '01001230004'],
    ['01000000000', '01001230005'],
    [null, centres],
    ['02 27921235', '02 27921236'],
  ]) {
    const { id: studentId } = await make.student({ fullName: `${phone}`, email: null, parentPhone, phone });
    await make.enrolment({ groupId: lesson.groupId, studentId });
  }

  expect(await lessons.findReach({ ...lesson, event: 'lesson_cancelled' })).toMatchObject({ reached: 5 });
  const before = ground.whatsApp.messages.length;
  await lessons.cancel(lesson);
  const told = ground.whatsApp.messages.slice(before).map(({ to }) => to);
  expect(told.sort()).toEqual([
    '201001230002',
    '201001230003',
    '201001230004',
    '201001230005',
    '201221230001',
  ]);
  expect((await lessons.listMisled(lesson)).misled.map(({ phone }) => phone)).toEqual([null, '02 27921235']);
});

test('a host that is ended in the middle of a round tells all families first', async () => {
  const lesson = await aLesson();
  for (let families = 0; families < 8; families++) await make.enrolment({ groupId: lesson.groupId });
  const told = ground.whatsApp.messages.length;
  const gateway = Promise.withResolvers<undefined>();
  ground.whatsApp.answer(() => gateway.promise);

  await lessons.cancel({ ...lesson, withoutWaiting: true });
  await expect.poll(() => ground.mail.messages.length).toBeGreaterThan(0);
  const restarted = host.restart();
  await expect.poll(takesCalls).toBe(false);
  gateway.resolve(undefined);
  await restarted;
  expect(ground.whatsApp.messages.length - told).toBe(8);
  expect(await wereFamiliesTold(lesson)).toBe(true);
});

test('a change that is undone while families are being told reaches no further one', async () => {
  const lesson = await aComingLesson();
  for (let families = 0; families < 8; families++) await make.enrolment({ groupId: lesson.groupId });
  const undos: ReturnType<typeof lessons.revertOverride>[] = [];
  let asked = 0;
  ground.whatsApp.answer(async () => {
    if (++asked === 3) {
      const [override] = await lessons.listOverrides({ groupId: lesson.groupId });
      undos.push(lessons.revertOverride(override?.id ?? ''));
      await undos[0];
    }
    return undefined;
  });

  const { notification } = await lessons.cancel(lesson);
  expect(asked).toBe(3);
  expect(notification).toMatchObject({ anySent: true, wasUndone: true });
  expect(await undos[0]).toMatchObject({ action: 'reverted' });
  const told = notification.results
    .filter(({ status }) => status === 'sent')
    .map(({ recipient }) => recipient.name);
  const { misled } = await lessons.listMisled(lesson);
  const heard = misled.filter(family => family.told === 'cancelled').map(({ name }) => name);
  expect(new Set(heard)).toEqual(new Set(told));
});

test('families that no message had reached are named after an undo, with the phone that they have, unless the change was a slip', async () => {
  const lesson = await aComingLesson();
  const { id: studentId } = await make.student({
    email: 'refused@family.test',
    parentPhone: null,
    phone: '01001234567',
  });
  await make.enrolment({ groupId: lesson.groupId, studentId });
  ground.mail.refuse('refused@family.test');
  expect((await lessons.listMisled(lesson)).misled).toEqual([]);
  const named = [{ phone: '01001234567', told: 'perhaps' }];
  for (const [minutes, misled] of [
    [1, []],
    [3, named],
    [1, named], // they may still have to be called about the change before
  ] as const) {
    const { override } = await lessons.cancel(lesson);
    await age(override, minutes);
    await lessons.revertOverride(override.id);
    expect((await lessons.listMisled(lesson)).misled).toMatchObject(misled);
  }
});

test('a lesson that was postponed and then falls out names also whom only a call can have told of the later day', async () => {
  const { groupId, originalStartTime } = await aComingLesson();
  const lesson = { groupId, originalDate: addDays(today(), -1), originalStartTime };
  await make.enrolment({ groupId, studentId: (await make.student({ email: null, parentPhone: null })).id });
  const named = async () => (await lessons.listMisled(lesson)).misled.map(({ told }) => told);
  const { override } = await lessons.reschedule({
    ...lesson,
    newDate: addDays(today(), 2),
    newStartTime: '19:00',
  });
  await age(override, 3);
  await lessons.revertOverride(override.id);
  expect(await named()).toEqual(['perhaps']);
  await lessons.cancel(lesson);
  expect(await named()).toEqual(['nothing']);
});

test('every desk sees which families expect something else, even if messages failed', async () => {
  const lesson = await aComingLesson();
  const { groupId } = lesson;
  const enrol = async (fullName: string, values: object) =>
    make.enrolment({ groupId, studentId: (await make.student({ fullName, ...values })).id });
  await enrol('by mail', { parentPhone: null });
  await enrol('by WhatsApp', { email: null });
  await enrol('not at all', { email: 'refused@family.test', parentPhone: '123', phone: '01012345678' });
  ground.mail.refuse('refused@family.test');

  await lessons.cancel(lesson);
  await enrol('joined later', {});
  const other = await hostOf('owner@alpha.test');
  const { takesPlace, misled } = await other.api.lessons.listMisled(lesson);
  expect([takesPlace, ...misled]).toMatchObject([
    null,
    { name: 'joined later', told: 'nothing' },
    { name: 'not at all', phone: '01012345678', told: 'nothing' },
  ]);
});

test('the window is answered once a change is stored, and nobody is named as untold before the last message', async () => {
  const lesson = await aComingLesson();
  for (const parentPhone of ['01220000001', '01220000002']) {
    const { id: studentId } = await make.student({ email: null, parentPhone });
    await make.enrolment({ groupId: lesson.groupId, studentId });
  }
  const gateway = Promise.withResolvers<undefined>();
  ground.whatsApp.answer(() => gateway.promise);

  const { override, notification } = await lessons.cancel({ ...lesson, withoutWaiting: true });
  expect(notification).toEqual({ results: [], anySent: false });
  const toCall = lessons.listMisled(lesson);
  const result = lessons.awaitNotice(override.id);
  await lessons.listOverrides(); // by its answer, the host has begun with the calls before it
  gateway.resolve(undefined);
  expect((await result).results.filter(({ status }) => status === 'sent')).toHaveLength(2);
  expect((await toCall).misled).toEqual([]);
});

test('a family that expects the lesson where it had been moved to hears that this is off, and no other does', async () => {
  onTestFinished(() => ground.setClock(null));
  await ground.setClock('2026-03-10T15:55');
  const lesson = await aLesson();
  await make.enrolment({ groupId: lesson.groupId });
  const { override } = await lessons.reschedule({ ...lesson, ...MOVE });
  await make.enrolment({ groupId: lesson.groupId });
  await lessons.revertOverride(override.id);
  const before = ground.mail.messages.length;
  await lessons.cancel(lesson);
  const takenBack = /الثلاثاء 10\/3\/2026.*بتلغي آخر ميعاد بلغناك بيه: الجمعة 20\/3\/2026/s;
  const mails = ground.mail.messages.slice(before).map(({ text }) => takenBack.test(text));
  const chats = ground.whatsApp.messages.slice(-2).map(({ body }) => takenBack.test(body));
  expect([mails.sort(), chats.sort()]).toEqual([
    [false, true],
    [false, true],
  ]);
});

/** Its family was told of the move, and its weekly hour has begun. */
async function aLessonMovedBack() {
  onTestFinished(() => ground.setClock(null));
  await ground.setClock('2026-03-10T16:00');
  const lesson = await aLesson();
  await make.enrolment({ groupId: lesson.groupId });
  const { override } = await lessons.reschedule({ ...lesson, ...MOVE });
  await lessons.revertOverride(override.id);
  return lesson;
}

test.each(['cancelled', 'moved again'])(
  'of a lesson that is %s after its weekly hour, families read the one that they were told',
  async change => {
    const lesson = await aLessonMovedBack();
    if (change === 'cancelled') await lessons.cancel(lesson);
    else await lessons.reschedule({ ...lesson, ...MOVE, newDate: '2026-03-22' });
    for (const text of [ground.mail.messages.at(-1)?.text, ground.whatsApp.messages.at(-1)?.body]) {
      expect(text).toContain('الجمعة 20/3/2026');
      expect(text).not.toMatch(/الثلاثاء|آخر ميعاد/);
    }
  },
);

test('a lesson that is moved to the same hour again comes from its weekly one', async () => {
  const lesson = await aLessonMovedBack();
  await lessons.reschedule({ ...lesson, ...MOVE, newEndTime: '21:00' });
  expect(ground.mail.messages.at(-1)?.text).toMatch(/الثلاثاء 10\/3\/2026.*إلى يوم الجمعة 20\/3\/2026/);
  expect(ground.whatsApp.messages.at(-1)?.body).toMatch(/❌ ~الثلاثاء.*✅ \*الجمعة/s);
});

test.each([
  [{ deliveryMode: 'online' }, true],
  [{ deliveryMode: 'offline' }, false],
  [{ deliveryMode: 'hybrid', hybridDaySettings: { tuesday: ONLINE } }, true],
  [{ deliveryMode: 'hybrid', hybridDaySettings: { friday: ONLINE } }, false],
  [{ deliveryMode: 'hybrid' }, false],
] as const)(
  'a lesson of %j that moves from Tuesday to Friday has hours in Cairo time: %j',
  async (group, isOnline) => {
    const lesson = await aLesson(group);
    await make.enrolment({ groupId: lesson.groupId });
    await lessons.reschedule({ ...lesson, ...MOVE });
    const hours = isOnline ? ['16:00 بتوقيت القاهرة', '19:00 بتوقيت القاهرة'] : ['16:00', '19:00'];
    for (const text of [ground.mail.messages.at(-1)?.text, ground.whatsApp.messages.at(-1)?.body]) {
      expect(text?.match(/\d\d:\d\d( بتوقيت القاهرة)?/g)).toEqual(hours);
    }
  },
);

test('of two desks only one changes a lesson, and only one undoes that', async () => {
  const lesson = await aLesson();

  expect(await refusals([lessons.cancel(lesson), lessons.reschedule({ ...lesson, ...MOVE })])).toMatchObject([
    { code: 'LESSON_OVERRIDE_EXISTS' },
  ]);
  const [{ id = '' } = {}] = await lessons.listOverrides({ groupId: lesson.groupId });
  expect(await refusals([lessons.revertOverride(id), lessons.revertOverride(id)])).toMatchObject([
    { message: 'This override has already been superseded' },
  ]);
  const undo = `select from lesson_schedule_overrides undone join lesson_schedule_overrides undo
    on undo.id = undone.supersedes_id and undo.supersedes_id = undone.id where undone.id = $1`;
  expect(await query(undo, [id])).toHaveLength(1);
  expect((await lessons.cancel(lesson)).override.id).not.toBe(id);
});

test('a moved lesson is listed for the day it left, and if asked for, for the day it went to', async () => {
  const lesson = await aLesson();
  await lessons.reschedule({ ...lesson, ...MOVE });
  const isListed = async (from: string, to: string | undefined, withMovedIn: boolean) =>
    (await lessons.listOverrides({ groupId: lesson.groupId, from, to, withMovedIn })).length === 1;
  expect(await isListed('2026-03-10', '2026-03-10', false)).toBe(true);
  expect(await isListed('2026-03-11', undefined, false)).toBe(false);
  expect(await isListed('2026-03-20', '2026-03-20', true)).toBe(true);
  expect(await isListed('2026-03-11', '2026-03-19', true)).toBe(false);
  expect(await isListed('2026-03-21', undefined, true)).toBe(false);
});

test("a lesson's own link leaves a trace when it changes, and goes along when the lesson is moved", async () => {
  const lesson = await aLesson();
  const set = (fields: object) => lessons.setMeetingOverride({ ...lesson, ...fields });
  expect(await set({ meetingUrlOverride: '', leadTimeOverrideMinutes: null })).toBeNull();
  const own = await set({ meetingUrlOverride: ` ${LINK} ` });
  await set({ leadTimeOverrideMinutes: '45' });
  await expect(set({ meetingUrlOverride: null, leadTimeOverrideMinutes: 'soon' })).rejects.toThrow();

  expect((await lessons.reschedule({ ...lesson, ...MOVE })).override).toMatchObject({
    id: own?.id,
    action: 'rescheduled',
    meetingUrlOverride: LINK,
    leadTimeOverrideMinutes: 45,
  });
  expect(await set({ meetingUrlOverride: null })).toMatchObject({ ...MOVE, leadTimeOverrideMinutes: 45 });
  await set({ meetingUrlOverride: LINK });
  await lessons.revertOverride(own?.id ?? '');
  const { groupId } = lesson;
  expect(await lessons.listOverrides({ groupId })).toMatchObject([
    { ...lesson, action: 'meta', meetingUrlOverride: LINK, leadTimeOverrideMinutes: 45 },
  ]);
  const history =
    'select old_url, new_url from meeting_url_history where override_id = $1 order by changed_at';
  expect(await query(history, [own?.id])).toEqual([
    { old_url: null, new_url: LINK },
    { old_url: LINK, new_url: null },
    { old_url: null, new_url: LINK },
  ]);
  await expect(set(await aLesson({}))).rejects.toMatchObject({ code: 'NOT_ONLINE_GROUP' });
});

test("a change left from a group's earlier hours stays out of force when the group is changed again", async () => {
  const groupId = (await make.group({ scheduleJson: weekly('16:00') })).id;
  const { originalStartTime } = await make.earlier.overrideOfFormerHours({
    groupId,
    originalDate: addDays(today(), 7),
  });
  for (const start of ['16:00', '17:00']) {
    await api.groups.update(groupId, { scheduleJson: { ...weekly(start), location: 'قاعة 2' } });
    expect(await lessons.listOverrides({ groupId })).toMatchObject([{ originalStartTime }]);
  }
});

test.each([
  [{ groupId: '' }, 'groupId is required'],
  [{ originalDate: '2025-3-07' }, "originalDate must be a 'YYYY-MM-DD' string"],
  [{ originalStartTime: '9:00' }, "originalStartTime must be 'HH:mm' (24h)"],
  [{ newStartTime: '24:00' }, "newStartTime must be 'HH:mm' (24h)"],
  [{ newEndTime: '12:60' }, "newEndTime must be 'HH:mm' (24h)"],
])('a move with %o is refused', async (wrong, message) => {
  await expect(lessons.reschedule({ ...(await aLesson()), ...MOVE, ...wrong })).rejects.toThrow(message);
});

test('neither another centre nor the front desk changes a lesson', async () => {
  const lesson = await aLesson();
  const { override } = await lessons.cancel(lesson);
  const [beta, desk] = await Promise.all([hostOf('owner@beta.test'), hostOf('staff@alpha.test')]);
  expect(await beta.api.lessons.listOverrides()).toEqual([]);
  await expect(beta.api.lessons.cancel(lesson)).rejects.toThrow('Group does not belong to this tenant');
  await expect(beta.api.lessons.revertOverride(override.id)).rejects.toThrow('Override does not belong');
  await expect(desk.api.lessons.cancel(lesson)).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  await expect(desk.api.lessons.revertOverride(override.id)).rejects.toMatchObject({
    code: 'PERMISSION_DENIED',
  });
});
