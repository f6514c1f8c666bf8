import { beforeEach, expect, test } from 'vitest';
import { addDays, daysBetween } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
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

interface Teacher {
  id: string;
  kind: Kind;
  rate: number;
}

interface Group {
  id: string;
  teacher: Teacher;
  fee: number | null;
  lessons: { id: string; day: string }[];
}

interface Stay {
  /** The enrolment, which goes on when somebody is taken back. */
  id: string;
  group: Group;
  from: string;
  to?: string;
  hasMoved?: boolean;
  /** Why he was moved on, if staff said so. */
  reason?: string;
  /** He took it again beside another. */
  isSecond?: boolean;
  isTakenBack?: boolean;
  source?: Stay;
}

interface Student {
  id: string;
  groups: Group[];
  stays: Stay[];
}

/** What is earned, and what that closes once it is paid. */
interface Earned {
  sum: number;
  closes: string[];
}

interface Entry extends Earned {
  id: string;
  adjustment: number;
  handedOver: number | null;
  /** As it was when it was paid. */
  paid?: Earned;
}

const daysOf = (from: string, to: string) =>
  Array.from({ length: daysBetween(from, to) + 1 }, (_, i) => addDays(from, i));

/** By month. */
const monthsOf = ([start, end]: Period) =>
  [...Map.groupBy(daysOf(start, end), day => day.slice(0, 7)).values()].map(days => ({
    days,
    length: new Date(Date.UTC(Number(days[0]?.slice(0, 4)), Number(days[0]?.slice(5, 7)), 0)).getUTCDate(),
  }));

/** The whole month, unless every stay in it ended with a move, or was paid by the day before he came back. */
function earned(stays: Stay[], days: string[], wasByDay: boolean) {
  const isIn = ({ from, to = '9999' }: Stay) => days.some(day => from <= day && day <= to);
  const isByDay = wasByDay || stays.filter(isIn).every(({ hasMoved }) => hasMoved);
  const isThere = (day: string) => stays.some(({ from, to = '9999' }) => from <= day && day <= to);
  return { isByDay, present: isByDay ? days.filter(isThere) : days };
}

/** What this teacher earns of a period beside what is closed, and what that closes. */
function earn(teacher: Teacher, branches: Branch[], period: Period, closed: Set<string>, today: string) {
  let sum = 0;
  const closes: string[] = [];
  for (const { groups, students } of branches) {
    for (const group of groups.filter(one => one.teacher === teacher)) {
      if (teacher.kind === 'fixed_per_lesson') {
        const lessons = group.lessons.filter(
          ({ id, day }) =>
            period[0] <= day && day <= period[1] && !closed.has(id) && !closed.has(`${group.id} fee ${day}`),
        );
        sum += lessons.length * teacher.rate;
        const until = [period[1], today].sort()[0] as string;
        if (lessons.length)
          closes.push(
            ...lessons.map(({ id }) => id),
            ...daysOf(period[0], until).map(day => `${group.id} lessons ${day}`),
          );
      }
      if (teacher.kind === 'percent' && group.fee !== null)
        for (const { days, length } of monthsOf(period))
          for (const { id, stays } of students) {
            const open = days.filter(
              day => !closed.has(`${group.id} ${id} ${day}`) && !closed.has(`${group.id} lessons ${day}`),
            );
            const seat = `${group.id} ${id}`;
            const inGroup = stays.filter(stay => stay.group === group);
            const wasByDay = days.some(day => closed.has(`${seat} by day ${day}`));
            const { isByDay, present } = earned(inGroup, days, wasByDay);
            const taught = present.filter(day => open.includes(day));
            sum += (group.fee * taught.length * teacher.rate) / (length * 100);
            if (!taught.length) continue;
            closes.push(...taught.map(day => `${seat} ${day}`), ...open.map(day => `${group.id} fee ${day}`));
            if (isByDay) closes.push(...open.map(day => `${seat} by day ${day}`));
          }
    }
  }
  return { sum: round2(sum), closes };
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

/** In a quiet centre nothing but the students moves, and no payment hides what is wrong with them. */
test.each(['quiet d', 'quiet e', 'busy b', 'busy d'])(
  'whatever happens to students, groups and terms, each day and lesson is paid once, and what is paid stays so (%s)',
  async seed => {
    const isQuiet = seed.startsWith('quiet');
    const random = createRandom(seed);
    let today = '2026-11-10';
    await ground.setClock(`${today}T10:00Z`);
    const branches = await Promise.all([1, 2, 3, 4, 5, 6].map(openBranch));
    /** By teacher and period. */
    const entries = new Map<string, Entry>();
    /** What teachers who are deleted were paid for. */
    const paidToOthers: string[] = [];
    const done: string[] = [];

    const seatIn = ({ stays }: Student, group: Group) => stays.find(one => one.group === group && !one.to);
    const isLast = ({ stays }: Student, stay: Stay) => stays.findLast(({ id }) => id === stay.id) === stay;
    const end = (stay: Stay, hasMoved: boolean) => Object.assign(stay, { to: today, hasMoved });

    /** By the next day nothing has happened; later on, another stay begins. */
    function goOn({ stays }: Student, stay: Stay) {
      if (addDays(stay.to ?? '', 1) >= today)
        Object.assign(stay, { to: undefined, hasMoved: false, isTakenBack: true });
      else stays.push({ id: stay.id, group: stay.group, from: today, isTakenBack: true });
    }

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
        if (!source || seatIn(student, group)) return;
        const reason = random.pick(['', 'School hours']);
        const { id } = await transfer({ subscriptionId: source.id, targetGroupId: group.id, reason });
        end(source, true).reason = reason;
        student.stays.push({ id, group, from: today, source });
      },
      async undo(student: Student) {
        const wrong = student.stays.findLast(({ to, source }) => !to && source);
        const source = wrong?.source;
        if (!wrong || !source || !isLast(student, source) || seatIn(student, source.group)) return;
        const isDeleted = wrong.from === today && random.chance(0.3);
        const presses = [
          () => updateStatus(source.id, 'active'),
          () => (isDeleted ? subscriptions.delete(wrong.id) : updateStatus(wrong.id, 'cancelled')),
        ];
        for (const press of random.shuffle(presses)) await press();
        if (isDeleted) student.stays = student.stays.filter(stay => stay !== wrong);
        else end(wrong, true);
        goOn(student, source);
      },
      async tidyUp(student: Student) {
        const { stays } = student;
        const stay = stays.findLast(one => one.to && !one.isTakenBack && isLast(student, one));
        if (!stay) return;
        await subscriptions.delete(stay.id);
        student.stays = stays.filter(one => one !== stay);
        const { source, from } = stay;
        const next = stays.find(one => one.source === stay);
        if (next) next.source = source;
        if (source?.to !== from) return;
        // A reason tells it too that he was moved, unless it may be that of an earlier time.
        const isClear = source.reason && !student.stays.some(one => one !== next && one.source === source);
        source.hasMoved &&= Boolean(isClear) || next?.from === from;
      },
      async moveByMistake(student: Student) {
        await moves.move(student);
        await moves.undo(student);
      },
      async leave(student: Student) {
        // Taken back the day before, he would be moved back again.
        const isOwn = ({ from, isSecond }: Stay) => !isSecond || addDays(from, 1) < today;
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
        Object.assign(student.stays.at(-1) as Stay, { isSecond: true });
      },
      async comeBack(student: Student) {
        const stay = student.stays.findLast(({ to, hasMoved }) => to && !hasMoved);
        if (!stay || !isLast(student, stay) || seatIn(student, stay.group)) return;
        await updateStatus(stay.id, 'active');
        goOn(student, stay);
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
        for (const [key, { paid }] of entries) {
          if (!key.startsWith(id)) continue;
          paidToOthers.push(...(paid?.closes ?? []));
          entries.delete(key);
        }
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
    };

    async function settle(period: Period) {
      const [periodStart, periodEnd] = period;
      const { results } = await commissions.settle({ periodStart, periodEnd });
      const paid = [...entries.values()].flatMap(({ paid }) => paid?.closes ?? []);
      const closed = new Set([...paidToOthers, ...paid]);
      for (const teacher of branches.flatMap(branch => branch.teachers)) {
        if (teacher.kind === 'none') continue;
        const key = `${teacher.id} ${period.join(' ')}`;
        const entry = entries.get(key);
        const { sum, closes } = earn(teacher, branches, period, closed, today);
        const before = entry?.paid ?? { sum: 0, closes: [] };
        entries.set(key, {
          adjustment: 0,
          handedOver: null,
          ...entry,
          id: results.find(({ teacherId }) => teacherId === teacher.id)?.entryId ?? '',
          sum: round2(before.sum + sum),
          closes: [...before.closes, ...closes],
        });
      }
    }

    const netOf = ({ sum, adjustment }: Entry) => round2(sum + adjustment);
    const payments = {
      async pay(entry: Entry) {
        await commissions.updateEntry({ id: entry.id, patch: { paid: true } });
        entry.handedOver = Math.max(netOf(entry), entry.handedOver ?? netOf(entry));
        entry.paid = { sum: entry.sum, closes: entry.closes };
      },
      async takeBack(entry: Entry) {
        await commissions.updateEntry({ id: entry.id, patch: { paid: false } });
        entry.handedOver = null;
        entry.paid = undefined;
      },
      async adjust(entry: Entry) {
        entry.adjustment = random.int(-5, 5) * 10;
        await commissions.updateEntry({ id: entry.id, patch: { adjustment: entry.adjustment } });
      },
      async remove(entry: Entry) {
        await commissions.deleteEntry(entry.id);
        for (const [key, one] of entries) if (one === entry) entries.delete(key);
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
          const entry = random.pick([...entries.values()]);
          if (entry) await payments[payment](entry);
        }

        const found = await commissions.listPayments({ periodStart: '2026-11-01', periodEnd: '2027-01-31' });
        const shown = found.map(({ id, netAmount, handedOver }) => [id, netAmount, handedOver]);
        const expected = [...entries.values()].map(entry => [entry.id, netOf(entry), entry.handedOver]);
        expect(shown.sort(), done.join('\n')).toEqual(expected.sort());
      }
    }
  },
);
