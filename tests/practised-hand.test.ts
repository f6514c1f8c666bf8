import { afterEach, expect, test } from 'vitest';
import { schema } from '../db/client.ts';
import { createRandom } from '../local/sample/random.ts';
import { ALPHA, startScreens } from './support/centre.ts';

/*
 * A quick clerk: she aims at a button, clicks where it was, half of the time twice, and waits for nothing. Meanwhile
 * colleagues and families change the lists. Animations are on.
 */

/** `aim` is the button that she wanted, `reached` those that her clicks have hit: `'قبول | منى'`. */
interface Press {
  aim: string;
  /** What was under the pointer when she clicked. */
  there?: string;
  reached: string[];
}

declare const hand: { press?: Press; look: () => { x: number; y: number; aim: string }[] };

const PRESSES = 12;
const { page, open, make, query, ground, api } = await startScreens();
await page.emulateMedia({ reducedMotion: 'no-preference' });
await page.addInitScript(watchHand);
const devtools = await page.context().newCDPSession(page);
const slowDown = (rate: number) => devtools.send('Emulation.setCPUThrottlingRate', { rate });
afterEach(() => slowDown(1));

/** The usual desk: an old computer, and the database in the same city. */
async function beginToWork() {
  ground.database.delay(10);
  await slowDown(4);
}

function watchHand() {
  const nameOf = (target: Element) => {
    const button = target.closest('button');
    const record = button?.closest('tr, li, .dialog');
    const about = record?.querySelector('header') ?? record?.querySelector('bdi, span');
    return button ? `${button.ariaLabel ?? button.textContent} | ${about?.textContent ?? ''}` : '';
  };
  function look() {
    return [...document.querySelectorAll(':is(main, .dialog) button:enabled')].flatMap(button => {
      const box = button.getBoundingClientRect();
      const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
      const isSeen = button.contains(document.elementFromPoint(x, y));
      return isSeen ? [{ x, y, aim: nameOf(button) }] : [];
    });
  }
  const watched: typeof hand = { look };
  Object.assign(window, { hand: watched });
  const hear = (place: EventTarget, type: string, listener: (press: Press, there: string) => void) =>
    place.addEventListener(
      type,
      ({ target }) => watched.press && listener(watched.press, nameOf(target as Element)),
      true,
    );
  hear(window, 'pointerdown', (press, there) => {
    press.there ??= there;
  });
  hear(document, 'click', ({ reached }, there) => there && reached.push(there));
}

/** Returns the clicks. Each must have hit the button that was meant, or nothing. */
async function work(buttons: RegExp, others: () => Promise<unknown>) {
  const random = createRandom('clerk');
  const presses: Press[] = [];
  while (presses.length < PRESSES) {
    if (random.chance(0.2)) await others();
    let seen: ReturnType<typeof hand.look> = [];
    // A question's buttons are disabled while its answer is sent.
    while (!seen.length)
      seen = (await page.evaluate(() => hand.look())).filter(({ aim }) => buttons.test(aim));
    const { x, y, aim } = random.pick(seen);
    await page.evaluate(aim => {
      hand.press = { aim, reached: [] };
    }, aim);
    await page.mouse.move(x, y, { steps: 3 });
    await page.waitForTimeout(random.int(20, 150));
    await page.mouse.click(x, y, { delay: 50, clickCount: random.chance(0.5) ? 2 : 1 });
    await page.waitForTimeout(random.int(120, 550));
    presses.push(await page.evaluate(() => hand.press as Press));
  }
  await expect.poll(() => page.locator('[aria-busy=true]').count()).toBe(0);
  const isLost = ({ aim, there, reached }: Press) => there === aim && !reached.length;
  expect(presses.filter(isLost).length).toBeLessThan(2);
  expect(presses.filter(({ aim, reached: [first = aim] }) => first !== aim)).toEqual([]);
  return presses.flatMap(({ reached }) => reached.slice(0, 1));
}

const names = Array.from({ length: 12 }, (_, i) => `طالب ${i + 10}`);

/** The people for whom she has clicked this button. */
const pressedFor = (what: string, presses: string[]) =>
  names.filter(name => presses.includes(`${what} | ${name}`));

test('booking requests are approved for those whom she means', async () => {
  const random = createRandom('colleague');
  const { id: requestedGroupId, subjectId } = await make.group({ capacity: 0 });
  for (const [i, studentName] of names.entries()) {
    const parentPhone = `+2010055501${i + 10}`;
    await make.row(schema.bookingRequests, { requestedGroupId, subjectId, studentName, parentPhone });
  }
  await open('/booking-requests');
  await page.getByRole('button', { name: 'قبول' }).first().waitFor();
  await beginToWork();

  const reject = `update booking_requests set status = 'rejected' where student_name = $1 and status = 'pending'`;
  const presses = await work(/^(قبول|رفض|نسخ|إلغاء|تأكيد الرفض) /, () => query(reject, [random.pick(names)]));
  const seated = await query(
    `select full_name as name from subscriptions join students on students.id = student_id where group_id = $1`,
    [requestedGroupId],
  );
  const rejected = await query(`select student_name as name from booking_requests where status = 'rejected'`);
  const meant = pressedFor('قبول', presses).filter(name => !rejected.some(row => row.name === name));
  expect(seated.map(({ name }) => name).sort()).toEqual(meant);
});

test('a roll is called as she sees it, while children check in by phone', async () => {
  const random = createRandom('phones');
  const { id: groupId, name } = await make.group({ capacity: 0 });
  const students = await Promise.all(names.map(fullName => make.student({ fullName })));
  await Promise.all(students.map(({ id: studentId }) => make.enrolment({ groupId, studentId })));
  const { id: sessionId } = await api.attendance.createSession({ groupId, method: 'manual' });
  await open('/attendance');
  await page.getByRole('button', { name }).click();
  await page.getByRole('listitem').filter({ hasText: names[0] }).waitFor();
  await beginToWork();

  const byPhone = new Set<string>();
  const presses = await work(/^(حاضر|غائب) /, async () => {
    const { id: studentId, fullName } = random.pick(students);
    const row = { sessionId, studentId, tenantId: ALPHA };
    await ground.database.db.insert(schema.attendanceCheckins).values(row).onConflictDoNothing();
    byPhone.add(fullName);
  });
  const checkins = await api.attendance.listCheckins(sessionId);
  for (const { id, fullName } of students) {
    if (byPhone.has(fullName)) continue; // a check-in by phone can come before or after her click
    const last = presses.findLast(press => press.endsWith(` | ${fullName}`));
    const isPresent = checkins.some(({ studentId }) => studentId === id);
    expect([fullName, isPresent]).toEqual([fullName, last?.startsWith('حاضر') ?? false]);
  }
});

test('sales are taken back that she means', async () => {
  const { id: studentId } = await make.student();
  for (const name of names) {
    const product = await api.inventory.createProduct({ name, price: 10, trackStock: false });
    await api.inventory.sell({ productId: product.id, studentId, qty: 1 });
  }
  await open(`/students/${studentId}?tab=sales`);
  await page.getByRole('button', { name: 'إلغاء البيع' }).first().waitFor();
  await beginToWork();

  const presses = await work(/^(إلغاء البيع|رجوع) \| ./, async () => {});
  const left = await api.inventory.listForStudent(studentId);
  const voided = names.filter(name => !left.some(({ productName }) => productName === name));
  expect(voided).toEqual(
    names.filter(name =>
      presses.some(press => press.startsWith('إلغاء البيع | إلغاء البيع ده؟') && press.includes(name)),
    ),
  );
});
