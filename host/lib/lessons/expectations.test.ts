import { expect, test } from 'vitest';
import { addDays, today } from '../../../common/day.ts';
import { findOccurrences, scheduledSlot } from '../../../common/occurrences.ts';
import { WEEKDAYS, weekdayOf } from '../../../common/schedule.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';
import type { Misled } from './expectations.ts';

const STEPS = 200;
/**
 * Must not exceed ten, since `enrol` ends a phone number with the family's place as one digit.
 */
const MOST_FAMILIES = 7;

const { ground, host, api, make, query } = await startCentre();
const { mail, whatsApp } = ground;
await ground.pointAtStandIns();

const DAY = addDays(today(), 9);
const OTHER_DAYS = WEEKDAYS.filter(day => day !== weekdayOf(DAY));
/**
 * None is an hour that `change` moves a lesson to, so a moved lesson differs from the weekly
 * schedule even on the same day.
 */
const HOURS = ['10:00', '14:00', '18:00'];

const schedule = (start_time: string, days = WEEKDAYS) => ({
  scheduleJson: { days, start_time, end_time: '21:00', location: null },
});

interface Family {
  studentId: string;
  name: string;
  addresses: string[];
  isEnrolled: boolean;
  /** The messages that arrived, in their order. `told` is `2026-03-20 19:00` or `off`. */
  messages: { to: string; told: string }[];
  /**
   * Set when a service gave no answer. What such a family knows is uncertain, so it is left out of
   * the comparison until a message arrives.
   */
  mayBeUnanswered: boolean;
}

const families: Family[] = [];

/** `✅ *الجمعة 20/3/2026 — 19:00*`, or `إلى يوم الجمعة 20/3/2026 الساعة 19:00` in a mail. */
const NEW_TIME = /(?:✅ \*|إلى يوم )\D+(\d+)\/(\d+)\/(\d+)\D+(\d\d:\d\d)/;

/**
 * `20/3/2026 الساعة 19:00` gives `2026-03-20 19:00`. A text without a new time counts as `off`.
 */
function read(text: string) {
  const [, date = '', month = '', year, time] = NEW_TIME.exec(text) ?? [];
  return time ? `${year}-${month.padStart(2, '0')}-${date.padStart(2, '0')} ${time}` : 'off';
}

/**
 * A message to an address that no family has now is dropped. Others are kept with their address,
 * since they stop counting once the family changes it.
 */
function deliver(to: string, text: string) {
  const family = families.find(({ addresses }) => addresses.includes(to));
  if (!family) return;
  family.messages.push({ to, told: read(text) });
  family.mayBeUnanswered = false;
}

/** What the last message said that reached one of the family's present addresses. */
const toldTo = ({ messages, addresses }: Family) =>
  messages.findLast(({ to }) => addresses.includes(to))?.told;

/** Calls `open` for each message when it arrives at a stand-in. */
function watch<Message>(messages: Message[], open: (message: Message) => void) {
  // Shadows `push` on this one array, so a message added in another way would be missed.
  messages.push = message => {
    open(message as Message);
    return Array.prototype.push.call(messages, message);
  };
}
watch(mail.messages, ({ to, text }) => deliver(to, text));
watch(whatsApp.messages, ({ to, body }) => deliver(to, body));

const wordOf = (told: Misled['told']) => {
  if (typeof told === 'object') return `${told.date} ${told.time}`;
  return told === 'cancelled' ? 'off' : told;
};

/** As if the present change had been made some minutes ago. */
const AGE = `update lesson_schedule_overrides set cancelled_at = cancelled_at - interval '3 minutes'
  where supersedes_id is null`;

const LEAVE = `update subscriptions set status = 'cancelled' where student_id = $1`;

test('families that expect something else than the calendar shows are always named', {
  timeout: 600_000,
}, async () => {
  const random = createRandom('believing');
  const { id: groupId } = await make.group(schedule('14:00'));
  const lesson = { groupId, originalDate: DAY };
  /** What the last undone change had done that stood long enough for a call. */
  let calledAbout: string | undefined;

  // The place decides the addresses: 0 has mail, 1 a phone, 2 both and 3 neither, and from 4 on it
  // starts again.
  async function enrol() {
    const place = families.length;
    const email = place % 4 === 1 || place % 4 === 3 ? null : `f${place}@family.test`;
    const phone = place % 4 === 0 || place % 4 === 3 ? null : `0122000000${place}`;
    const name = `طالب ${place}`;
    const { id: studentId } = await make.student({ fullName: name, email, parentPhone: phone });
    const addresses = [email, phone && `2${phone}`].filter(address => address !== null);
    families.push({
      studentId,
      name,
      addresses,
      isEnrolled: true,
      messages: [],
      mayBeUnanswered: false,
    });
    await make.enrolment({ groupId, studentId });
  }

  async function leaveOrComeBack() {
    const family = random.pick(families);
    const { studentId } = family;
    if (family.isEnrolled) await query(LEAVE, [studentId]);
    else await make.enrolment({ groupId, studentId });
    family.isEnrolled = !family.isEnrolled;
  }

  async function changeAddress() {
    const family = random.pick(families);
    const [old] = family.addresses;
    if (!old) return;
    const isMail = old.includes('@');
    const address = isMail ? `new${old}` : `0122${random.int(1_000_000, 9_999_999)}`;
    await api.students.update(family.studentId, isMail ? { email: address } : { parentPhone: address });
    family.addresses = [isMail ? address : `2${address}`, ...family.addresses.slice(1)];
  }

  /** What the calendar shows for the lesson: by the weekly schedule, and after all changes. */
  async function look() {
    const range = { from: DAY, to: addDays(DAY, 30) };
    const [groups, overrides] = await Promise.all([
      api.groups.listAll(),
      api.lessons.listOverrides({ groupId }),
    ]);
    const group = groups.filter(({ id }) => id === groupId);
    const timeOf = (changes: typeof overrides) => {
      const shown = findOccurrences(range.from, range.to, group, changes);
      return shown.filter(occurrence => scheduledSlot(occurrence).originalDate === DAY);
    };
    const held = (shown: ReturnType<typeof timeOf>) => {
      const it = shown.find(({ status }) => status === 'scheduled' || status === 'rescheduled_target');
      return it ? `${it.originalDate} ${it.originalStartTime}` : 'off';
    };
    const shown = timeOf(overrides);
    // With 14:00 weekly and a move by two days to 20:00, `truth` is that later day at 20:00 and
    // `scheduled` is `DAY` at 14:00.
    return { shown, truth: held(shown), scheduled: held(timeOf([])), inForce: overrides };
  }

  async function change(notify: boolean) {
    const { shown } = await look();
    const [occurrence] = shown;
    if (!occurrence) return;
    if (occurrence.status !== 'scheduled') {
      if (random.chance(0.5)) {
        calledAbout = occurrence.override?.action;
        // Has to come before the undo, because `AGE` touches changes that haven't been superseded.
        await query(AGE);
      }
      return api.lessons.revertOverride(occurrence.override?.id ?? '');
    }
    const slot = { ...scheduledSlot(occurrence), notify };
    if (random.chance(0.5)) return api.lessons.cancel(slot);
    const newDate = addDays(DAY, random.int(0, 5));
    const newStartTime = random.pick(['09:00', '20:00']);
    return api.lessons.reschedule({ ...slot, newDate, newStartTime });
  }

  async function changeWhileServicesAre(manner: 'resets' | 'hangs') {
    mail.behave(manner);
    whatsApp.behave(manner);
    await change(true);
    mail.behave(null);
    whatsApp.behave(null);
    // Marked after the change, since a message arriving during it would clear the mark. A family
    // without an address was sent nothing, so nothing is uncertain.
    for (const family of families) family.mayBeUnanswered ||= family.addresses.length > 0;
  }

  // Both services refuse outright. That is an answer, so the families stay in the comparison with
  // what they knew before.
  async function changeInVain() {
    mail.refuse('recipients');
    whatsApp.answer({ status: 500 });
    await change(true);
    mail.refuse(null);
    whatsApp.answer(null);
  }

  /** A change's first message arrives after the change was undone and replaced by another one. */
  async function changeTwiceOverSlowMessage() {
    const { shown } = await look();
    // Without a phone among the enrolled no WhatsApp request would come, and the wait for `asked`
    // below would fail.
    const isAnyoneTold = families.some(
      ({ isEnrolled, addresses }) => isEnrolled && addresses.some(address => !address.includes('@')),
    );
    // `change` undoes whatever is in force, so the lesson must stand as scheduled for the first
    // call to make a change and the second to undo it.
    if (shown[0]?.status !== 'scheduled' || !isAnyoneTold) return;
    const gateway = Promise.withResolvers<undefined>();
    let asked = 0;
    whatsApp.answer(() => (++asked === 1 ? gateway.promise : undefined));
    const first = change(true);
    // The undo may start only when the first message is under way and held back by `gateway`.
    await expect.poll(() => asked).toBe(1);
    await change(true);
    const second = random.chance(0.5) ? change(true) : undefined;
    gateway.resolve(undefined);
    await Promise.all([first, second]);
    whatsApp.answer(null);
  }

  const steps: [weight: number, name: string, act: () => unknown][] = [
    [24, 'change', () => change(true)],
    [6, 'change without notice', () => change(false)],
    [6, 'change, nobody reached', changeInVain],
    [3, 'change, unanswered', () => changeWhileServicesAre('hangs')],
    [3, 'change, line dropped', () => changeWhileServicesAre('resets')],
    [6, 'change, late message', changeTwiceOverSlowMessage],
    [6, 'other weekday', () => api.groups.update(groupId, schedule(random.pick(HOURS), OTHER_DAYS))],
    [9, 'other hours', () => api.groups.update(groupId, schedule(random.pick(HOURS)))],
    [3, 'enrol', () => families.length < MOST_FAMILIES && enrol()],
    [4, 'leave or come back', leaveOrComeBack],
    [4, 'other address', changeAddress],
    [1, 'restart', () => host.restart()],
  ];
  // 75 entries, one for each unit of weight: a plain change fills 24 of them.
  const dice = steps.flatMap(step => Array<typeof step>(step[0]).fill(step));

  for (let count = 0; count < 4; count++) await enrol();
  const done: string[] = [];
  while (done.length < STEPS) {
    const [, name, act] = random.pick(dice);
    await act();
    const { truth, scheduled, inForce } = await look();
    done.push(`${name}: ${truth}`);
    const story = done.slice(-6).join('\n');

    const known = families.filter(family => family.isEnrolled && !family.mayBeUnanswered);
    const expected = known.map(family => {
      const told = toldTo(family);
      // A message outweighs the weekly schedule: a family told `off` about a lesson that takes
      // place is named with `off`.
      if (told) return told === truth ? undefined : told;
      if (scheduled !== truth) return 'nothing';
      // Somebody may have phoned about a change that has since been undone. If that call said
      // cancelled and the group no longer meets on that day, it agrees with the truth, and the
      // family needn't be named.
      const mayHaveBeenCalled = calledAbout && !inForce.length;
      return mayHaveBeenCalled && (truth !== 'off' || calledAbout === 'rescheduled') ? 'perhaps' : undefined;
    });
    const { misled } = await api.lessons.listMisled(lesson);
    // Families that aren't listed give `undefined`, which is what `expected` has for those who
    // know the truth.
    const toldBy = new Map(misled.map(({ studentId, told }) => [studentId, wordOf(told)]));
    expect(
      known.map(({ studentId }) => toldBy.get(studentId)),
      story,
    ).toEqual(expected);
  }
});
