import { expect, test } from 'vitest';
import { schema } from '../../../db/client.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';

const { api, make, query } = await startCentre();

interface Seat {
  id: string;
  child: Child;
  group: string;
  isHeld: boolean;
  /** Where a transfer came from, and where one has led. */
  last?: Seat;
  next?: Seat;
}

interface Booking {
  id: string;
  child: Child;
  /** As the family wrote him. */
  name: string;
  group: string;
  state: 'pending' | 'approved' | 'cancelled';
  token: string;
  seat?: Seat;
}

const [MOTHER, FATHER] = ['01055500001', '01255500001'];
/** Each as families write him, in Arabic and in Latin letters. Nobody else in the family is written alike. */
const CHILDREN = [
  ['محمد أنس سمير', 'Mohamed Anas Samir'],
  ['محمد زياد سمير', 'Mohamed Ziad Samir'],
  ['حسن سمير', 'Hassan Samir'],
  ['حسين سمير', 'Hussein Samir'],
  ['هدى سمير', 'Hoda Samir'],
] as const;
type Child = (typeof CHILDREN)[number];

const withTransfers = (seat: Seat): Seat[] => [seat, ...(seat.next ? withTransfers(seat.next) : [])];

// With s2 and s41, somebody is transferred into a group that he had booked and left; with s21, the seat is deleted
// through which he came to his last one.
test.each(['first', 'second', 'third', 's2', 's21', 's41'])(
  'whatever a family and the desk do, each booking knows its own child and seat (%s)',
  async seed => {
    const random = createRandom(seed);
    await query('delete from subscriptions');
    await query('delete from students');
    const groups = [await make.group(), await make.group(), await make.group()].map(({ id }) => id);
    /** By the name that stands there. A paid code or an import makes a second record of a child in other letters. */
    const records = new Map<string, { id: string; child: Child }>();
    const [seats, bookings] = [[] as Seat[], [] as Booking[]];
    const isSeated = (child: Child, group: string) =>
      seats.some(seat => seat.isHeld && seat.child === child && seat.group === group);
    const isAwaited = (child: Child, group: string) =>
      bookings.some(one => one.state === 'pending' && one.child === child && one.group === group);
    const pickHeld = () => random.shuffle(seats.filter(({ isHeld }) => isHeld))[0];
    const pickBooking = (state: Booking['state']) =>
      random.shuffle(bookings.filter(booking => booking.state === state))[0];
    const recordsOf = (child: Child) => [...records.values()].filter(record => record.child === child);

    function drawWish() {
      const [child, group] = [random.pick(CHILDREN), random.pick(groups)];
      if (isAwaited(child, group) || isSeated(child, group)) return;
      const [studentPhone, parentPhone] = random.pick([
        [null, MOTHER],
        [MOTHER, FATHER],
        [FATHER, MOTHER],
      ] as const);
      const studentName = random.pick(child);
      return { child, group, request: { studentName, studentPhone, parentPhone, requestedGroupId: group } };
    }

    /** Whoever stands there under the name is meant; anybody else is new. */
    function know(name: string, child: Child, id: string) {
      const known = records.get(name);
      if (known) expect(id).toBe(known.id);
      else expect([...records.values()].map(record => record.id)).not.toContain(id);
      records.set(name, { id, child });
    }

    /** As the desk does it, which knows the family. */
    async function approve({ id, name, child }: Booking) {
      const asked = await api.bookingRequests.approve(id, null, { child: 'ask' }).catch(failure => failure);
      const known = recordsOf(child)[0];
      if (asked.code !== 'CHILD_UNCONFIRMED') {
        expect(records.has(name) || !known, name).toBe(true);
        know(name, child, asked.studentId);
        return asked;
      }
      expect(records.has(name)).toBe(false);
      if (known) expect(asked.details).toContainEqual(expect.objectContaining({ id: known.id }));
      const approved = await api.bookingRequests.approve(id, null, { child: known?.id ?? 'new' });
      if (known) expect(approved.studentId).toBe(known.id);
      else know(name, child, approved.studentId ?? '');
      return approved;
    }

    const steps = {
      async book() {
        const wish = drawWish();
        if (!wish) return;
        const { child, group, request } = wish;
        const { id } = await make.row(schema.bookingRequests, request);
        bookings.push({ id, child, name: request.studentName, group, state: 'pending', token: '' });
      },
      async pay() {
        const wish = drawWish();
        if (!wish) return;
        const { child, group, request } = wish;
        const { code } = await make.row(schema.bookingCodes, { code: crypto.randomUUID() });
        await query("update booking_requests set created_at = created_at - interval '1 hour'");
        const payment = { paymentMethod: 'booking_code', paymentReference: code };
        const { id, cancelToken } = await api.bookingRequests.create({ ...request, ...payment });
        const [made] = await query<{ id: string; student: string }>(
          'select id, student_id as student from subscriptions order by created_at desc limit 1',
        );
        know(request.studentName, child, made?.student ?? '');
        const seat = { id: made?.id ?? '', child, group, isHeld: true };
        seats.push(seat);
        const booking = { id, child, name: request.studentName, group, token: cancelToken ?? '', seat };
        bookings.push({ ...booking, state: 'approved' });
      },
      async approve() {
        const booking = pickBooking('pending');
        if (!booking) return;
        const { subscriptionId, cancelToken } = await approve(booking);
        const { child, group } = booking;
        const given = seats.find(({ id }) => id === subscriptionId);
        const seat = given ?? { id: subscriptionId ?? '', child, group, isHeld: true };
        if (!given) seats.push(seat);
        Object.assign(booking, { state: 'approved', token: cancelToken, seat });
      },
      /** The family stands at the desk, and its request still waits. */
      async enrolAtTheDesk() {
        const { child, group } = pickBooking('pending') ?? {};
        const studentId = child && recordsOf(child)[0]?.id;
        if (!studentId || !group || isSeated(child, group)) return;
        // Whom the desk takes back holds the seat of his earlier booking.
        const earlier = bookings.filter(one => one.state === 'approved' && one.child === child);
        if (earlier.some(({ seat }) => seat && withTransfers(seat).some(one => one.group === group))) return;
        const { id } = await api.subscriptions.create({ studentId, groupId: group });
        seats.push({ id, child, group, isHeld: true });
      },
      async repeatAnApproval() {
        const booking = pickBooking('approved');
        if (!booking?.seat) return;
        const repeated = api.bookingRequests.approve(booking.id, null, { resumes: true });
        const answer = await repeated.catch(({ message }) => message);
        if (answer === 'Booking request already processed') return; // by the code that paid for it
        const held = withTransfers(booking.seat).find(({ isHeld }) => isHeld);
        expect(answer.subscriptionId).toBe(held?.id ?? null);
      },
      async importSheet() {
        const child = random.pick(CHILDREN);
        const name = random.pick(child);
        const rows = [{ full_name: name, parent_phone: MOTHER }];
        const { successCount } = await api.bulkImport.students({ rows, onlyNew: true });
        expect(successCount).toBe(records.has(name) ? 0 : 1);
        if (!successCount) return;
        const [made] = await query('select id from students order by created_at desc limit 1');
        know(name, child, made?.id);
      },
      async transfer() {
        const from = pickHeld();
        const group = random.pick(groups);
        if (!from || isAwaited(from.child, group) || isSeated(from.child, group)) return;
        const { id } = await api.subscriptions.transfer({ subscriptionId: from.id, targetGroupId: group });
        from.isHeld = false;
        from.next = { id, child: from.child, group, isHeld: true, last: from };
        seats.push(from.next);
      },
      async endAtTheDesk() {
        const seat = pickHeld();
        if (!seat) return;
        await api.subscriptions.updateStatus(seat.id, 'cancelled');
        seat.isHeld = false;
      },
      async deleteEnded() {
        const seat = random.shuffle(seats.filter(({ isHeld }) => !isHeld))[0];
        if (!seat) return;
        const { last, next } = seat;
        // Where only a seat of the desk's own linked the two, nothing does any more.
        if (next && !last && !bookings.some(({ id }) => id === seat.id)) return;
        await api.subscriptions.delete(seat.id);
        seats.splice(seats.indexOf(seat), 1);
        if (last) last.next = next;
        if (next) next.last = last ?? seat;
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
        const [name, record] = random.shuffle([...records])[0] ?? [];
        if (!name || !record) return;
        const fullName = random.pick([name, `${name} ${/[a-z]/.test(name) ? 'El Shenawy' : 'الشناوي'}`]);
        const phone = random.pick([FATHER, null]);
        await api.students.update(record.id, { fullName, phone, parentPhone: MOTHER });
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
    expect(bookings.length).toBeGreaterThan(5);
  },
);
