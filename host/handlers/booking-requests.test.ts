import { describe, expect, test } from 'vitest';
import { addDays, today } from '../../common/day.ts';
import { schema } from '../../db/client.ts';
import type { Group, Student } from '../../db/schema/index.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';
import { refusals } from '../../tests/support/refusals.ts';
import type { ApprovalAnswers } from '../lib/booking/approval.ts';
import type { BookingInput } from '../lib/booking/submission.ts';

const { ground, host, api, make, query, hostOf } = await startCentre();
await ground.pointAtStandIns();
const { approve, awaitConfirmation, cancel, getByCancelToken, reject, updatePayment } = api.bookingRequests;

let count = 0;
const family = () => ({
  studentName: `Child ${++count}`,
  parentPhone: `+2010${String(count).padStart(8, '0')}`,
});
const ask = (group: Group, input?: Partial<BookingInput>) =>
  api.bookingRequests.create({
    ...family(),
    subjectId: group.subjectId,
    requestedGroupId: group.id,
    ...input,
  });
const payWith = ({ code }: { code: string }, group: Group, input?: Partial<BookingInput>) =>
  ask(group, { paymentMethod: 'booking_code', paymentReference: ` ${code} `, ...input });
const makeCode = (values: object = {}) => make.row(schema.bookingCodes, { code: `BK-${++count}`, ...values });

const seatsOf = async ({ id }: Group) =>
  (await query(`select 1 from subscriptions where group_id = $1 and status = 'active'`, [id])).length;
const rowOf = async (table: string, { id }: { id: string }) =>
  (await query(`select * from ${table} where id = $1`, [id]))[0];
const twenty = <T>(call: () => T) => Array.from({ length: 20 }, call);

describe('a submission', () => {
  test('waits for review, and cannot call itself paid or approved', async () => {
    const receipt = 'data:image/png;base64,AAAA';
    const request = await host.call('bookingRequests.create', {
      student_name: 'Omar',
      parent_phone: '0100',
      student_gender: ' Male ',
      locale: 'EN',
      status: 'approved',
      payment_status: 'CONFIRMED',
      payment_proof_url: receipt,
      verified_email: 'unproven@example.test',
    });
    expect(request).toMatchObject({
      status: 'pending',
      paymentStatus: 'submitted',
      paymentCurrency: 'EGP',
      studentGender: 'male',
      locale: 'ar',
      parentEmail: null,
    });
    expect(await query('select distinct body from notifications')).toEqual([
      { body: 'Omar requested a booking' },
    ]);

    const [listed] = await api.bookingRequests.list();
    expect(listed).toMatchObject({ hasPaymentProof: true, subject: null, group: null });
    for (const answer of [request, listed]) expect(answer).not.toHaveProperty('paymentProofUrl');
    expect(await api.bookingRequests.get(request.id)).toMatchObject({ paymentProofUrl: receipt });
  });

  test('is announced to staff though the answer to it is lost', async () => {
    ground.database.breakAt({ at: /commit\0/, loses: 'answer' });
    const { studentName } = await ask(await make.group(), { paymentMethod: 'e_wallet' });
    const trails = `select from notifications where body like $1 || '%' union all
      select from activity_log where user_name = $1 and action = 'booking_request.create'`;
    expect((await query(trails, [studentName])).length).toBeGreaterThan(1);
  });

  test('is refused for a child who has asked for the subject or takes it, and after three in an hour', async () => {
    const group = await make.group();
    const other = await make.group({ subjectId: group.subjectId });
    const child = family();
    const { id } = await ask(group, child);
    const shouted = { ...child, studentName: child.studentName.toUpperCase(), studentPhone: '' };
    await expect(ask(other, shouted)).rejects.toMatchObject({ code: 'BOOKING_REQUEST_PENDING' });

    await approve(id);
    await expect(ask(other, child)).rejects.toMatchObject({
      code: 'STUDENT_ALREADY_ENROLLED_IN_SUBJECT',
      message: `You are already enrolled in this subject in group "${group.name}".`,
      details: { groupName: group.name, sameGroup: false },
    });
    await reject(id); // doesn't end the enrolment
    await expect(ask(group, child)).rejects.toThrow(
      `This student is already enrolled in this group (${group.name}).`,
    );

    await ask(group, { ...child, studentName: '%' });
    await ask(group, { studentPhone: child.parentPhone });
    const sibling = { ...child, studentName: 'Sibling' };
    await expect(ask(group, sibling)).rejects.toMatchObject({ code: 'RATE_LIMIT_EXCEEDED' });
    await query(`update booking_requests set created_at = now() - interval '1 hour' where id = $1`, [id]);
    await ask(group, sibling);
  });

  test.each(['01000000000', 'مدرسة النور'])('is taken though four families typed %s', async studentPhone => {
    const group = await make.group();
    for (let i = 0; i < 4; i++) await ask(group, { studentPhone });
  });
});

describe('one child, one seat', () => {
  const book = async (group: Group, input: Partial<BookingInput>) =>
    approve((await ask(group, { ...family(), ...input })).id);

  test.each([
    ["the family's one phone", '+201288880001', '+201288880001'],
    ["their mother's number and their father's", '+201288880011', '+201288880012'],
  ])('siblings with %s are two students, and one leaves alone', async (_, studentPhone, parentPhone) => {
    const [group, phones] = [await make.group(), { studentPhone, parentPhone }];
    const brother = await book(group, { ...phones, studentName: 'كريم سامي' });
    const sister = await payWith(await makeCode(), group, { ...phones, studentName: 'هدى سامي' });
    const seated = () =>
      query(
        `select full_name, attendance_code from subscriptions e join students s on s.id = student_id
         where group_id = $1 and e.status = 'active' order by e.created_at`,
        [group.id],
      );
    const his = { full_name: 'كريم سامي', attendance_code: brother.attendanceCode };
    expect(await seated()).toEqual([his, { full_name: 'هدى سامي', attendance_code: sister.attendanceCode }]);
    await cancel({ token: sister.cancelToken ?? '' });
    expect(await seated()).toEqual([his]);
  });

  test('brothers with both phones in common are two, and one child with half of them is one', async () => {
    const [group, phones] = [
      await make.group(),
      { studentPhone: '+201288880041', parentPhone: '+201288880042' },
    ];
    await book(group, { ...phones, studentName: 'محمد أنس سمير' });
    await book(group, { ...phones, studentName: 'محمد زياد سمير' });
    expect(await seatsOf(group)).toBe(2);
    const again = { studentName: 'محمد زياد', parentPhone: phones.parentPhone };
    await expect(ask(group, again)).rejects.toMatchObject({ code: 'STUDENT_ALREADY_ENROLLED_IN_GROUP' });
  });

  test('a new child with bookings that are approved at once is one, in the branch of a group', async () => {
    const { id: branchId } = await make.row(schema.branches, { name: 'Giza' });
    const child = { studentName: 'نور وائل', parentPhone: '+201288880043' };
    const requests = [];
    for (let i = 0; i < 3; i++) requests.push(await ask(await make.group({ branchId }), child));
    const approved = await Promise.all(requests.map(({ id }) => approve(id)));
    expect(new Set(approved.map(({ studentId }) => studentId)).size).toBe(1);
    expect(await rowOf('students', { id: approved[0]?.studentId ?? '' })).toMatchObject({
      branch_id: branchId,
    });
  });

  test('a child is found if an earlier version stored the phones as typed, and can cancel', async () => {
    const group = await make.group();
    const student = await make.earlier.studentWithoutNormalizedPhones();
    await make.enrolment({ groupId: group.id, studentId: student.id });
    const { fullName: studentName, phone: studentPhone } = student;
    const wish = { studentName, studentPhone, parentPhone: student.parentPhone ?? '' };
    await expect(ask(group, wish)).rejects.toMatchObject({ code: 'STUDENT_ALREADY_ENROLLED_IN_GROUP' });
    const { id } = await make.row(schema.bookingRequests, { ...wish, requestedGroupId: group.id });
    const approved = await approve(id);
    expect(approved).toMatchObject({ studentId: student.id });
    await cancel({ token: approved.cancelToken });
    expect(await seatsOf(group)).toBe(0);
  });

  test('a child books the subject again once his seat, his group or his term is past', async () => {
    const child = { studentName: 'ملك عادل', parentPhone: '+201288880002' };
    const group = await make.group();
    const { subjectId } = group;
    const next = () => make.group({ subjectId });
    const refused = { code: 'STUDENT_ALREADY_ENROLLED_IN_SUBJECT' };
    const forget = () => query(`update booking_requests set created_at = created_at - interval '1 day'`);

    const first = await book(group, child);
    await expect(ask(await next(), child)).rejects.toMatchObject(refused);
    await api.subscriptions.updateStatus(first.subscriptionId ?? '', 'cancelled');
    const second = await next();
    await book(second, child);
    await expect(ask(await next(), child)).rejects.toMatchObject(refused);
    await api.groups.archive(second.id);
    await forget();
    const third = await next();
    await payWith(await makeCode(), third, child);
    await query(`update semesters set end_date = current_date - 2 where id = $1`, [third.semesterId]);
    const fourth = await book(await next(), child);
    await api.subscriptions.delete(fourth.subscriptionId ?? '');
    await forget();
    const fifth = await next();
    const { studentId } = await book(fifth, child);
    await api.students.delete(studentId ?? '');
    await payWith(await makeCode(), fifth, child);
  });

  test('a child with his father’s phone, whose mother books with hers, is asked about and gets no second seat', async () => {
    const [group, code] = [await make.group(), await makeCode()];
    const named = { fullName: 'زياد هاني فؤاد النجار', grade: 'أولى ثانوي' };
    const { id: studentId } = await make.student({ ...named, phone: null, parentPhone: '01288880065' });
    const { id: seat } = await make.enrolment({ groupId: group.id, studentId });
    // It is September, and the stored grade is last year's.
    const his = { studentName: 'زياد هاني فؤاد نجار', studentGrade: 'تانية ثانوي' };
    const wish = { ...his, parentPhone: '+201188880065' };
    await expect(payWith(code, group, wish)).rejects.toMatchObject({ reason: 'booking_by_phone' });

    const { id } = await ask(group, wish);
    await expect(approve(id, null, { child: 'ask' })).rejects.toMatchObject({
      code: 'CHILD_UNCONFIRMED',
      details: [{ id: studentId, fullName: named.fullName, grade: named.grade, parentPhone: '01288880065' }],
    });
    const approved = await approve(id, null, { child: studentId });
    expect(approved).toMatchObject({ studentId, subscriptionId: seat });
    await expect(cancel({ token: approved.cancelToken })).rejects.toMatchObject({
      reason: 'booking_of_several',
    });
    expect(await seatsOf(group)).toBe(1);
  });

  test('a child with his father’s phone, whose mother has booked a seat with hers, gets no other in the subject', async () => {
    const group = await make.group();
    const named = { fullName: 'زياد هاني وهبة', grade: 'أولى ثانوي' };
    const { id: child } = await make.student({ ...named, phone: null, parentPhone: '01288880067' });
    const wish = { studentName: named.fullName, studentGrade: named.grade, parentPhone: '+201188880067' };
    await approve((await ask(group, wish)).id, null, { child });
    await expect(ask(await make.group({ subjectId: group.subjectId }), wish)).rejects.toMatchObject({
      code: 'STUDENT_ALREADY_ENROLLED_IN_SUBJECT',
    });
  });

  const termOf = (from: number, to: number) =>
    make.semester({ startDate: addDays(today(), from), endDate: addDays(today(), to) });

  test('a returning child books the next term while the old one runs, and only once', async () => {
    const [old, next] = [await termOf(-90, 7), await termOf(8, 100)];
    const running = await make.group({ semesterId: old.id });
    const { subjectId } = running;
    const [first, second] = [
      await make.group({ subjectId, semesterId: next.id }),
      await make.group({ subjectId, semesterId: next.id }),
    ];
    const refused = { code: 'STUDENT_ALREADY_ENROLLED_IN_SUBJECT' };

    const booked = { studentName: 'سلمى رضا', parentPhone: '+201288880021' };
    const { studentId } = await book(running, booked);
    await expect(ask(await make.group({ subjectId, semesterId: old.id }), booked)).rejects.toMatchObject(
      refused,
    );
    expect(await book(first, booked)).toMatchObject({ studentId });
    await expect(ask(second, booked)).rejects.toMatchObject(refused);

    const atDesk = await make.student({ phone: null, parentPhone: '+201288880022' });
    await make.enrolment({ groupId: running.id, studentId: atDesk.id });
    await payWith(await makeCode(), second, { studentName: atDesk.fullName, parentPhone: '+201288880022' });
    expect([await seatsOf(running), await seatsOf(first), await seatsOf(second)]).toEqual([2, 1, 1]);

    const unpaid = { studentName: 'هنا رضا', parentPhone: '+201288880023' };
    for (const group of [running, first]) await ask(group, unpaid);
    await expect(ask(second, unpaid)).rejects.toMatchObject({ code: 'BOOKING_REQUEST_PENDING' });
  });

  test('can be repeated with the right receipt once the payment was refused, and gives one seat', async () => {
    const group = await make.group();
    const child = { ...family(), studentPhone: '+201288880031' };
    const { id } = await ask(group, child);
    await expect(ask(group, child)).rejects.toMatchObject({ code: 'BOOKING_REQUEST_PENDING' });
    await updatePayment(id, 'rejected', 'An old receipt');
    const again = await ask(group, child);
    for (const request of [again.id, id]) await approve(request);
    expect(await seatsOf(group)).toBe(1);
  });

  test('can be repeated two months after a request that nobody answered', async () => {
    const [group, child] = [await make.group(), family()];
    await ask(group, child);
    const wait = (time: string) =>
      query('update booking_requests set created_at = created_at - $1::interval', [time]);
    await wait('59 days');
    await expect(ask(group, child)).rejects.toMatchObject({ code: 'BOOKING_REQUEST_PENDING' });
    await wait('2 days');
    await payWith(await makeCode(), group, child);
  });

  test.each([
    ['seat', book, 'STUDENT_ALREADY_ENROLLED_IN_SUBJECT'],
    ['request under review', ask, 'BOOKING_REQUEST_PENDING'],
  ])('a child with a %s for September books the summer course, and nothing twice', async (_, take, code) => {
    const [summer, autumn] = [await termOf(-10, 40), await termOf(40, 160)];
    const { id: subjectId } = await make.subject();
    const groupIn = ({ id: semesterId }: { id: string }) => make.group({ subjectId, semesterId });
    const child = family();
    for (const term of [autumn, summer]) await take(await groupIn(term), child);
    for (const term of [autumn, summer])
      await expect(ask(await groupIn(term), child)).rejects.toMatchObject({ code });
  });

  test('a cancellation finds the child under a new name in another group, beside his double', async () => {
    const [from, to] = [await make.group(), await make.group({ capacity: 1 })];
    const child = { studentName: 'يوسف حسن', parentPhone: '+201288880003' };
    const { studentId, subscriptionId, cancelToken } = await book(from, child);
    await api.students.update(studentId ?? '', { fullName: 'يوسف حسن علي', parentPhone: '01288880004' });
    const double = await make.student({ fullName: child.studentName, parentPhone: child.parentPhone });
    await make.enrolment({ groupId: from.id, studentId: double.id });
    await api.subscriptions.transfer({ subscriptionId: subscriptionId ?? '', targetGroupId: to.id });

    await cancel({ token: cancelToken });
    expect([await seatsOf(from), await seatsOf(to)]).toEqual([1, 0]);
  });

  test('a cancellation leaves the seat to which a child was transferred before he booked', async () => {
    const [from, to] = [await make.group(), await make.group()];
    const child = await make.student();
    const { id: subscriptionId } = await make.enrolment({ groupId: from.id, studentId: child.id });
    await api.subscriptions.transfer({ subscriptionId, targetGroupId: to.id });
    const { fullName: studentName, phone: studentPhone, parentPhone } = child;
    const booked = await book(from, { studentName, studentPhone, parentPhone: parentPhone ?? '' });
    await api.subscriptions.delete(booked.subscriptionId ?? '');
    await cancel({ token: booked.cancelToken });
    expect([await seatsOf(from), await seatsOf(to)]).toEqual([0, 1]);
  });

  test.each(['enrolment', 'group'])(
    'a cancellation ends the seat after a transfer, though the %s before it is deleted',
    async what => {
      const [from, to] = [await make.group(), await make.group()];
      const { subscriptionId, cancelToken } = await book(from, {});
      const first = subscriptionId ?? '';
      await api.subscriptions.transfer({ subscriptionId: first, targetGroupId: to.id });
      if (what === 'group') await api.groups.delete(from.id);
      else await api.subscriptions.delete(first);
      await cancel({ token: cancelToken });
      expect(await seatsOf(to)).toBe(0);
    },
  );

  test('a cancellation also ends an enrolment that staff resumed after days', async () => {
    const group = await make.group();
    const { subscriptionId, cancelToken } = await book(group, {});
    await api.subscriptions.updateStatus(subscriptionId ?? '', 'cancelled');
    await query('update subscriptions set end_date = current_date - 5 where id = $1', [subscriptionId]);
    await api.subscriptions.updateStatus(subscriptionId ?? '', 'active');
    await cancel({ token: cancelToken });
    expect(await seatsOf(group)).toBe(0);
  });

  test.each<[string, ['from' | 'to', 'active' | 'cancelled'][]]>([
    ['half undone', [['from', 'active']]],
    [
      'undone and made again by hand',
      [
        ['from', 'active'],
        ['to', 'cancelled'],
        ['to', 'active'],
        ['from', 'cancelled'],
      ],
    ],
  ])('a cancellation also ends the seat of a transfer that staff have %s', async (_, steps) => {
    const [from, to] = [await make.group(), await make.group()];
    const { subscriptionId, cancelToken } = await book(from, {});
    const source = subscriptionId ?? '';
    const { id: next } = await api.subscriptions.transfer({ subscriptionId: source, targetGroupId: to.id });
    for (const [seat, status] of steps)
      await api.subscriptions.updateStatus(seat === 'from' ? source : next, status);
    await cancel({ token: cancelToken });
    expect([await seatsOf(from), await seatsOf(to)]).toEqual([0, 0]);
  });

  test('a group that bookings have closed reopens with the next free seat, however it becomes free', async () => {
    const full = async () => {
      const group = await make.group({ capacity: 1 });
      const booked = await book(group, {});
      expect(await rowOf('groups', group)).toMatchObject({ status: 'inactive' });
      return { ...booked, group, subscriptionId: booked.subscriptionId ?? '' };
    };
    const target = await make.group();
    const ways: ((booked: Awaited<ReturnType<typeof full>>) => Promise<unknown>)[] = [
      ({ subscriptionId }) => api.subscriptions.updateStatus(subscriptionId, 'cancelled'),
      ({ subscriptionId }) => api.subscriptions.delete(subscriptionId),
      ({ subscriptionId }) => api.subscriptions.transfer({ subscriptionId, targetGroupId: target.id }),
      ({ studentId }) => api.students.delete(studentId ?? ''),
      ({ group }) => api.groups.update(group.id, { capacity: 2 }),
    ];
    for (const free of ways) {
      const booked = await full();
      await free(booked);
      expect(await rowOf('groups', booked.group)).toMatchObject({ status: 'active' });
    }

    const past = await make.group();
    const missed = await ask(past);
    await query('update semesters set end_date = current_date - 2 where id = $1', [past.semesterId]);
    await expect(approve(missed.id)).rejects.toMatchObject({ reason: 'term_over' });
    const late = await ask(target);
    await api.groups.archive(target.id);
    await expect(approve(late.id)).rejects.toThrow('Requested group no longer exists');

    const archived = await full();
    await api.groups.update(archived.group.id, { status: 'inactive' });
    await cancel({ token: archived.cancelToken });
    expect(await rowOf('groups', archived.group)).toMatchObject({
      status: 'inactive',
      archived_at: expect.any(Date),
    });
    expect(await api.groups.update(archived.group.id, { status: 'active' })).toMatchObject({
      archivedAt: null,
    });
  });

  test('a group that staff switched off in an earlier version stays off, unless it is full', async () => {
    const half = await make.earlier.groupSwitchedOff({ capacity: 3 }); // with one student
    const full = await make.earlier.groupSwitchedOff({ capacity: 3 });
    const leaving = await make.enrolment({ groupId: half.id });
    const left = await make.enrolment({ groupId: full.id });
    await make.enrolment({ groupId: full.id });
    const running = async () => (await api.groups.list({ asShown: true })).map(({ id }) => id);
    expect(await running()).toContain(full.id);
    expect(await running()).not.toContain(half.id);
    await expect(book(half, {})).rejects.toThrow('Requested group no longer exists');

    await api.subscriptions.delete(leaving.id);
    await api.groups.update(half.id, { capacity: 2 });
    await api.subscriptions.delete(left.id);
    expect(await rowOf('groups', half)).toMatchObject({ status: 'inactive' });
    expect(await rowOf('groups', full)).toMatchObject({ status: 'active' });

    const stamped = await make.earlier.groupStillStamped({ capacity: 2 });
    const { subscriptionId } = await book(stamped, {});
    expect(await running()).toContain(stamped.id);
    await api.subscriptions.delete(subscriptionId ?? '');
    expect(await rowOf('groups', stamped)).toMatchObject({ status: 'active' });
  });

  test('an approval and a transfer of the same child never wait for each other', async () => {
    const [from, to] = [await make.group(), await make.group()];
    for (let i = 0; i < 10; i++) {
      const { id: studentId, fullName: studentName, ...phones } = await make.student({ phone: null });
      const { id: subscriptionId } = await make.enrolment({ groupId: from.id, studentId });
      const wish = { studentName, parentPhone: phones.parentPhone ?? '', requestedGroupId: from.id };
      const request = await make.row(schema.bookingRequests, wish);
      const transfer = api.subscriptions.transfer({ subscriptionId, targetGroupId: to.id });
      expect(await refusals([transfer, approve(request.id)])).toEqual([]);
    }
  });
});

describe('a child whose name is stored in another script', () => {
  const parentPhone = '+201288880061';
  const family = ['محمد سامي', 'محمود سامي', 'هدى سامي'];
  const request = async (studentName: string, group?: Group) =>
    (await ask(group ?? (await make.group()), { studentName, parentPhone })).id;
  const whom = (child?: string) => ({ child });

  test('is the student that the desk chooses, by default a new one', async () => {
    const known = [];
    for (const fullName of family) known.push(await make.student({ fullName, phone: null, parentPhone }));
    const [mohamed] = known as [Student];
    const first = await request('Mohamed Samy');
    const inDoubt = known.map(({ id, fullName }) => expect.objectContaining({ id, fullName }));
    const refusal = { code: 'CHILD_UNCONFIRMED', details: inDoubt };
    await expect(approve(first, null, whom('ask'))).rejects.toMatchObject(refusal);
    await expect(approve(first, null, whom(crypto.randomUUID()))).rejects.toMatchObject(refusal);
    expect(await approve(first, null, whom(mohamed.id))).toMatchObject({ studentId: mohamed.id });
    expect(await approve(await request('محمد سامى'), null, whom('ask'))).toMatchObject({
      studentId: mohamed.id,
    });
    const ids = known.map(({ id }) => id);
    const { studentId } = await approve(await request('Malak Samy'), null, whom('new'));
    expect(ids).not.toContain(studentId);
    await query(`update booking_requests set created_at = now() - interval '1 day'`);
    expect(ids).not.toContain((await approve(await request('Hoda Samy'))).studentId);
  });

  test('becomes a new student with a prepaid code, and the desk is notified of the possible match', async () => {
    const household = { parentPhone: '+201288880062' };
    await make.student({ fullName: 'زياد نبيل', phone: null, ...household });
    const code = await makeCode();
    await payWith(code, await make.group(), { studentName: 'Ziad Nabil', ...household });
    const [{ body }] = await query('select body from notifications where body like $1', [`%${code.code}%`]);
    expect(body).toContain('Check whether it is زياد نبيل');
  });

  test.each([
    ['Mohamed Samy', 'Mohammed Samy'],
    ['Youssef Ahmed Kamal Hassan', 'Yousef Ahmad Kamal Elsharkawy'],
    ['شيماء سامي', 'شيما سامي'],
    ['أحمد سامي', 'Ahmed Samy'],
    ['محمد سمير فؤاد', 'محمد'], // could also be his brother
  ])('gets no second seat for a prepaid code: %s as %s', async (fullName, studentName) => {
    const household = { phone: null, parentPhone: `+20128887${String(++count).padStart(4, '0')}` };
    const [group, other, code] = [await make.group(), await make.group(), await makeCode()];
    const { id: studentId } = await make.student({ fullName, ...household });
    await make.student({ fullName: 'محمد أنس فؤاد', ...household });
    await make.enrolment({ groupId: group.id, studentId });
    const wish = { studentName, parentPhone: household.parentPhone };

    const refused = { reason: 'booking_by_phone' };
    await expect(payWith(code, group, wish)).rejects.toMatchObject(refused);
    expect(await rowOf('booking_codes', code)).toMatchObject({ status: 'active', used_count: 0 });
    expect(await ask(group, wish)).toMatchObject({ status: 'pending' });
    // Booking another group adds a second record of the child.
    await payWith(code, other, wish);
    await query('delete from booking_requests where parent_phone = $1', [household.parentPhone]);
    await expect(payWith(await makeCode(), group, wish)).rejects.toMatchObject(refused);
    expect([await seatsOf(group), await seatsOf(other)]).toEqual([1, 1]);
  });

  test('keeps the seat that he had before his booking was approved, and the family is to call', async () => {
    const household = { parentPhone: '+201288880063' };
    const group = await make.group();
    const child = await make.student({ fullName: 'عمر ناجي', phone: null, ...household });
    await make.enrolment({ groupId: group.id, studentId: child.id });
    const { id } = await ask(group, { ...household, studentName: 'Omar Nagy' });
    const { cancelToken: token } = await approve(id, null, whom(child.id));
    await expect(cancel({ token })).rejects.toMatchObject({ reason: 'booking_of_several' });
    expect(await seatsOf(group)).toBe(1);
  });

  test('leaves his sister hers when the desk has deleted his before the family cancels', async () => {
    const household = { parentPhone: '+201288880064' };
    const group = await make.group();
    const child = await make.student({ fullName: 'عمر ناجي', phone: null, ...household });
    const sister = await make.student({ fullName: 'علا ناجي', phone: null, ...household });
    await make.enrolment({ groupId: group.id, studentId: sister.id });
    const { id } = await ask(group, { ...household, studentName: 'Omar Nagy' });
    const { cancelToken: token, subscriptionId } = await approve(id, null, whom(child.id));
    await api.subscriptions.delete(subscriptionId ?? '');
    await cancel({ token }).catch(() => {});
    expect(await seatsOf(group)).toBe(1);
  });
});

test('an address that a stranger verified gets a known child’s lesson links only if somebody says that it is hers', async () => {
  const stranger = 'stranger@example.test';
  const mailed = () => ground.mail.messages.filter(({ to }) => to === stranger).length;
  const request = async (child: { studentName: string; parentPhone: string }) => {
    const { id } = await ask(await make.group(), child);
    await query('update booking_requests set parent_email = $1 where id = $2', [stranger, id]);
    return id;
  };
  const salma = { studentName: 'سلمى عادل', parentPhone: '+201288880031' };
  const { studentName: fullName, parentPhone } = salma;
  const known = await make.student({ fullName, phone: null, parentPhone, email: null });
  const emailOf = async () => (await rowOf('students', known)).email;

  const first = await request(salma);
  expect(await api.bookingRequests.list({ pending: true })).toContainEqual(
    expect.objectContaining({ id: first, parentEmail: stranger }),
  );
  await expect(approve(first, null, { address: 'ask' })).rejects.toMatchObject({
    code: 'ADDRESS_UNCONFIRMED',
    details: { name: salma.studentName, email: stranger },
  });
  expect(await api.bookingRequests.get(first)).toMatchObject({ status: 'pending' });
  expect(await approve(first, null, { address: 'leave' })).toMatchObject({
    studentId: known.id,
    attendanceCode: expect.any(String),
    confirmationEmailSent: null,
  });
  expect([await emailOf(), mailed()]).toEqual([null, 0]);

  expect(await approve(await request(salma), null, { address: 'store' })).toMatchObject({
    confirmationEmailSent: true,
  });
  expect([await emailOf(), mailed()]).toEqual([stranger, 1]);
  await approve(await request(salma), null, { address: 'ask' }); // the address is stored by now
  await approve(await request(family()), null, { address: 'ask' }); // no known student gets an address
  await query('update students set email = null where id = $1', [known.id]);
  await query(`update booking_requests set created_at = now() - interval '1 day'`);
  await approve(await request(salma)); // without `address`, nothing is asked
  expect(await emailOf()).toBe(stranger);
});

describe('a child who sits in another group of the subject', () => {
  const others = (...groups: Group[]) => ({
    code: 'SECOND_SEAT_UNCONFIRMED',
    details: groups.map(({ id, name }) => expect.objectContaining({ id, name })),
  });
  const requestOf = (child: Student, wanted: Group) => {
    const { fullName: studentName, parentPhone } = child;
    const wish = { studentName, parentPhone: parentPhone ?? '', requestedGroupId: wanted.id };
    return make.row(schema.bookingRequests, wish);
  };

  test('gets a second seat once staff know of all his groups, and nothing is stored before', async () => {
    const wanted = await make.group();
    const { subjectId } = wanted;
    const [first, next] = [await make.group({ subjectId }), await make.group({ subjectId })];
    const child = await make.student({ phone: null });
    const { id: subscriptionId } = await make.enrolment({ studentId: child.id, groupId: first.id });
    const request = await requestOf(child, wanted);
    await expect(approve(request.id, null, { alsoIn: [] })).rejects.toMatchObject(others(first));
    expect(await rowOf('booking_requests', request)).toMatchObject({ status: 'pending' });
    expect(await seatsOf(wanted)).toBe(0);
    // A colleague moves him while the question is open.
    await api.subscriptions.transfer({ subscriptionId, targetGroupId: next.id });
    await expect(approve(request.id, null, { alsoIn: [first.id] })).rejects.toMatchObject(others(next));
    await approve(request.id, null, { alsoIn: [next.id] });
    expect([await seatsOf(wanted), await seatsOf(next)]).toEqual([1, 1]);
  });

  test('is asked about after it is known who he is, and before whose address it is', async () => {
    const [wanted, parentPhone] = [await make.group(), '+201288880068'];
    const other = await make.group({ subjectId: wanted.subjectId });
    const child = await make.student({ fullName: 'محمد لطفي', phone: null, parentPhone, email: null });
    await make.enrolment({ studentId: child.id, groupId: other.id });
    const { id } = await requestOf({ ...child, fullName: 'Mohamed Lotfy' }, wanted);
    await query(`update booking_requests set parent_email = 'lotfy@example.test' where id = $1`, [id]);
    const said: ApprovalAnswers = { address: 'ask', child: 'ask', alsoIn: [] };
    await expect(approve(id, null, said)).rejects.toMatchObject({ code: 'CHILD_UNCONFIRMED' });
    said.child = child.id;
    await expect(approve(id, null, said)).rejects.toMatchObject(others(other));
    said.alsoIn = [other.id];
    await expect(approve(id, null, said)).rejects.toMatchObject({ code: 'ADDRESS_UNCONFIRMED' });
    expect(await approve(id, null, { ...said, address: 'store' })).toMatchObject({ studentId: child.id });
  });

  test('is only asked about if the request would give him a second seat', async () => {
    const wanted = await make.group();
    const { subjectId } = wanted;
    const over = await make.semester({ endDate: addDays(today(), -1) });
    const seat = async (values: object, status: 'active' | 'pending' = 'active') => {
      const { id: groupId } = await make.group({ subjectId, ...values });
      return (await make.enrolment({ groupId, status, studentId: (await make.student({ phone: null })).id }))
        .studentId;
    };
    const unasked = {
      'his term there is over': await seat({ semesterId: over.id }),
      'that group is archived': await seat({ status: 'inactive', archivedAt: new Date() }),
      'he has no seat there yet': await seat({}, 'pending'),
      'he sits in the requested group too': await seat({}),
    };
    await make.enrolment({ groupId: wanted.id, studentId: unasked['he sits in the requested group too'] });
    for (const [why, id] of Object.entries(unasked)) {
      const request = await requestOf((await api.students.get(id)) as Student, wanted);
      expect(await approve(request.id, null, { alsoIn: [] }), why).toMatchObject({ studentId: id });
    }
    const child = (await api.students.get(await seat({}))) as Student;
    const full = await make.group({ subjectId, capacity: 1 });
    await make.enrolment({ groupId: full.id });
    const refused = approve((await requestOf(child, full)).id, null, { alsoIn: [] });
    await expect(refused).rejects.toMatchObject({ code: 'GROUP_FULL' });
    await approve((await requestOf(child, wanted)).id);
  });
});

describe('older requests for a group', () => {
  test('are asked about if they would find too few seats, before whose address it is', async () => {
    const group = await make.group({ capacity: 3 });
    const { subjectId } = group;
    let [hour, count] = [0, 0];
    const wait = (values: object = {}) =>
      make.row(schema.bookingRequests, {
        studentName: `Waiting ${++count}`,
        parentPhone: `+20122222${String(count).padStart(4, '0')}`,
        requestedGroupId: group.id,
        createdAt: new Date(Date.UTC(2024, 0, 1, ++hour)),
        ...values,
      });
    const waitFor = async (seat: Group) => {
      const { id: studentId, fullName: studentName, parentPhone } = await make.student({ phone: null });
      await make.enrolment({ studentId, groupId: seat.id });
      return wait({ studentName, parentPhone });
    };
    const alreadySeated = await waitFor(group);
    await waitFor(await make.group({ subjectId }));
    await wait({ paymentStatus: 'rejected' });
    await wait({ status: 'rejected' });
    await wait({ requestedGroupId: (await make.group()).id });
    const [first, second] = [await wait(), await wait()];
    const known = await make.student({ phone: null, email: null });
    const { fullName: studentName, parentPhone } = known;
    const last = await wait({ studentName, parentPhone, parentEmail: 'last@example.test' });
    expect(await api.bookingRequests.countWaiting(group.id)).toBe(3);

    const said: ApprovalAnswers = { earlier: 'ask', address: 'ask' };
    await approve(alreadySeated.id, null, said); // takes no seat
    await expect(approve(last.id, null, said)).rejects.toMatchObject({
      code: 'EARLIER_UNCONFIRMED',
      details: { count: 2, seats: 1, names: [first.studentName, second.studentName] },
    });
    expect([await seatsOf(group), await api.bookingRequests.countWaiting(group.id)]).toEqual([1, 3]);
    await expect(approve(last.id, null, { address: 'ask' })).rejects.toMatchObject({
      code: 'ADDRESS_UNCONFIRMED',
    });
    await approve(first.id, null, said);
    await approve(last.id, null, { address: 'store' });
    expect(await seatsOf(group)).toBe(3);
    expect(await api.bookingRequests.countWaiting(group.id)).toBe(1);
  });
});

describe('a prepaid code', () => {
  test('buys no seat in a term that is over, and is lost when the family cancels', async () => {
    const [group, code] = [await make.group(), await makeCode()];
    const { cancelToken } = await payWith(code, group);
    expect(await getByCancelToken(cancelToken ?? '')).toMatchObject({ losesCode: true });
    await query('update semesters set end_date = current_date - 2 where id = $1', [group.semesterId]);
    const late = await makeCode();
    await expect(payWith(late, group)).rejects.toMatchObject({ code: 'GROUP_NOT_FOUND' });
    expect(await rowOf('booking_codes', late)).toMatchObject({ used_count: 0 });
  });

  test("enrols at once in the code's group, and closes the group that it fills", async () => {
    const group = await make.group({ capacity: 1 });
    const code = await makeCode({ groupId: group.id, maxUses: 2 });
    expect(await payWith(code, group, { requestedGroupId: null })).toMatchObject({
      autoApproved: true,
      status: 'approved',
      paymentStatus: 'confirmed',
      paymentReference: code.code,
      requestedGroupId: group.id,
      attendanceCode: expect.stringMatching(/^\w{6}$/),
      cancelToken: expect.stringMatching(/^[\w-]{32}$/),
    });
    expect(await rowOf('groups', group)).toMatchObject({ status: 'inactive', archived_at: null });
    expect(await rowOf('booking_codes', code)).toMatchObject({ status: 'active', used_count: 1 });
  });

  test('is found if O and 0, or I and 1, were taken for each other, unless several could be meant', async () => {
    const group = await make.group();
    const code = await makeCode({ code: 'BK-2026-O1AAAAAA', maxUses: 3 });
    for (const typed of ['BK-2026-O1AAAAAA', 'BK-2O26-0IAAAAAA']) {
      expect(await payWith({ code: typed }, group)).toMatchObject({ paymentReference: code.code });
    }
    const twin = await makeCode({ code: 'BK-2026-01AAAAAA' });
    const unclear = payWith({ code: 'BK-2026-0IAAAAAA' }, group);
    await expect(unclear).rejects.toMatchObject({ code: 'BOOKING_CODE_INVALID' });
    expect(await payWith(twin, group)).toMatchObject({ paymentReference: twin.code });
    expect(await rowOf('booking_codes', code)).toMatchObject({ used_count: 2 });
  });

  test.each([
    [{ status: 'disabled', expiresAt: new Date(0) }, 'BOOKING_CODE_INVALID'],
    [{ tenantId: BETA }, 'BOOKING_CODE_INVALID'],
    [{ expiresAt: new Date(0) }, 'BOOKING_CODE_EXPIRED'],
    [{ maxUses: 0 }, 'BOOKING_CODE_USED'],
  ])('with %o is refused as %s', async (values, code) => {
    await expect(payWith(await makeCode(values), await make.group())).rejects.toMatchObject({ code });
  });

  test('keeps its use when the booking fails', async () => {
    const group = await make.group();
    const [bound, free] = [await makeCode({ groupId: group.id }), await makeCode()];
    const student = await make.student();
    await make.enrolment({ groupId: group.id, studentId: student.id });
    const other = await make.group();
    const failures = await refusals([
      payWith(bound, other),
      payWith(bound, group, { studentName: student.fullName, studentPhone: student.phone, subjectId: null }),
      payWith(free, { ...group, id: crypto.randomUUID() }),
    ]);
    expect(failures.map(({ code }) => code)).toEqual([
      'BOOKING_CODE_GROUP_MISMATCH',
      'STUDENT_ALREADY_ENROLLED',
      'GROUP_NOT_FOUND',
    ]);
    for (const code of [bound, free]) {
      expect(await rowOf('booking_codes', code)).toMatchObject({ status: 'active', used_count: 0 });
    }
  });

  test('of one use serves one of twenty families', async () => {
    const [group, code] = [await make.group(), await makeCode()];
    expect(await refusals(twenty(() => payWith(code, group)))).toHaveLength(19);
    expect(await seatsOf(group)).toBe(1);
    expect(await rowOf('booking_codes', code)).toMatchObject({ status: 'used', used_count: 1 });
  });

  test('is used once when twenty families want the last seat', async () => {
    const [group, code] = [await make.group({ capacity: 1 }), await makeCode({ maxUses: 20 })];
    const before = await query('select id from students');
    const failures = await refusals(twenty(() => payWith(code, group)));
    expect(failures.map(({ code }) => code)).toEqual(Array(19).fill('GROUP_FULL'));
    expect(await seatsOf(group)).toBe(1);
    expect(await rowOf('booking_codes', code)).toMatchObject({ used_count: 1 });
    expect(await query('select id from students')).toHaveLength(before.length + 1);
  });
});

describe('approval', () => {
  const withEmail = (group: Group, values: object = {}) =>
    make.row(schema.bookingRequests, {
      ...family(),
      parentEmail: 'mona@example.test',
      subjectId: group.subjectId,
      requestedGroupId: group.id,
      ...values,
    });

  test('fills in what a known student lacks, and mails the attendance code and the cancel link', async () => {
    const student = await make.student({ email: null, grade: 'Own grade' });
    const branch = await api.branches.create({ name: 'Dokki' });
    const semester = await make.semester({ startDate: '2026-01-05', endDate: '2099-05-30' });
    const group = await make.group({ branchId: branch.id, semesterId: semester.id });
    const request = await withEmail(group, {
      studentName: student.fullName,
      studentPhone: student.phone,
      studentGrade: 'Other',
      locale: 'en',
    });
    const hours = { start_time: '18:00', end_time: '19:30' };
    const week = { ...hours, days: ['Sunday', 'Monday', 'Thursday'], location: 'Hall 2' };
    await query(
      `update groups set delivery_mode = 'hybrid', schedule_json = $1, hybrid_day_settings = $2 where id = $3`,
      [week, { thursday: { ...hours, mode: 'online', meeting_url: 'https://meet.test/1' } }, group.id],
    );
    const { studentId, attendanceCode, cancelToken, confirmationEmailSent } = await approve(request.id);

    expect([studentId, confirmationEmailSent]).toEqual([student.id, true]);
    expect(await rowOf('students', student)).toMatchObject({
      full_name: student.fullName,
      grade: 'Own grade',
      email: 'mona@example.test',
    });
    const mail = ground.mail.messages.at(-1);
    expect(mail?.subject).toContain('Booking confirmed');
    expect(mail?.text).toContain(attendanceCode);
    expect(mail?.text).toContain(`/#/booking/cancel/${cancelToken}?slug=alpha`);
    expect(mail?.text.replaceAll('\u00A0', ' ')).toContain(
      `Branch: Dokki
Sunday, Monday: 18:00–19:30 • Hall 2
Thursday: 18:00–19:30 • online, Cairo time
Term: From 05 Jan 2026 to 30 May 2099
`,
    );
    expect(mail?.text).not.toContain('meet.test');
    await api.branches.archive(branch.id);
  });

  test('holds although its mail is refused, which every desk then sees', async () => {
    const group = await make.group();
    ground.mail.refuse('recipients');
    const { id } = await withEmail(group);
    expect(await approve(id)).toMatchObject({ confirmationEmailSent: false });
    const listed = await api.bookingRequests.list();
    expect(listed.filter(({ lacksMail }) => lacksMail).map(({ id }) => id)).toEqual([id]);
    expect(await api.bookingRequests.get(id)).toMatchObject({ lacksMail: true });
    expect(await seatsOf(group)).toBe(1);
    ground.mail.refuse(null);
  });

  test('gives the window the code before the mail, which a busy server gets again', async () => {
    const { id } = await withEmail(await make.group());
    ground.mail.behave('refuses');
    const answer = await approve(id, null, { withoutWaiting: true });
    expect(answer).toMatchObject({ attendanceCode: expect.any(String), confirmationEmailSent: null });
    expect(await awaitConfirmation(id)).toBe(true);
    ground.mail.behave(null);
  });

  test('happens once for a request and once for a seat, however many press at once', async () => {
    const group = await make.group({ capacity: 2 });
    const [first, ...others] = [await ask(group), await ask(group), await ask(group)] as const;
    const twice = await refusals([approve(first.id), approve(first.id)]);
    expect(twice).toMatchObject([{ message: 'Booking request already processed' }]);
    expect(await refusals(others.map(({ id }) => approve(id)))).toMatchObject([{ code: 'GROUP_FULL' }]);
    expect(await seatsOf(group)).toBe(2);
  });

  test('in a full group needs the seat that staff gave already, or a priority seat', async () => {
    const group = await make.group({ capacity: 1 });
    const [seated, member] = [await make.student(), await make.student()];
    const tier = await make.row(schema.membershipTiers, {
      name: 'Gold',
      rank: 1,
      priorityBooking: true,
      priorityBookingExtraSeats: 1,
    });
    await make.row(schema.studentMemberships, { studentId: member.id, tierId: tier.id });
    const askFor = ({ fullName, parentPhone }: Student, studentName = fullName) =>
      ask(group, { studentName, parentPhone: parentPhone ?? '' });
    const requests = [await askFor(seated), await askFor(member, 'أختها'), await askFor(member)] as const;
    const enrolment = await make.enrolment({ groupId: group.id, studentId: seated.id });

    expect(await approve(requests[0].id)).toMatchObject({ subscriptionId: enrolment.id });
    await expect(approve(requests[1].id)).rejects.toMatchObject({ code: 'GROUP_FULL' });
    await approve(requests[2].id, null, { earlier: 'ask' }); // his sister's older request can't have it
    expect(await seatsOf(group)).toBe(2);
  });

  test("and every other decision is the centre's own", async () => {
    const { id } = await ask(await make.group());
    const beta = (await hostOf('owner@beta.test')).api.bookingRequests;
    const calls = [beta.get(id), beta.approve(id), beta.reject(id), beta.updatePayment(id, 'confirmed')];
    expect(await refusals(calls)).toMatchObject(
      Array(4).fill({ message: 'Booking request does not belong to your tenant' }),
    );
    expect(await beta.list()).toEqual([]);
  });
});

test('a payment takes one of five states, and remembers when it was confirmed', async () => {
  const { id } = await ask(await make.group());
  await expect(updatePayment(id, 'Confirmed' as never)).rejects.toMatchObject({
    code: 'INVALID_PAYMENT_STATUS',
  });
  const { paymentConfirmedAt } = await updatePayment(id, 'confirmed', 'seen');
  expect(paymentConfirmedAt).toBeInstanceOf(Date);
  expect(await updatePayment(id, 'rejected')).toMatchObject({
    status: 'pending',
    paymentNote: null,
    paymentConfirmedAt,
  });
});

test('a transfer that was confirmed for another request is only confirmed again if staff want it', async () => {
  const wallet = { paymentMethod: 'e_wallet', status: 'pending', paymentStatus: 'submitted' } as const;
  const pay = (paymentReference: string, values: object = {}) =>
    make.row(schema.bookingRequests, { ...family(), ...wallet, paymentReference, ...values });
  const daysAgo = (days: number) => new Date(Date.now() - days * 24 * 60 * 60 * 1000);
  const confirmed = { paymentStatus: 'confirmed' } as const;
  const father = family().parentPhone;
  await pay('5501 234 56789', { ...confirmed, studentName: 'نور علي', createdAt: daysAgo(30) });
  await pay('7000011111', { ...confirmed, createdAt: daysAgo(61) });
  await pay('7000022222', { ...confirmed, status: 'cancelled' });
  await pay('7000033333');
  await pay('01012345678', confirmed);
  await pay('7000044444', { ...confirmed, paymentMethod: 'booking_code' });
  await pay('7000055555', { ...confirmed, parentPhone: father });
  await pay('1234', confirmed);

  const asked = async (reference: string, values?: object) => {
    const { id } = await pay(reference, values);
    const [refusal] = await refusals([updatePayment(id, 'confirmed', null, undefined, 'ask')]);
    return (refusal as { details?: { name: string } } | undefined)?.details?.name;
  };
  expect(await asked('550123456789')).toBe('نور علي');
  expect(await asked('٥٦٧٨٩')).toBe('نور علي');
  const own = ['11111', '22222', '33333', '01012345678', '12345678', '44444', '1234', 'تم'];
  for (const reference of own) expect.soft(await asked(reference), reference).toBeUndefined();
  expect(await asked('55555', { parentPhone: father })).toBeUndefined();
  expect(await asked('55555', { parentPhone: father, createdAt: daysAgo(2) })).toBeDefined();
});

test('a decision is refused if the request is no longer as it was seen', async () => {
  const { id } = await ask(await make.group());
  const seen = { status: 'pending', paymentStatus: 'pending' } as const;
  await updatePayment(id, 'rejected', 'An old receipt', seen);
  const stale = { reason: 'changed_since_seen' };
  expect(
    await refusals([updatePayment(id, 'confirmed', null, seen), reject(id, 'Unpaid', seen)]),
  ).toMatchObject([stale, stale]);
  await reject(id, 'Unpaid', { ...seen, paymentStatus: 'rejected' });
  await expect(reject(id, 'Twice', { ...seen, paymentStatus: 'rejected' })).rejects.toMatchObject(stale);
  expect(await api.bookingRequests.get(id)).toMatchObject({
    status: 'rejected',
    reviewNote: 'Unpaid',
    paymentNote: 'An old receipt',
  });
});

describe('cancellation', () => {
  const book = async (group: Group, input?: Partial<BookingInput>) => {
    const { id } = await ask(group, input);
    return { id, token: (await approve(id)).cancelToken };
  };

  test('frees the seat and reopens the group, once', async () => {
    const group = await make.group({ capacity: 1 });
    const { id, token } = await book(group, { parentPhone: '01012345678' });
    expect(await getByCancelToken(token)).toMatchObject({
      parentPhoneMasked: '•••••••5678',
      group: group.name,
      windowExpired: false,
    });
    const answers = await Promise.all([cancel({ token }), cancel({ token })]);
    expect(answers.filter(({ alreadyCancelled }) => alreadyCancelled)).toHaveLength(1);
    expect(await seatsOf(group)).toBe(0);
    expect(await rowOf('groups', group)).toMatchObject({ status: 'active' });
    expect(
      await query(`select 1 from activity_log where resource_id = $1 and action like '%cancel%'`, [id]),
    ).toHaveLength(1);
  });

  test("finds a returning student under another spelling, but leaves a sibling's seat and the archive alone", async () => {
    const group = await make.group();
    const [returning, sibling] = [await make.student(), await make.student()];
    await make.enrolment({ groupId: group.id, studentId: sibling.id, createdAt: new Date(0) });
    const own = await payWith(await makeCode(), group, { studentPhone: returning.phone });
    const shared = await book(group, { studentPhone: sibling.phone });
    await api.groups.archive(group.id);

    for (const token of [own.cancelToken ?? '', shared.token]) await cancel({ token });
    const seated = await query(
      `select student_id from subscriptions where group_id = $1 and status = 'active'`,
      [group.id],
    );
    expect(seated).toEqual([{ student_id: sibling.id }]);
    expect(await rowOf('groups', group)).toMatchObject({ status: 'inactive' });
  });

  test('leaves the teacher the days, but the month if the child sat there before or a code has paid it', async () => {
    const group = await make.group();
    const { id: studentId, fullName: studentName, parentPhone } = await make.student({ phone: null });
    await make.enrolment({ groupId: group.id, studentId });
    const wish = { studentName, parentPhone: parentPhone ?? '', requestedGroupId: group.id };
    const seatedBefore = await approve((await make.row(schema.bookingRequests, wish)).id);
    const own = await book(group);
    const withCode = await payWith(await makeCode(), group);
    for (const token of [seatedBefore.cancelToken, own.token, withCode.cancelToken ?? ''])
      await cancel({ token });
    expect(
      await query(
        `select status, transfer_reason is not null as by_day from subscriptions
          where group_id = $1 order by created_at`,
        [group.id],
      ),
    ).toEqual([false, true, false].map(by_day => ({ status: 'cancelled', by_day })));
  });

  test('is refused after 24 hours, after a rejection and without proof', async () => {
    const group = await make.group();
    const [timely, late, rejected, pending] = [
      await book(group),
      await book(group),
      await book(group),
      await ask(group),
    ];
    const age = 'update booking_requests set reviewed_at = reviewed_at - $2::interval where id = $1';
    await query(age, [timely.id, '23:55']);
    await query(age, [late.id, '24:01']);
    await reject(rejected.id);

    expect(
      await refusals([
        cancel({ token: timely.token }),
        cancel({ id: pending.id, parentPhone: pending.parentPhone }),
        cancel({ token: late.token }),
        cancel({ token: rejected.token }),
        cancel({ id: late.id, parentPhone: '0' }),
        cancel({ id: late.id }),
        getByCancelToken('unknown'),
      ]),
    ).toMatchObject([
      { code: 'WINDOW_EXPIRED' },
      { code: 'CANNOT_CANCEL_STATUS' },
      { message: 'Parent phone does not match' },
      { message: 'Cancel token or (id + parentPhone) is required' },
      { code: 'CANCEL_TOKEN_NOT_FOUND' },
    ]);
  });
});
