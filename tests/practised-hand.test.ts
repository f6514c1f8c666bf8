import { afterEach, expect, test } from 'vitest';
import { schema } from '../db/client.ts';
import { createRandom } from '../local/sample/random.ts';
import { ALPHA, startScreens } from './support/centre.ts';
import { followHand } from './support/practised-hand.ts';

const { page, open, make, query, ground, api, button } = await startScreens();
const hand = await followHand(page);
const devtools = await page.context().newCDPSession(page);
const slowDown = (rate: number) => devtools.send('Emulation.setCPUThrottlingRate', { rate });
afterEach(() => slowDown(1));

/** What she has pressed last may still be under way. */
const untilDone = () => expect.poll(() => page.locator('main [aria-busy=true]').count()).toBe(0);

test.each([
  { where: 'near', delayMs: 0, slowness: 1 },
  { where: 'far', delayMs: 50, slowness: 1 },
  { where: 'slow', delayMs: 10, slowness: 4 },
])('booking requests are decided as she sees them: $where', async ({ where, delayMs, slowness }) => {
  const random = createRandom(where);
  const group = await make.group({ capacity: 200 });
  const names = Array.from({ length: 24 }, (_, i) => `طالب ${where} ${i + 10}`);
  for (const studentName of names) {
    const parentPhone = `010${random.int(10_000_000, 99_999_999)}`;
    const wish = { subjectId: group.subjectId, requestedGroupId: group.id };
    await make.row(schema.bookingRequests, { ...wish, studentName, parentPhone });
  }
  await open('/booking-requests');
  await button('قبول').first().waitFor();
  ground.database.delay(delayMs);
  await slowDown(slowness);

  const reject = `update booking_requests set status = 'rejected' where student_name = $1 and status = 'pending'`;
  const presses = await hand.work(random, 'tbody button', () => query(reject, [random.pick(names)]));
  await untilDone();
  const statusOf = Object.fromEntries(
    (
      await query('select student_name, status from booking_requests where requested_group_id = $1', [
        group.id,
      ])
    ).map(({ student_name, status }) => [student_name, status]),
  );
  const approved = new Set(presses.flatMap(({ what }) => what.match(/^قبول \| (.+)/)?.[1] ?? []));
  // Of those whom the colleague has rejected meanwhile, she approves none.
  const expected = names.map(name => [name, approved.has(name) && statusOf[name] !== 'rejected']);
  expect(names.map(name => [name, statusOf[name] === 'approved'])).toEqual(expected);
});

test('a roll is called as she sees it, while children check in by phone', async () => {
  const random = createRandom('roll');
  const { id: groupId, name } = await make.group({ capacity: 200 });
  const students = await Promise.all(
    Array.from({ length: 30 }, (_, i) => make.student({ fullName: `طالب ${i + 10}` })),
  );
  await Promise.all(students.map(({ id: studentId }) => make.enrolment({ groupId, studentId })));
  const { id: sessionId } = await api.attendance.createSession({ groupId, method: 'manual' });
  await open('/attendance');
  await button(new RegExp(name)).click();
  await page.getByRole('listitem').filter({ hasText: 'طالب 10' }).waitFor();

  const byPhone = new Set<string>();
  const presses = await hand.work(random, 'li [aria-label=حاضر]', async () => {
    const { id: studentId, fullName } = random.pick(students);
    if (byPhone.has(fullName)) return;
    const row = { sessionId, studentId, tenantId: ALPHA };
    await ground.database.db.insert(schema.attendanceCheckins).values(row).onConflictDoNothing();
    byPhone.add(fullName);
  });
  await untilDone();
  const checkins = await api.attendance.listCheckins(sessionId);
  const present = new Set(checkins.map(({ studentId }) => studentId));
  const lastPress = (name: string) => presses.findLast(({ what }) => what.endsWith(` | ${name}`))?.what;
  for (const { id, fullName } of students) {
    const isMarked = lastPress(fullName)?.startsWith('حاضر');
    // Who is marked absent may still check in by phone after that.
    if (isMarked !== false || !byPhone.has(fullName))
      expect([fullName, present.has(id)]).toEqual([fullName, isMarked ?? byPhone.has(fullName)]);
  }
});

test('weeks and menus take each press that she means', async () => {
  const random = createRandom('menus');
  for (const day of ['Saturday', 'Sunday', 'Monday', 'Tuesday'] as const)
    await make.group({
      scheduleJson: { days: [day], start_time: '16:00', end_time: '17:30', location: day },
    });
  const rename = () => query(`update groups set name = name || ' ' where random() < 0.2`);
  await open('/schedule');
  await page.locator('.fc-event').first().waitFor();
  await hand.work(random, '.fc-toolbar button, .fc-event', rename);
  await open('/groups');
  await page.getByRole('article').first().waitFor();
  await hand.work(random, 'article button, [role=menuitem]', rename);
});
