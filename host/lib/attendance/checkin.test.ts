import { test } from 'vitest';
import { CHECKINS_SHOWN } from '../../../common/students.ts';
import { schema } from '../../../db/client.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';
import { type Draw, play } from '../../../tests/support/dice.ts';

const { host, make, hostOf } = await startCentre();
const random = createRandom('rolls');

type Desk = typeof host;
type Hand = Draw<Centre, Desk>;
const desks: [Desk, Desk] = [host, await hostOf('admin@alpha.test')];

const REGULAR_FROM = 3;

interface Seat {
  id: string;
  code: string;
  student: string;
  group: string;
}
interface Roll {
  id: string;
  group: string;
  isOpen: boolean;
  isArchived: boolean;
  present: string[];
}
interface Centre {
  groups: string[];
  students: string[];
  seats: Seat[];
  rolls: Roll[];
  /** Students who have earned a membership by their check-ins. */
  regulars: string[];
}

const attended = ({ rolls }: Centre, student: string) =>
  rolls.filter(({ present }) => present.includes(student));

function checkIn(centre: Centre, roll: Roll | undefined, student: string) {
  if (!roll?.isOpen || roll.present.includes(student) || !centre.students.includes(student)) return false;
  roll.present.push(student);
  const isRegular = attended(centre, student).length >= REGULAR_FROM;
  if (isRegular && !centre.regulars.includes(student)) centre.regulars.push(student);
}

async function open(): Promise<Centre> {
  const centre: Centre = { groups: [], students: [], seats: [], rolls: [], regulars: [] };
  for (let i = 0; i < 2; i++) centre.groups.push((await make.group()).id);
  for (let i = 0; i < 4; i++) centre.students.push((await make.student()).id);
  const regular = { name: 'Regular', rank: 1, entryMode: 'auto', autoMinAttendance: REGULAR_FROM } as const;
  await make.row(schema.membershipTiers, regular);
  return centre;
}

async function look({ groups, students, rolls }: Centre, { api }: Desk) {
  const { attendance, memberships, reports } = api;
  const [current, archived, running, overview, reported, held] = await Promise.all([
    attendance.listSessions(),
    attendance.listArchivedSessions(),
    attendance.listSessions({ open: true }),
    reports.overview({ asShown: true }),
    reports.byGroup({ asShown: true }),
    memberships.listHeldTiers(students),
  ]);
  return {
    counts: [current.length, archived.length, running.length],
    overview: [overview.attendance.sessions, overview.attendance.checkins],
    groups: groups.map(id => {
      const { enrolled, sessions, checkins } = reported.find(group => group.id === id) ?? {};
      return { enrolled, sessions, checkins };
    }),
    students: await Promise.all(
      students.map(async id => {
        const { stats, attendance = [] } = (await api.students.getProfile(id)) ?? {};
        return {
          count: stats?.attendanceCount,
          attended: attendance.map(({ sessionId }) => sessionId).sort(),
          isRegular: held.some(({ studentId }) => studentId === id),
        };
      }),
    ),
    rolls: await Promise.all(
      rolls.map(async ({ id, group: groupId }) => {
        const [checkins, roster] = await Promise.all([
          attendance.listCheckins(id),
          attendance.rosterFor({ groupId, sessionId: id }),
        ]);
        return {
          status: [...current, ...archived].find(session => session.id === id)?.status,
          present: checkins.map(({ studentId }) => studentId).sort(),
          enrolled: idsOf(roster.filter(({ isSeated }) => isSeated)),
          guests: idsOf(roster.filter(({ isSeated }) => !isSeated)),
        };
      }),
    ),
  };
}

const idsOf = (rows: { id: string }[]) => rows.map(({ id }) => id).sort();

function tell(centre: Centre) {
  const { groups, students, seats, rolls, regulars } = centre;
  const [archived, current] = [rolls.filter(roll => roll.isArchived), rolls.filter(roll => !roll.isArchived)];
  const running = current.filter(({ isOpen }) => isOpen).length;
  const checkinsIn = (among: Roll[]) => among.flatMap(({ present }) => present).length;
  const enrolledIn = (group: string) =>
    seats.flatMap(seat => (seat.group === group ? seat.student : [])).sort();
  return {
    counts: [current.length, archived.length, running],
    overview: [rolls.length, checkinsIn(rolls)],
    groups: groups.map(group => {
      const own = rolls.filter(roll => roll.group === group);
      return { enrolled: enrolledIn(group).length, sessions: own.length, checkins: checkinsIn(own) };
    }),
    students: students.map(student => {
      const his = attended(centre, student);
      return { count: his.length, attended: idsOf(his), isRegular: regulars.includes(student) };
    }),
    rolls: rolls.map(({ group, isOpen, present }) => {
      const enrolled = enrolledIn(group);
      const guests = present.filter(student => !enrolled.includes(student)).sort();
      return { status: isOpen ? 'open' : 'closed', present: present.toSorted(), enrolled, guests };
    }),
  };
}

const short = (id?: string) => id?.slice(0, 4);

const begin: Hand = ({ groups, rolls }, { api }) => {
  const groupId = random.pick(groups);
  const alone = random.chance(0.5) || undefined;
  if (rolls.length >= CHECKINS_SHOWN) return undefined;
  return {
    name: `open a roll of ${short(groupId)}${alone ? ' alone' : ''}`,
    take: () => api.attendance.createSession({ groupId, alone }),
    reckon({ rolls }, roll) {
      const isRunning = rolls.some(roll => roll.group === groupId && roll.isOpen && !roll.isArchived);
      if (alone && isRunning) return false;
      rolls.push({ id: roll?.id, group: groupId, isOpen: true, isArchived: false, present: [] });
    },
  };
};

const changeRoll: Hand = ({ rolls }, { api }) => {
  if (!rolls.length) return undefined;
  const { id } = random.pick(rolls);
  const [act, changes] = random.pick([
    ['closeSession', { isOpen: false }],
    ['reopenSession', { isOpen: true }],
    ['archiveSession', { isOpen: false, isArchived: true }],
    ['restoreSession', { isArchived: false }],
  ] as const);
  return {
    name: `${act} ${short(id)}`,
    take: () => api.attendance[act](id),
    reckon({ rolls }) {
      const roll = rolls.find(roll => roll.id === id);
      return roll ? Object.assign(roll, changes) : false;
    },
  };
};

const deleteRoll: Hand = ({ rolls }, { api }) => {
  if (!rolls.length) return undefined;
  const { id } = random.pick(rolls);
  return {
    name: `delete roll ${short(id)}`,
    take: () => api.attendance.deleteSession(id),
    reckon({ rolls }) {
      const at = rolls.findIndex(roll => roll.id === id);
      if (at < 0 || rolls[at]?.present.length) return false;
      rolls.splice(at, 1);
    },
  };
};

const mark: Hand = ({ rolls, students }, { api }) => {
  if (!rolls.length) return undefined;
  const [{ id }, student] = [random.pick(rolls), random.pick(students)];
  return {
    name: `mark ${short(student)} in ${short(id)}`,
    take: () => api.attendance.addCheckin(id, student),
    reckon: centre =>
      checkIn(
        centre,
        centre.rolls.find(roll => roll.id === id),
        student,
      ),
  };
};

/** Also scans codes of enrolments that have ended. */
const scan: Hand = ({ rolls, seats }, desk) => {
  if (!rolls.length || !seats.length) return undefined;
  const [{ id }, { code, student }] = [random.pick(rolls), random.pick(seats)];
  return {
    name: `scan ${short(student)} in ${short(id)}`,
    take: () => desk.call('attendance.addCheckin', { sessionId: id, studentAttendanceCode: code }),
    reckon(centre) {
      const roll = centre.rolls.find(roll => roll.id === id);
      const seat = centre.seats.find(seat => seat.code === code);
      return seat && seat.group === roll?.group ? checkIn(centre, roll, student) : false;
    },
  };
};

const unmark: Hand = ({ rolls }, { api }) => {
  const marked = rolls.filter(({ present }) => present.length);
  if (!marked.length) return undefined;
  const { id, present } = random.pick(marked);
  const student = random.pick(present);
  return {
    name: `unmark ${short(student)} in ${short(id)}`,
    take: () => api.attendance.removeCheckin(id, student),
    reckon({ rolls }) {
      const roll = rolls.find(roll => roll.id === id);
      if (roll) roll.present = roll.present.filter(one => one !== student);
    },
  };
};

const enrol: Hand = ({ groups, students }, { api }) => {
  const [groupId, studentId] = [random.pick(groups), random.pick(students)];
  return {
    name: `enrol ${short(studentId)} in ${short(groupId)}`,
    take: () => api.subscriptions.create({ groupId, studentId }),
    reckon({ students, seats }, seat) {
      const isSeated = seats.some(({ group, student }) => group === groupId && student === studentId);
      if (isSeated || !students.includes(studentId)) return false;
      seats.push({ id: seat?.id, code: seat?.attendanceCode, student: studentId, group: groupId });
    },
  };
};

const leaveOrMove: Hand = ({ groups, seats }, { api }) => {
  if (!seats.length) return undefined;
  const { id, student } = random.pick(seats);
  const target = random.chance(0.6) ? random.pick(groups) : undefined;
  return {
    name: `${short(student)} ${target ? `moves to ${short(target)}` : 'leaves'}`,
    take: () =>
      target
        ? api.subscriptions.transfer({ subscriptionId: id, targetGroupId: target })
        : api.subscriptions.updateStatus(id, 'cancelled'),
    reckon({ seats }, next) {
      const at = seats.findIndex(seat => seat.id === id);
      if (target && (at < 0 || seats.some(seat => seat.student === student && seat.group === target)))
        return false;
      if (at >= 0) seats.splice(at, 1);
      if (target) seats.push({ id: next?.id, code: next?.attendanceCode, student, group: target });
    },
  };
};

const replaceStudent: Hand = ({ students }, { api }) => {
  const [leaving, force] = [random.pick(students), random.chance(0.5)];
  return {
    name: `delete ${short(leaving)} ${force ? 'with all lessons' : ''}`,
    async take() {
      await api.students.delete(leaving, { force });
      return make.student();
    },
    reckon(centre, student) {
      const at = centre.students.indexOf(leaving);
      if (at < 0 || (!force && attended(centre, leaving).length)) return false;
      centre.students[at] = student?.id;
      centre.seats = centre.seats.filter(({ student }) => student !== leaving);
      for (const roll of centre.rolls) roll.present = roll.present.filter(one => one !== leaving);
    },
  };
};

test('roll, student, group and report always agree on who was present', async () => {
  await play(await open(), {
    random,
    desks,
    dice: [
      [4, begin],
      [6, changeRoll],
      [2, deleteRoll],
      [14, mark],
      [10, scan],
      [5, unmark],
      [6, enrol],
      [4, leaveOrMove],
      [1, replaceStudent],
    ],
    steps: 120,
    look,
    tell,
  });
});
