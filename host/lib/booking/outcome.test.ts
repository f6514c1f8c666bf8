import { expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';

const { api, make, query } = await startCentre();

interface Seat {
  id: string;
  child: string;
  group: string;
  isHeld: boolean;
  /** Where a transfer has led. */
  next?: Seat;
}

interface Booking {
  id: string;
  child: string;
  group: string;
  state: 'pending' | 'approved' | 'cancelled';
  token: string;
  seat?: Seat;
}

const [MOTHER, FATHER] = ['01055500001', '01255500001'];
const CHILDREN = ['محمد أنس سمير', 'محمد زياد سمير', 'Hassan Samir', 'حسين سمير', 'هدى سمير'];

const withTransfers = (seat: Seat): Seat[] => [seat, ...(seat.next ? withTransfers(seat.next) : [])];

// With the last two, somebody is transferred into a group that he had booked and left.
test.each(['first', 'second', 'third', 's6', 's27'])(
  'whatever a family and the desk do, each booking knows its own child and seat (%s)',
  async seed => {
    const random = createRandom(seed);
    await query('delete from subscriptions');
    await query('delete from students');
    const groups = [await make.group(), await make.group(), await make.group()].map(({ id }) => id);
    const [students, seats, bookings] = [new Map<string, string>(), [] as Seat[], [] as Booking[]];
    const isSeated = (child: string, group: string) =>
      seats.some(seat => seat.isHeld && seat.child === child && seat.group === group);
    const isAwaited = (child: string, group: string) =>
      bookings.some(one => one.state === 'pending' && one.child === child && one.group === group);
    const pickHeld = () => random.shuffle(seats.filter(({ isHeld }) => isHeld))[0];
    const pickBooking = (state: Booking['state']) =>
      random.shuffle(bookings.filter(booking => booking.state === state))[0];

    const steps = {
      async book() {
        const [child, group] = [random.pick(CHILDREN), random.pick(groups)];
        if (isAwaited(child, group) || isSeated(child, group)) return;
        const [studentPhone, parentPhone] = random.pick([
          [null, MOTHER],
          [MOTHER, FATHER],
          [FATHER, MOTHER],
        ] as const);
        const request = { studentName: child, studentPhone, parentPhone, requestedGroupId: group };
        const { id } = await make.row(schema.bookingRequests, request);
        bookings.push({ id, child, group, state: 'pending', token: '' });
      },
      async approve() {
        const booking = pickBooking('pending');
        if (!booking) return;
        const { studentId, subscriptionId, cancelToken } = await api.bookingRequests.approve(booking.id);
        const known = students.get(booking.child);
        if (known) expect(studentId).toBe(known);
        else expect([...students.values()]).not.toContain(studentId);
        students.set(booking.child, studentId ?? '');
        const { child, group } = booking;
        const seat = { id: subscriptionId ?? '', child, group, isHeld: true };
        seats.push(seat);
        Object.assign(booking, { state: 'approved', token: cancelToken, seat });
      },
      async repeatAnApproval() {
        const booking = pickBooking('approved');
        if (!booking?.seat) return;
        const { studentId, subscriptionId } = await api.bookingRequests.approve(booking.id, null, {
          resumes: true,
        });
        const held = withTransfers(booking.seat).find(({ isHeld }) => isHeld);
        expect([studentId, subscriptionId]).toEqual([students.get(booking.child), held?.id ?? null]);
      },
      async transfer() {
        const from = pickHeld();
        const group = random.pick(groups);
        if (!from || isAwaited(from.child, group) || isSeated(from.child, group)) return;
        const { id } = await api.subscriptions.transfer({ subscriptionId: from.id, targetGroupId: group });
        from.isHeld = false;
        from.next = { id, child: from.child, group, isHeld: true };
        seats.push(from.next);
      },
      async endAtTheDesk() {
        const seat = pickHeld();
        if (!seat) return;
        await api.subscriptions.updateStatus(seat.id, 'cancelled');
        seat.isHeld = false;
      },
      async takeBack() {
        const seat = random.shuffle(seats.filter(({ isHeld }) => !isHeld))[0];
        if (!seat || seat.next || isAwaited(seat.child, seat.group) || isSeated(seat.child, seat.group))
          return;
        await api.subscriptions.updateStatus(seat.id, 'active');
        seat.isHeld = true;
      },
      async cancelByTheFamily() {
        const booking = pickBooking('approved');
        if (!booking?.seat) return;
        await api.bookingRequests.cancel({ token: booking.token });
        booking.state = 'cancelled';
        for (const seat of withTransfers(booking.seat)) seat.isHeld = false;
      },
      async correct() {
        const [child, id] = random.shuffle([...students])[0] ?? [];
        if (!child || !id) return;
        const fullName = random.pick([child, `${child} الشناوي`]);
        await api.students.update(id, { fullName, phone: random.pick([FATHER, null]), parentPhone: MOTHER });
      },
    };

    const often = ['book', 'approve', ...Object.keys(steps)] as (keyof typeof steps)[];
    const done: string[] = [];
    for (let count = 0; count < 80; count++) {
      const step = random.pick(often);
      done.push(step);
      await steps[step]();
      const held = await query(`select id from subscriptions where status = 'active' order by id`);
      const expected = seats.filter(({ isHeld }) => isHeld).map(({ id }) => ({ id }));
      expect(held, done.join()).toEqual(expected.sort((a, b) => (a.id < b.id ? -1 : 1)));
    }
    expect(seats.length).toBeGreaterThan(10);
  },
);
