/*
 * Lets 15 students enrol, move, leave and return at random from November to January, and keeps its
 * own list of their stays beside what the centre stores. After each jump of the clock it settles
 * the three months and compares the teachers' amounts with what `earned` works out from that list.
 * An act in `hands` checks the list for whether it applies, calls the API and then records the
 * result, so an act that changed only one side would make later comparisons fail.
 */
import { expect, test } from 'vitest';
import { addDays, daysBetween } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';

const { ground, api, make } = await startCentre({ clock: '2026-11-10T10:00Z' });
const { create, transfer, updateStatus } = api.subscriptions;

const STUDENTS = 15;
const MONTHS = [
  { periodStart: '2026-11-01', periodEnd: '2026-11-30' },
  { periodStart: '2026-12-01', periodEnd: '2026-12-31' },
  { periodStart: '2027-01-01', periodEnd: '2027-01-31' },
];

interface Stay {
  /** The enrolment, which goes on when somebody is taken back. */
  id: string;
  group: Group;
  from: string;
  /**
   * The last day, itself included. Missing while the stay is open.
   */
  to?: string;
  /**
   * Set when the stay ends: true for a move, false if the student simply left, which leaves the
   * teacher the whole month.
   */
  hasMoved?: boolean;
  /** He took it again beside another. */
  isSecond?: boolean;
  source?: Stay;
}

type Group = Awaited<ReturnType<typeof teach>>;

/** Each group has a teacher of its own, who earns 50 pounds a student. */
async function teach() {
  // 10 percent of the fee of 500 below is the 50 that `earned` has as a fixed number, so they
  // change together.
  const { id: teacherId } = await make.teacher({ commissionType: 'percent', commission: '10' });
  return make.group({ teacherId, monthlyFeeEgp: 500 });
}

/** The whole month, unless every stay in it ended with a move. */
function earned(stays: Stay[], { periodStart, periodEnd }: (typeof MONTHS)[number]) {
  // Dates are ISO strings, which sort like the days they name. An open stay counts up to the end
  // of the month.
  const present = stays.filter(({ from, to = periodEnd }) => from <= periodEnd && to >= periodStart);
  if (present.some(({ hasMoved }) => !hasMoved)) return 50;
  // A set, since stays can share a day: one that ends on the 20th and another from the 20th count
  // it once.
  const days = new Set<string>();
  for (const { from, to = periodEnd } of present)
    for (let day = from; day <= to; day = addDays(day, 1))
      if (day >= periodStart && day <= periodEnd) days.add(day);
  // Both ends count, so November has 29 + 1 days. A stay from the 10th to the 15th that ended with
  // a move earns 50 * 6 / 30 = 10.
  return round2((50 * days.size) / (daysBetween(periodStart, periodEnd) + 1));
}

test('however students are moved, taken back and enrolled again, their teachers earn the days before a move, else the month', async () => {
  const random = createRandom('transfers');
  // Has to be the day of the clock that the centre started with, as the first enrolments are
  // recorded under it.
  let today = '2026-11-10';

  async function begin() {
    const { id } = await make.student();
    const groups = await Promise.all([1, 2, 3].map(teach));
    return { id, groups, stays: [] as Stay[], done: [] as string[] };
  }
  type Student = Awaited<ReturnType<typeof begin>>;

  const seatIn = ({ stays }: Student, group: Group) => stays.find(one => one.group === group && !one.to);
  // Stays of one enrolment share its id, and only the latest tells whether it is open now.
  const isLast = ({ stays }: Student, stay: Stay) => stays.findLast(({ id }) => id === stay.id) === stay;
  const end = (stay: Stay, hasMoved: boolean) => Object.assign(stay, { to: today, hasMoved });

  /** By the next day nothing has happened; later on, another stay begins. */
  function goOn({ stays }: Student, stay: Stay) {
    // Ended on the 10th and resumed on the 11th, the stay is open again as if never ended. Resumed
    // on the 12th, it keeps its end, and a new stay with the same id starts.
    if (addDays(stay.to ?? '', 1) >= today) Object.assign(stay, { to: undefined, hasMoved: false });
    else stays.push({ id: stay.id, group: stay.group, from: today });
  }

  const hands = {
    async enrol(student: Student) {
      const group = random.pick(student.groups);
      if (seatIn(student, group)) return;
      const { id } = await create({ studentId: student.id, groupId: group.id });
      student.stays.push({ id, group, from: today });
    },
    async move(student: Student) {
      const source = student.stays.find(({ to }) => !to);
      const group = random.pick(student.groups);
      // Also skips a move into the group that the student would leave, since he has an open seat
      // there.
      if (!source || seatIn(student, group)) return;
      const reason = random.pick(['', 'School hours']);
      const { id } = await transfer({ subscriptionId: source.id, targetGroupId: group.id, reason });
      end(source, true);
      student.stays.push({ id, group, from: today, source });
    },
    async undo(student: Student) {
      const wrong = student.stays.findLast(({ to, source }) => !to && source);
      const source = wrong?.source;
      // Skipped if the old enrolment has gone on since in a later stay, or if the student has a
      // seat in the old group again.
      if (!wrong || !source || !isLast(student, source) || seatIn(student, source.group)) return;
      const isDeleted = wrong.from === today && random.chance(0.3);
      const presses = [
        () => updateStatus(source.id, 'active'),
        () => (isDeleted ? api.subscriptions.delete(wrong.id) : updateStatus(wrong.id, 'cancelled')),
      ];
      // The old enrolment may be resumed before or after the new one is cancelled or deleted. The
      // expected amounts are the same in both orders.
      for (const press of random.shuffle(presses)) await press();
      if (isDeleted) student.stays = student.stays.filter(stay => stay !== wrong);
      else end(wrong, true);
      goOn(student, source);
    },
    async moveByMistake(student: Student) {
      await hands.move(student);
      await hands.undo(student);
    },
    async leave(student: Student) {
      // Taken back the day before, he would be moved back again.
      const isOwn = ({ from, isSecond }: Stay) => !isSecond || addDays(from, 1) < today;
      // A second stay from 10 November can be left from the 12th on.
      const seats = student.stays.filter(stay => !stay.to && isOwn(stay));
      if (!seats.length) return;
      const stay = random.pick(seats);
      await updateStatus(stay.id, 'cancelled');
      end(stay, false);
    },
    async keepBoth(student: Student) {
      const stay = student.stays.findLast(({ to, hasMoved }) => to && hasMoved);
      if (!stay || !isLast(student, stay) || seatIn(student, stay.group)) return;
      await updateStatus(stay.id, 'active');
      goOn(student, stay);
      // This is the stay that `goOn` has just begun or, if it reopened the old one, whichever was
      // added last, such as the target of the move.
      Object.assign(student.stays.at(-1) as Stay, { isSecond: true });
    },
    async comeBack(student: Student) {
      const stay = student.stays.findLast(({ to, hasMoved }) => to && !hasMoved);
      if (!stay || !isLast(student, stay) || seatIn(student, stay.group)) return;
      await updateStatus(stay.id, 'active');
      goOn(student, stay);
    },
  };

  const students = await Promise.all(Array.from({ length: STUDENTS }, begin));
  for (const student of students) await hands.enrol(student);
  // The last jump starts on 19 January at the latest and so ends by the 31st, within the last of
  // the months.
  while (today < '2027-01-20') {
    today = addDays(today, random.int(1, 12));
    await ground.setClock(`${today}T10:00Z`);
    for (const student of students) {
      const hand = random.pick(Object.keys(hands) as (keyof typeof hands)[]);
      await hands[hand](student);
      student.done.push(`${today} ${hand}`);
    }
    for (const month of MONTHS) {
      // Months are settled again after each jump, so later acts must correct earlier results.
      // Months still ahead count open stays in full.
      const { results } = await api.commissions.settle(month);
      const paid = new Map(results.map(one => [one.teacherId, one.computedAmount]));
      for (const { groups, stays, done } of students)
        for (const group of groups) {
          const due = earned(
            stays.filter(stay => stay.group === group),
            month,
          );
          // A group without stays is due 0, so its teacher must be among the results: a missing
          // entry is undefined and fails. The message lists the student's acts so far, to retrace
          // a failure.
          expect(paid.get(group.teacherId ?? ''), `${month.periodStart}: ${done.join()}`).toBe(due);
        }
    }
  }
});
