/*
 * Plays random bookings, approvals, transfers, endings and cancellations at two desks, and
 * compares the active subscriptions in the database with a model of them. Each hand draws its move
 * from the model. Its `take` then does the move on the host, and its `reckon` does the same to the
 * model, or returns false where the model expects a refusal. Each desk has a family of its own, so
 * the moves of one desk don't touch the seats of the other.
 */
import { test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';
import { type Draw, play } from '../../../tests/support/dice.ts';

const { host, make, query, hostOf } = await startCentre();
const random = createRandom('bookings');

/** The children's names as the centre and as their families write them. */
const NAMES = [
  ['كريم سمير', 'Karim Samir'],
  ['هدى سمير', 'Hoda Samir'],
  ['زياد سمير', 'Ziad Samir'],
] as const;

type Desk = typeof host.api;
type Hand = Draw<Centre, Desk>;
/**
 * The model: what the database should hold after the moves so far.
 */
interface Centre {
  groups: string[];
  /** One for each desk, so that no student is transferred while his family cancels. */
  families: Family[];
}
interface Family {
  parentPhone: string;
  /** A child whose name was booked in the other script has two. */
  records: { id: string; name: string; child: number }[];
  /**
   * Only the active ones. A seat that is ended, cancelled or transferred away leaves the list.
   */
  seats: Seat[];
  bookings: Booking[];
}
interface Seat {
  id: string;
  studentId: string;
  group: string;
  /**
   * The seat before the last transfer. After a second transfer it is no longer the booking's id,
   * so `cancel` has to find the seat by name and group.
   */
  from?: string;
}
/**
 * Outlives its seat: `end` removes the seat but leaves the booking, whose token can still be used.
 * The name is kept in the script in which it was booked.
 */
interface Booking {
  id: string;
  token: string;
  name: string;
  group: string;
}

/**
 * Both families have children of the same names, so only the parent's phone tells them apart. All
 * records start in Arabic script, in the order of `NAMES`.
 */
async function open(): Promise<Centre> {
  const groups = [await make.group(), await make.group(), await make.group()].map(({ id }) => id);
  const families: Family[] = [];
  for (const parentPhone of ['+201055500001', '+201055500002']) {
    const records: Family['records'] = [];
    for (const [child, [name]] of NAMES.entries()) {
      const { id } = await make.student({ fullName: name, phone: null, parentPhone });
      records.push({ id, name, child });
    }
    families.push({ parentPhone, records, seats: [], bookings: [] });
  }
  return { groups, families };
}

/**
 * Each `reckon` looks the family up again in the centre that it is given, and must change that
 * one, not the one from which the move was drawn.
 */
const familyAt = ({ families }: Centre, desk: Desk) => families[desks.indexOf(desk)] as Family;
const recordOf = ({ records }: Family, name: string) => records.find(record => record.name === name);
/**
 * The Arabic names have no letters from a to z, so one lower-case letter is enough to tell the
 * scripts apart.
 */
const isLatin = (name: string) => /[a-z]/.test(name);

/**
 * Drawn once for each move, so that `take` and `reckon` speak of the same child, spelling and
 * group.
 */
function drawWish({ groups }: Centre, { parentPhone }: Family) {
  const child = random.int(0, NAMES.length - 1);
  const [studentName, group] = [random.pick(NAMES[child] ?? []), random.pick(groups)];
  return { child, group, wish: { studentName, parentPhone, requestedGroupId: group } };
}

const pay: Hand = (centre, desk) => {
  const { child, group, wish } = drawWish(centre, familyAt(centre, desk));
  const { studentName: name, parentPhone } = wish;
  return {
    name: `${name} pays for ${group}`,
    async take() {
      const { code } = await make.row(schema.bookingCodes, { code: crypto.randomUUID() });
      // Otherwise the family's fourth request in an hour would be refused.
      await query(
        `update booking_requests set created_at = created_at - interval '1 hour' where parent_phone = $1`,
        [parentPhone],
      );
      const payment = { paymentMethod: 'booking_code', paymentReference: code };
      const booked = await desk.bookingRequests.create({ ...wish, ...payment });
      // The enrolment has the id of the request. The student's id is read from it because the
      // booking may have created a record that the model can't know yet.
      const [seat] = await query('select student_id from subscriptions where id = $1', [booked.id]);
      return { ...booked, studentId: seat?.student_id };
    },
    reckon(after, booked) {
      const family = familyAt(after, desk);
      // Names in different scripts can't be compared, so a record in the other script may be any
      // of the children. For 'Hoda Samir', all three Arabic records count, and a seat of Karim's
      // Arabic record in the group is enough for a refusal. In the same script, only her own
      // record counts.
      const mayBeHe = family.records.filter(
        record => record.child === child || isLatin(record.name) !== isLatin(name),
      );
      if (family.seats.some(seat => seat.group === group && mayBeHe.some(({ id }) => id === seat.studentId)))
        return false;
      const { id, studentId, cancelToken: token } = booked ?? {};
      // Only a Latin name can be missing here, as `open` made the Arabic ones. The child then has
      // a second record, and the seat belongs to that one.
      if (!recordOf(family, name)) family.records.push({ id: studentId, name, child });
      family.seats.push({ id, studentId: recordOf(family, name)?.id ?? '', group });
      family.bookings.push({ id, token, name, group });
    },
  };
};

const askAndApprove: Hand = (centre, desk) => {
  const family = familyAt(centre, desk);
  const { child, group, wish } = drawWish(centre, family);
  const { studentName: name } = wish;
  // Prefers the record in the same spelling. Otherwise the child's index finds his Arabic record,
  // because `open` added those first and later ones go to the end.
  const studentId = (recordOf(family, name) ?? family.records[child])?.id ?? '';
  return {
    name: `${name} is approved for ${group}`,
    async take() {
      const { id } = await make.row(schema.bookingRequests, wish);
      return { id, ...(await desk.bookingRequests.approve(id, null, { child: studentId })) };
    },
    reckon(after, approved) {
      const { seats, bookings } = familyAt(after, desk);
      const { id, cancelToken: token } = approved ?? {};
      // If the student already sits in the group, the approval adds no seat. The booking is kept
      // all the same, with an id that no seat has.
      if (!seats.some(seat => seat.group === group && seat.studentId === studentId))
        seats.push({ id, studentId, group });
      bookings.push({ id, token, name, group });
    },
  };
};

const transfer: Hand = (centre, desk) => {
  const { seats } = familyAt(centre, desk);
  const [seat] = random.shuffle(seats);
  const group = random.pick(centre.groups);
  // Skips groups where the student already sits, which includes the seat's own group.
  if (!seat || seats.some(other => other.studentId === seat.studentId && other.group === group)) return;
  return {
    name: `${seat.id} moves to ${group}`,
    take: () => desk.subscriptions.transfer({ subscriptionId: seat.id, targetGroupId: group }),
    reckon(after, moved) {
      const family = familyAt(after, desk);
      family.seats = family.seats.filter(({ id }) => id !== seat.id);
      family.seats.push({ ...seat, id: moved?.id, group, from: seat.id });
    },
  };
};

const end: Hand = (centre, desk) => {
  const [seat] = random.shuffle(familyAt(centre, desk).seats);
  if (!seat) return;
  return {
    name: `${seat.id} ends`,
    take: () => desk.subscriptions.updateStatus(seat.id, 'cancelled'),
    reckon(after) {
      const family = familyAt(after, desk);
      family.seats = family.seats.filter(({ id }) => id !== seat.id);
    },
  };
};

const cancel: Hand = (centre, desk) => {
  const [booking] = random.shuffle(familyAt(centre, desk).bookings);
  if (!booking) return;
  const { id, token, name, group } = booking;
  return {
    name: `${name} cancels ${group}`,
    take: () => desk.bookingRequests.cancel({ token }),
    reckon(after) {
      const family = familyAt(after, desk);
      // The booking's own seat, or the one to which it was transferred, is found by id. Only if
      // there is none do the name and the group decide.
      let ended = family.seats.filter(seat => seat.id === id || seat.from === id);
      if (!ended.length) {
        const known = recordOf(family, name);
        const there = family.seats.filter(seat => seat.group === group);
        const isWrittenAlike = ({ studentId }: Seat) =>
          isLatin(family.records.find(record => record.id === studentId)?.name ?? '') === isLatin(name);
        // If no record has the booked spelling, a seat in the other script may or may not be this
        // child's, so a refusal is expected. An example is 'Hoda Samir', approved for the Arabic
        // record that already had a seat there. With no seats in the group, `every` is true,
        // nothing ends and only the booking goes.
        if (!known && !there.every(isWrittenAlike)) return false;
        ended = there.filter(seat => seat.studentId === known?.id);
      }
      family.seats = family.seats.filter(seat => !ended.includes(seat));
      family.bookings = family.bookings.filter(one => one.id !== id);
    },
  };
};

const desks: [Desk, Desk] = [host.api, (await hostOf('admin@alpha.test')).api];

test('a code gets nobody a second seat, and a cancellation ends the one that the booking has', async () => {
  await play(await open(), {
    random,
    desks,
    dice: [
      [5, pay],
      [4, askAndApprove],
      [3, transfer],
      [2, end],
      [4, cancel],
    ],
    steps: 100,
    // Sorted here and in `tell`, since the query promises no order.
    look: async () =>
      (await query(`select id from subscriptions where status = 'active'`)).map(({ id }) => id).sort(),
    tell: ({ families }) => families.flatMap(({ seats }) => seats.map(({ id }) => id)).sort(),
  });
});
