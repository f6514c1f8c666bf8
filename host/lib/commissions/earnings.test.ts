import { beforeEach, expect, test } from 'vitest';
import { addDays, daysBetween } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
import { sumOf } from '../../../common/sum.ts';
import { schema } from '../../../db/client.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';

const { ground, api, make, query } = await startCentre();
const { commissions, subscriptions } = api;
const { create, transfer, updateStatus } = subscriptions;

beforeEach(() => query('truncate teachers, students, teacher_commission_audit cascade'));

const PERIODS = [
  ['2026-11-01', '2026-11-30'],
  ['2026-12-01', '2026-12-31'],
  ['2026-12-01', '2026-12-15'],
  ['2026-12-16', '2026-12-31'],
  ['2026-12-10', '2027-01-20'],
  ['2027-01-01', '2027-01-31'],
] as const;
type Period = (typeof PERIODS)[number];

const KINDS = ['percent', 'percent', 'fixed_per_lesson', 'none'] as const;
type Kind = (typeof KINDS)[number];

interface Terms {
  kind: Kind;
  rate: number;
}

interface Teacher extends Terms {
  id: string;
}

interface Group {
  id: string;
  teacher: Teacher;
  fee: number | null;
  lessons: Lesson[];
}

interface Lesson {
  id: string;
  day: string;
  isArchived?: boolean;
}

interface Stay {
  /** Of the enrolment. Missing for a copy of the time before a resumed one. */
  id?: string;
  group: Group;
  from: string;
  to?: string;
  /** The reason for the transfer that ended it, if staff gave one. */
  reason?: string;
  /** The id of the enrolment that was transferred. */
  source?: string;
}

interface Student {
  id: string;
  groups: Group[];
  stays: Stay[];
}

/** What a teacher earns with a group: with the student days of a month, or with lessons. */
interface Line {
  group: Group;
  kind: Kind;
  month?: string;
  count: number;
  amount: number;
  lessons?: Lesson[];
  paidOn?: string;
}

interface Earned {
  sum: number;
  lines: Line[];
}

const NOTHING: Earned = { sum: 0, lines: [] };

interface Entry extends Terms {
  id: string;
  teacher: string;
  period: Period;
  paid: Earned;
  /** What was counted since the payment. */
  open: Earned;
  /** Groups without a fee, or of which a part was paid by the other kind of commission. */
  skipped: Group[];
  settledOn: string;
  adjustment: number;
  paidAt: number | null;
  handedOver: number | null;
}

const daysOf = (from: string, to: string) =>
  Array.from({ length: daysBetween(from, to) + 1 }, (_, i) => addDays(from, i));

/** The period's days in each month, and the month's length. */
const monthsOf = ([start, end]: Period) =>
  [...Map.groupBy(daysOf(start, end), day => day.slice(0, 7)).values()].map(days => ({
    days,
    length: new Date(Date.UTC(Number(days[0]?.slice(0, 4)), Number(days[0]?.slice(5, 7)), 0)).getUTCDate(),
  }));

/** Whether it ended with a transfer, or was one by mistake. */
const hasMoved = ({ id, from, to, reason, source }: Stay, all: Stay[]) =>
  !!to && (!!reason || (!!source && from === to) || all.some(next => next.source === id && next.from === to));

/** All of the month's days, unless every stay in it ended with a transfer. */
function countDays(stays: Stay[], days: string[], all: Stay[]) {
  const isOn = (day: string, { from, to = '9999' }: Stay) => from <= day && day <= to;
  const present = stays.filter(stay => days.some(day => isOn(day, stay)));
  if (present.some(stay => !hasMoved(stay, all))) return days.length;
  return days.filter(day => present.some(stay => isOn(day, stay))).length;
}

/** What a teacher earns with a group in a period, without what `paid` names. */
function earn(
  { kind, rate }: Terms,
  group: Group,
  students: Student[],
  period: Period,
  paid: Line[],
): Line[] {
  const { id, fee, lessons } = group;
  const taken = paid.filter(line => line.group === group);
  if (rate === 0 || taken.some(line => line.kind !== kind)) return [];
  if (kind === 'fixed_per_lesson') {
    const known = taken.flatMap(line => line.lessons ?? []);
    const held = lessons.filter(({ day }) => period[0] <= day && day <= period[1]);
    const unpaid = held.filter(lesson => !lesson.isArchived && !known.includes(lesson));
    // A roll call that is deleted after its payment is taken off the next ones.
    const count =
      unpaid.length + held.filter(lesson => known.includes(lesson)).length - sumOf(taken, 'count');
    return count > 0 ? [{ group, kind, count, amount: count * rate, lessons: unpaid }] : [];
  }
  return monthsOf(period).flatMap(({ days, length }) => {
    const month = days[0]?.slice(0, 7);
    const taught = students.map(({ stays }) => {
      const here = stays.filter(stay => stay.group.id === id);
      return { count: countDays(here, days, stays) };
    });
    const former = taken.filter(line => line.month === month);
    const count = sumOf(taught, 'count') - sumOf(former, 'count');
    const amount = ((fee ?? 0) * count * rate) / (length * 100);
    return amount > 0 ? { group, kind, month, count, amount } : [];
  });
}

type Branch = Awaited<ReturnType<typeof openBranch>>;

/** Three groups with their teachers, and the students who go from one to another. */
async function openBranch() {
  const teachers: Teacher[] = [];
  const groups: Group[] = [];
  for (let n = 0; n < 3; n++) {
    const { id } = await make.teacher({ commissionType: 'percent', commission: '10' });
    const teacher: Teacher = { id, kind: 'percent', rate: 10 };
    const group = await make.group({ teacherId: id, monthlyFeeEgp: 500, capacity: 1000 });
    teachers.push(teacher);
    groups.push({ id: group.id, teacher, fee: 500, lessons: [] });
  }
  const students: Student[] = [];
  for (let n = 0; n < 3; n++) students.push({ id: (await make.student()).id, groups, stays: [] });
  return { teachers, groups, students };
}

/** In a quiet centre only enrolments change, so that no payment hides an error in them. */
test.each(['quiet d', 'quiet e', 'busy 5'])(
  'what nobody was paid for is counted at each settlement, what is paid never again (%s)',
  async seed => {
    const isQuiet = seed.startsWith('quiet');
    const random = createRandom(seed);
    let today = '2026-11-10';
    await ground.setClock(`${today}T10:00Z`);
    const branches = await Promise.all([1, 2, 3, 4, 5, 6].map(openBranch));
    let entries: Entry[] = [];
    const done: string[] = [];
    let moment = 0;

    const seatIn = ({ stays }: Student, group: Group) => stays.find(one => one.group === group && !one.to);
    const endedIn = ({ stays }: Student) => stays.filter(({ id, to }) => id && to);

    const moves = {
      async enrol(student: Student) {
        const group = random.pick(student.groups);
        if (seatIn(student, group)) return;
        const { id } = await create({ studentId: student.id, groupId: group.id });
        student.stays.push({ id, group, from: today });
      },
      async move(student: Student) {
        const source = student.stays.find(({ to }) => !to);
        const group = random.pick(student.groups);
        if (!source?.id || seatIn(student, group)) return;
        const reason = random.pick(['', 'School hours']);
        const { id } = await transfer({ subscriptionId: source.id, targetGroupId: group.id, reason });
        Object.assign(source, { to: today, reason });
        student.stays.push({ id, group, from: today, source: source.id });
      },
      async leave({ stays }: Student) {
        const stay = stays.find(({ to }) => !to);
        if (!stay?.id) return;
        await updateStatus(stay.id, 'cancelled');
        stay.to = today;
      },
      /** Until the next day it counts as never ended, later another stay begins. */
      async comeBack(student: Student) {
        const stay = endedIn(student).at(-1);
        if (!stay?.id || seatIn(student, stay.group)) return;
        await updateStatus(stay.id, 'active');
        const resumed = { ...stay, to: undefined, reason: undefined };
        if (addDays(stay.to ?? '', 1) >= today) Object.assign(stay, resumed);
        else {
          student.stays.push({ ...resumed, from: today });
          stay.id = undefined;
        }
      },
      async moveByMistake(student: Student) {
        const count = student.stays.length;
        await moves.move(student);
        const wrong = student.stays[count];
        const source = student.stays.find(({ id }) => id && id === wrong?.source);
        if (!wrong?.id || !source?.id) return;
        await updateStatus(wrong.id, 'cancelled');
        await updateStatus(source.id, 'active');
        wrong.to = today;
        Object.assign(source, { to: undefined, reason: undefined });
      },
      async tidyUp(student: Student) {
        const stay = endedIn(student).at(0);
        if (!stay?.id) return;
        await subscriptions.delete(stay.id);
        student.stays = student.stays.filter(one => one !== stay);
      },
    };

    const changes = {
      async handOn({ teachers, groups }: Branch) {
        const [group, teacher] = [random.pick(groups), random.pick(teachers)];
        await api.groups.update(group.id, { teacherId: teacher.id });
        group.teacher = teacher;
      },
      async replace({ teachers, groups }: Branch) {
        const teacher = random.pick(teachers);
        const { id, kind, rate } = teacher;
        const next = await make.teacher({ commissionType: kind, commission: String(rate) });
        for (const group of groups.filter(group => group.teacher === teacher))
          await api.groups.update(group.id, { teacherId: next.id });
        await api.teachers.delete(id);
        teacher.id = next.id;
        entries = entries.filter(entry => entry.teacher !== id);
      },
      async price({ groups }: Branch) {
        const [group, fee] = [random.pick(groups), random.pick([null, 0, 300, 500, 800])];
        await api.groups.update(group.id, { monthlyFeeEgp: fee });
        group.fee = fee;
      },
      async agree({ teachers }: Branch) {
        const [teacher, kind, rate] = [random.pick(teachers), random.pick(KINDS), random.pick([0, 10, 25])];
        await api.teachers.update(teacher.id, { commissionType: kind, commission: rate });
        Object.assign(teacher, { kind, rate });
      },
      async teach({ groups }: Branch) {
        const group = random.pick(groups);
        const startedAt = new Date(`${today}T09:00Z`);
        const { id } = await make.row(schema.attendanceSessions, { groupId: group.id, startedAt });
        group.lessons.push({ id, day: today });
      },
      async putAway({ groups }: Branch) {
        const lesson = random.pick(random.pick(groups).lessons);
        if (!lesson) return;
        await api.attendance[lesson.isArchived ? 'restoreSession' : 'archiveSession'](lesson.id);
        lesson.isArchived = !lesson.isArchived;
      },
      async drop({ groups }: Branch) {
        const group = random.pick(groups);
        const lesson = random.pick(group.lessons);
        if (!lesson) return;
        await api.attendance.deleteSession(lesson.id);
        group.lessons = group.lessons.filter(other => other !== lesson);
      },
    };

    /** The teacher who had the group when the finished period was last settled, or else was last paid for it then. */
    function findEarner(group: Group, period: Period) {
      const settled = entries.filter(entry => entry.period === period && entry.settledOn >= period[1]);
      const isNamed = (lines: Line[]) => lines.some(line => line.group === group);
      const counted =
        settled.find(({ open }) => isNamed(open.lines)) ??
        settled.find(({ skipped }) => skipped.includes(group));
      const paid = settled
        .filter(({ paid }) => isNamed(paid.lines.filter(({ paidOn = '' }) => paidOn >= period[1])))
        .sort((a, b) => (a.paidAt ?? 0) - (b.paidAt ?? 0));
      return (counted ?? paid.at(-1))?.teacher ?? group.teacher.id;
    }

    async function settle(period: Period) {
      const [periodStart, periodEnd] = period;
      const { results } = await commissions.settle({ periodStart, periodEnd });
      const earners = new Map(
        branches.flatMap(({ groups }) => groups.map(group => [group, findEarner(group, period)])),
      );
      const taken = entries
        .filter(entry => entry.period === period && entry.paidAt)
        .flatMap(({ paid }) => paid.lines);
      for (const { teachers, groups, students } of branches)
        for (const { id: teacher, kind, rate } of teachers.filter(one => one.kind !== 'none')) {
          const { entryId = '' } = results.find(({ teacherId }) => teacherId === teacher) ?? {};
          const former = entries.find(entry => entry.period === period && entry.teacher === teacher);
          const { paid, ...terms } = former?.paidAt ? former : { kind, rate, paid: NOTHING };
          const own = groups.filter(group => earners.get(group) === teacher);
          const lines = own.flatMap(group => earn(terms, group, students, period, taken));
          const isPaidOtherwise = (group: Group) =>
            taken.some(line => line.group === group && line.kind !== terms.kind);
          const isUnpriced = (group: Group) => terms.kind === 'percent' && group.fee === null;
          const skipped = own.filter(
            group => terms.rate > 0 && (isPaidOtherwise(group) || isUnpriced(group)),
          );
          const entry: Entry = {
            adjustment: 0,
            paidAt: null,
            handedOver: null,
            ...former,
            kind: terms.kind,
            rate: terms.rate,
            id: entryId,
            teacher,
            period,
            settledOn: today,
            paid,
            open: { sum: round2(sumOf(lines, 'amount')), lines },
            skipped,
          };
          entries = [...entries.filter(one => one !== former), entry];
        }
    }

    const allOf = ({ paid, open }: Entry) => ({
      sum: round2(paid.sum + open.sum),
      lines: [...paid.lines, ...open.lines],
    });
    const netOf = (entry: Entry) => round2(allOf(entry).sum + entry.adjustment);
    const payments = {
      async pay(entry: Entry) {
        await commissions.updateEntry({ id: entry.id, patch: { paid: true } });
        entry.handedOver = Math.max(netOf(entry), entry.handedOver ?? netOf(entry));
        entry.paidAt = ++moment;
        const { sum, lines } = allOf(entry);
        entry.paid = { sum, lines: lines.map(line => ({ paidOn: today, ...line })) };
        entry.open = NOTHING;
      },
      async takeBack(entry: Entry) {
        await commissions.updateEntry({ id: entry.id, patch: { paid: false } });
        entry.handedOver = entry.paidAt = null;
        entry.open = allOf(entry);
        entry.paid = NOTHING;
      },
      async adjust(entry: Entry) {
        entry.adjustment = random.int(-5, 5) * 10;
        await commissions.updateEntry({ id: entry.id, patch: { adjustment: entry.adjustment } });
      },
      async remove(entry: Entry) {
        await commissions.deleteEntry(entry.id);
        entries = entries.filter(one => one !== entry);
      },
    };

    const anyOf = <Hands extends object>(hands: Hands) => random.pick(Object.keys(hands) as (keyof Hands)[]);
    const students = branches.flatMap(branch => branch.students);
    for (const student of students) await moves.enrol(student);
    while (today < '2027-01-25') {
      today = addDays(today, random.int(1, 12));
      await ground.setClock(`${today}T10:00Z`);
      for (const student of students) {
        const move = anyOf(moves);
        await moves[move](student);
        done.push(`${today} ${move}`);
      }
      for (const branch of isQuiet ? [] : branches) {
        const change = anyOf(changes);
        await changes[change](branch);
        done.push(`${today} ${change}`);
      }
      for (const period of random.shuffle(PERIODS)) {
        await settle(period);
        done.push(`${today} settle ${period.join(' ')}`);
        for (let n = 0; n < (isQuiet ? 0 : 2); n++) {
          const payment = random.pick(['pay', 'pay', 'pay', anyOf(payments)] as const);
          const entry = random.pick(entries);
          if (entry) await payments[payment](entry);
        }

        const found = await commissions.listPayments({ periodStart: '2026-11-01', periodEnd: '2027-01-31' });
        const shown = found.map(({ id, netAmount, handedOver }) => [id, netAmount, handedOver]);
        const expected = entries.map(entry => [entry.id, netOf(entry), entry.handedOver]);
        expect(shown.sort(), done.join('\n')).toEqual(expected.sort());
      }
    }
  },
);
