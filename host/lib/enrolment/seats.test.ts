import { test } from 'vitest';
import { addDays, today } from '../../../common/day.ts';
import { groupState } from '../../../common/group-state.ts';
import { schema } from '../../../db/client.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';
import { type Draw, play } from '../../../tests/support/dice.ts';

const { host, make, query, hostOf } = await startCentre();
const random = createRandom('seats');

type Desk = typeof host.api;
type Hand = Draw<Centre, Desk>;
interface Centre {
  groups: Group[];
  children: Child[];
  seats: Seat[];
  bookings: Booking[];
}
interface Group {
  id: string;
  semesterId: string;
  capacity: number;
  /** `closed`: a booking took the last seat. Opens again when a seat becomes free. */
  state: 'open' | 'closed' | 'archived';
  isOver: boolean;
}
interface Child {
  name: string;
  phone: string;
  /** Missing while the centre has no record of the child. */
  id?: string;
  /** Members can book one seat above a group's capacity. */
  isMember: boolean;
}
/** `child` and `group` are positions in the lists. */
interface Seat {
  id: string;
  child: number;
  group: number;
  status: 'active' | 'pending' | 'cancelled';
}
interface Booking {
  id: string;
  token?: string;
  child: number;
  group: number;
  status: 'pending' | 'approved' | 'rejected' | 'cancelled';
}

const groupOf = ({ groups }: Centre, place: number) => groups[place] as Group;
const childOf = ({ children }: Centre, place: number) => children[place] as Child;
const seatedIn = ({ seats }: Centre, group: number) =>
  seats.filter(seat => seat.group === group && seat.status === 'active');
const seatOf = (centre: Centre, child: number, group: number) =>
  seatedIn(centre, group).find(seat => seat.child === child);
const takesPlace = ({ state, isOver }: Group) => state !== 'archived' && !isOver;

function isFull(centre: Centre, group: number, extra = 0) {
  const { capacity } = groupOf(centre, group);
  return capacity > 0 && seatedIn(centre, group).length >= capacity + extra;
}

function openWhatIsFree(centre: Centre) {
  for (const [place, group] of centre.groups.entries())
    if (group.state === 'closed' && !isFull(centre, place)) group.state = 'open';
}

/** Returns whether the family gets the seat. */
function book(centre: Centre, booking: Booking, id: string) {
  const { child, group: place } = booking;
  const group = groupOf(centre, place);
  const seated = seatOf(centre, child, place);
  if (!seated) {
    const extra = childOf(centre, child).isMember ? 1 : 0;
    if (!takesPlace(group) || isFull(centre, place, extra)) return false;
    centre.seats.push({ id, child, group: place, status: 'active' });
  }
  booking.status = 'approved';
  if (group.state === 'open' && isFull(centre, place)) group.state = 'closed';
  return true;
}

async function open(): Promise<Centre> {
  const centre: Centre = { groups: [], children: [], seats: [], bookings: [] };
  for (const capacity of [1, 2, 3, 2]) {
    const { id, semesterId } = await make.group({ capacity });
    centre.groups.push({ id, semesterId: semesterId ?? '', capacity, state: 'open', isOver: false });
  }
  const gold = { name: 'Gold', rank: 1, priorityBooking: true, priorityBookingExtraSeats: 1 };
  const { id: tierId } = await make.row(schema.membershipTiers, gold);
  for (const [place, name] of ['Amr', 'Basma', 'Dina', 'Farid', 'Hany', 'Karim', 'Laila'].entries()) {
    const phone = `+20122000000${place}`;
    const { id } = await make.student({ fullName: name, phone: null, parentPhone: phone });
    centre.children.push({ name, phone, id, isMember: place === 0 });
    if (place === 0) await make.row(schema.studentMemberships, { studentId: id, tierId });
  }
  return centre;
}

async function look({ groups: wanted }: Centre, desk: Desk) {
  const asShown = { asShown: true } as const;
  const [all, running, reported, overview, dashboard, offer, requests, ...rosters] = await Promise.all([
    desk.groups.listAll(),
    desk.groups.list(asShown),
    desk.reports.byGroup(asShown),
    desk.reports.overview(asShown),
    desk.dashboard.summary(asShown),
    desk.subjects.listPublicTree(asShown),
    desk.bookingRequests.list({ pending: true }),
    ...wanted.map(({ id }) => desk.attendance.rosterFor(id)),
  ]);
  const offered = offer.flatMap(({ subjects }) => subjects.flatMap(({ groups }) => groups));
  const groups = wanted.map(({ id }, place) => {
    const group = all.find(group => group.id === id);
    const report = reported.find(group => group.id === id);
    const insight = dashboard.capacityInsights.find(({ groupId }) => groupId === id);
    const onForm = offered.find(group => group.id === id);
    return {
      card: group && `${groupState(group)} ${group.occupancyCount}/${group.capacity}`,
      report: report && `${report.running} ${report.enrolled}/${report.capacity}`,
      dashboard: insight && `${insight.filled}/${insight.capacity}`,
      isListed: running.some(group => group.id === id),
      form: onForm && (onForm.membersOnly ? 'for members' : 'for all'),
      roster: rosters[place]?.map(({ fullName }) => fullName).sort(),
    };
  });
  return {
    groups,
    seats: `${dashboard.confirmedCount}/${dashboard.totalCapacity}`,
    running: overview.totals.groups,
    requests: [requests.length, dashboard.pendingRequestsTotal, overview.bookings.pending],
  };
}

function tell(centre: Centre) {
  const running = centre.groups.filter(({ state }) => state !== 'archived');
  const seated = running.flatMap(group => seatedIn(centre, centre.groups.indexOf(group)));
  const pending = centre.bookings.filter(({ status }) => status === 'pending').length;
  const groups = centre.groups.map((group, place) => {
    const [isRunning, taken] = [running.includes(group), seatedIn(centre, place)];
    const seats = `${taken.length}/${group.capacity}`;
    const forMembers = centre.children.some(({ isMember }) => isMember) && !isFull(centre, place, 1);
    const form = isFull(centre, place) ? (forMembers ? 'for members' : undefined) : 'for all';
    return {
      card: `${isRunning ? (isFull(centre, place) ? 'full' : 'open') : 'archived'} ${seats}`,
      report: `${isRunning} ${seats}`,
      dashboard: isRunning && group.capacity > 0 ? seats : undefined,
      isListed: isRunning,
      form: group.state === 'open' && !group.isOver ? form : undefined,
      roster: taken.map(({ child }) => childOf(centre, child).name).sort(),
    };
  });
  return {
    groups,
    seats: `${seated.length}/${running.reduce((sum, { capacity }) => sum + capacity, 0)}`,
    running: running.length,
    requests: [pending, pending, pending],
  };
}

const draw = (list: unknown[]) => random.int(0, list.length - 1);

const enrol: Hand = (centre, desk) => {
  const [child, place] = [draw(centre.children), draw(centre.groups)];
  const { name, id: studentId } = childOf(centre, child);
  if (!studentId) return undefined;
  return {
    name: `enrol ${name} in ${place}`,
    take: () => desk.subscriptions.create({ studentId, groupId: groupOf(centre, place).id }),
    reckon(centre, enrolment) {
      const isOpen = groupOf(centre, place).state === 'open' && !isFull(centre, place);
      const isThere = childOf(centre, child).id === studentId;
      if (!isThere || !isOpen || seatOf(centre, child, place)) return false;
      centre.seats.push({ id: enrolment?.id, child, group: place, status: 'active' });
    },
  };
};

const changeStatus: Hand = ({ seats }, desk) => {
  if (!seats.length) return undefined;
  const { id, child, group } = random.pick(seats);
  const status = random.pick(['active', 'pending', 'cancelled'] as const);
  return {
    name: `${status}: ${child} in ${group}`,
    take: () => desk.subscriptions.updateStatus(id, status),
    reckon(centre) {
      const seat = centre.seats.find(seat => seat.id === id);
      const other = seatOf(centre, child, group);
      if (!seat || (status === 'active' && other && other !== seat)) return false;
      seat.status = status;
      openWhatIsFree(centre);
    },
  };
};

const deleteSeat: Hand = ({ seats }, desk) => {
  if (!seats.length) return undefined;
  const { id, child, group } = random.pick(seats);
  return {
    name: `delete the enrolment of ${child} in ${group}`,
    take: () => desk.subscriptions.delete(id),
    reckon(centre) {
      const left = centre.seats.filter(seat => seat.id !== id);
      if (left.length === centre.seats.length) return false;
      centre.seats = left;
      openWhatIsFree(centre);
    },
  };
};

const transfer: Hand = (centre, desk) => {
  const active = centre.seats.filter(({ status }) => status === 'active');
  if (!active.length) return undefined;
  const { id, child, group: from } = random.pick(active);
  const to = draw(centre.groups);
  return {
    name: `move ${child} from ${from} to ${to}`,
    take: () => desk.subscriptions.transfer({ subscriptionId: id, targetGroupId: groupOf(centre, to).id }),
    reckon(centre, enrolment) {
      const seat = centre.seats.find(seat => seat.id === id);
      const { state, capacity } = groupOf(centre, to);
      const hasRoom = seatedIn(centre, to).length < capacity; // for transfers, a capacity of 0 means full
      if (seat?.status !== 'active' || state !== 'open' || !hasRoom || seatOf(centre, child, to))
        return false;
      seat.status = 'cancelled';
      centre.seats.push({ id: enrolment?.id, child, group: to, status: 'active' });
      openWhatIsFree(centre);
    },
  };
};

/** Accepts refusals of repeated bookings, which have their own tests. */
function turnAway(error: { code?: string }) {
  if (/^BOOKING_REQUEST_PENDING|^STUDENT_ALREADY_ENROLLED/.test(error.code ?? '')) return null;
  throw error;
}

/** A family's booking. With a prepaid code it gets the seat at once. */
const ask: Hand = (centre, desk) => {
  const [child, place, isPaid] = [draw(centre.children), draw(centre.groups), random.chance(0.4)];
  if (child % 2 !== desks.indexOf(desk)) return undefined;
  const { name, phone } = childOf(centre, child);
  return {
    name: `${name} ${isPaid ? 'pays' : 'asks'} for ${place}`,
    async take() {
      const { id, subjectId } = (await desk.groups.get(groupOf(centre, place).id)) ?? {};
      const code = isPaid && (await make.row(schema.bookingCodes, { code: crypto.randomUUID() }));
      const payment = code && { paymentMethod: 'booking_code', paymentReference: code.code };
      const wish = { studentName: name, parentPhone: phone, subjectId, requestedGroupId: id };
      const request = await desk.bookingRequests.create({ ...wish, ...payment }).catch(turnAway);
      if (!request) return null;
      // Otherwise the family's fourth request in an hour would be refused.
      await query(`update booking_requests set created_at = created_at - interval '1 hour' where id = $1`, [
        request.id,
      ]);
      const [seat] = await query('select id, student_id from subscriptions where attendance_code = $1', [
        request.attendanceCode ?? null,
      ]);
      return { ...request, seat };
    },
    reckon(centre, request) {
      if (request === null) return; // no booking was stored
      const token = request?.cancelToken;
      const wish: Booking = { id: request?.id, token, child, group: place, status: 'pending' };
      if (isPaid) {
        if (seatOf(centre, child, place) || !book(centre, wish, request?.seat?.id)) return false;
        childOf(centre, child).id ??= request?.seat?.student_id;
      }
      centre.bookings.push(wish);
    },
  };
};

const decide: Hand = ({ bookings }, desk) => {
  const pending = bookings.filter(({ status }) => status === 'pending');
  if (!pending.length) return undefined;
  const { id, child, group } = random.pick(pending);
  const approves = random.chance(0.85);
  return {
    name: `${approves ? 'approve' : 'decline'} ${child} for ${group}`,
    take: () => desk.bookingRequests[approves ? 'approve' : 'reject'](id),
    reckon(centre, approved) {
      const booking = centre.bookings.find(booking => booking.id === id) as Booking;
      if (!approves) {
        booking.status = 'rejected';
        return;
      }
      if (booking.status !== 'pending' || !book(centre, booking, approved?.subscriptionId)) return false;
      booking.token = approved?.cancelToken;
      childOf(centre, child).id ??= approved?.studentId;
    },
  };
};

const cancel: Hand = ({ bookings }, desk) => {
  const withLink = bookings.filter(({ token }) => token);
  if (!withLink.length) return undefined;
  const { id, token, child, group } = random.pick(withLink);
  return {
    name: `the family of ${child} cancels ${group}`,
    async take() {
      await desk.bookingRequests.cancel({ token });
      const ended = await query(`select id from subscriptions where status = 'cancelled'`);
      return ended.map(seat => seat.id);
    },
    reckon(centre, ended) {
      const booking = centre.bookings.find(booking => booking.id === id) as Booking;
      if (booking.status === 'rejected') return false;
      if (booking.status === 'cancelled') return;
      booking.status = 'cancelled';
      for (const seat of centre.seats)
        if (seat.child === child && ended?.includes(seat.id)) seat.status = 'cancelled';
      openWhatIsFree(centre);
    },
  };
};

const resize: Hand = (centre, desk) => {
  const [place, capacity] = [draw(centre.groups), random.pick([0, 1, 2, 2, 3, 4])];
  return {
    name: `${place} has ${capacity} seats`,
    take: () => desk.groups.update(groupOf(centre, place).id, { capacity }),
    reckon(centre) {
      groupOf(centre, place).capacity = capacity;
      openWhatIsFree(centre);
    },
  };
};

/** Restores the archived group, if there is one, before archiving another. */
const archiveOrRestore: Hand = (centre, desk) => {
  const archived = centre.groups.findIndex(({ state }) => state === 'archived');
  const place = archived < 0 ? draw(centre.groups) : archived;
  const { id } = groupOf(centre, place);
  return {
    name: `${archived < 0 ? 'archive' : 'restore'} ${place}`,
    take: () => desk.groups[archived < 0 ? 'archive' : 'restore'](id),
    reckon(centre) {
      groupOf(centre, place).state = archived < 0 ? 'archived' : 'open';
    },
  };
};

const endOrProlongTerm: Hand = (centre, desk) => {
  const over = centre.groups.findIndex(({ isOver }) => isOver);
  const place = over < 0 ? draw(centre.groups) : over;
  const endDate = addDays(today(), over < 0 ? -2 : 60);
  return {
    name: `the term of ${place} ends on ${endDate}`,
    take: () => desk.semesters.update(groupOf(centre, place).semesterId, { endDate }),
    reckon(centre) {
      groupOf(centre, place).isOver = over < 0;
    },
  };
};

const deleteOrAddChild: Hand = (centre, desk) => {
  const place = draw(centre.children);
  const { id, name, phone } = childOf(centre, place);
  return {
    name: `${id ? 'delete' : 'add'} ${name}`,
    take: () =>
      id ? desk.students.delete(id) : desk.students.create({ fullName: name, parentPhone: phone }),
    reckon(centre, student) {
      const child = childOf(centre, place);
      if (child.id !== id) return false;
      child.id = id ? undefined : student?.id;
      child.isMember &&= !id;
      if (id) centre.seats = centre.seats.filter(seat => seat.child !== place);
      openWhatIsFree(centre);
    },
  };
};

const desks: [Desk, Desk] = [host.api, (await hostOf('admin@alpha.test')).api];

test('no seat is sold twice, a closed group opens when one is free, and every page says the same of them', async () => {
  await play(await open(), {
    random,
    desks,
    dice: [
      [14, enrol],
      [16, changeStatus],
      [4, deleteSeat],
      [10, transfer],
      [40, ask],
      [20, decide],
      [8, cancel],
      [8, resize],
      [3, archiveOrRestore],
      [1, endOrProlongTerm],
      [3, deleteOrAddChild],
    ],
    steps: 120,
    look,
    tell,
  });
});
