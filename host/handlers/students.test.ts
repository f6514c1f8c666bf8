/*
 * Tests the student operations against a started centre: saving, duplicate checks, search and
 * lists, the profile, notices of a changed address, and deletion, also while other calls compete
 * with it. `make` prepares the rows that a test needs, while `api` and `host.call` run the
 * operations under test. Nothing here empties the tables in between, so tests tell their own
 * students apart by name, phone or id. Several expectations also depend on the order in which a
 * test creates its rows.
 */
import { expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { asOneTransaction } from '../../db/connection.ts';
import { createRandom } from '../../local/sample/random.ts';
import { ALPHA, BETA, startCentre } from '../../tests/support/centre.ts';

const { ground, host, api, make, query, hostOf, becomeUniversity } = await startCentre();
// Done once for all tests, because changing a student's address sends mail.
await ground.pointAtStandIns();

const makeSession = async () => make.row(schema.attendanceSessions, { groupId: (await make.group()).id });
/**
 * Each check-in gets a session of its own, so one student can have several without two meeting in
 * the same session.
 */
const checkIn = async (studentId: string) =>
  make.row(schema.attendanceCheckins, { studentId, sessionId: (await makeSession()).id });

test('phones are stored as typed and normalised, and an identity only once', async () => {
  // The fields arrive in snake case here and in camel case further down, and both are accepted.
  // The invisible direction mark after the name must not be stored.
  const student = await host.call('students.create', {
    full_name: 'Omar Ali\u200F',
    phone: '0101 234 5678',
    parent_phone: '123',
  });
  // The phone keeps its blanks as typed, next to the normalised +201012345678. '123' is no full
  // number, so it normalises to null but is not refused. A branch is filled in although none was
  // given.
  expect(student).toMatchObject({
    fullName: 'Omar Ali',
    phone: '0101 234 5678',
    phoneNormalized: '+201012345678',
    parentPhoneNormalized: null,
    branchId: expect.any(String),
  });
  const taken = { code: 'STUDENT_IDENTITY_TAKEN' };
  // The same name in capitals with the same phone counts as the same identity. A brother may share
  // the phone under another name, and collides only when he is renamed.
  const twin = { fullName: 'OMAR ALI', phone: student.phone, parentPhone: '123' };
  await expect(api.students.create(twin)).rejects.toMatchObject(taken);
  const brother = await api.students.create({ ...twin, fullName: 'Amr Ali' });
  await expect(api.students.update(brother.id, twin)).rejects.toMatchObject(taken);

  // The null clears the branch, whereas fields left out of the patch, such as `phone`, keep their
  // values.
  const patch = { parentPhone: '01223456789', branchId: null };
  // The name comes in Arabic presentation forms and is stored in ordinary letters, so the two
  // spellings become one.
  expect(await api.students.update(student.id, { ...patch, fullName: 'ﻋﻤﺮ' })).toEqual({
    ...student,
    ...patch,
    fullName: 'عمر',
    parentPhoneNormalized: '+201223456789',
  });
  expect(
    await query('select description from activity_log where resource_id = $1 order by created_at', [
      student.id,
    ]),
  ).toEqual([{ description: 'Created student: Omar Ali' }, { description: 'Updated student: عمر' }]);
});

test('duplicates are found by the same number in any form, the likeliest first', async () => {
  const [phone, parentPhone] = ['01155500001', '01155500002'];
  await make.student({ fullName: 'sister', parentPhone });
  // This row has no normalised phones, so the check must recognise the number from what was typed.
  await make.earlier.studentWithoutNormalizedPhones({ fullName: 'own', phone: '+20 115 550 0001' });
  await make.student({ fullName: 'same', phone, parentPhone });
  await make.student({ fullName: 'swapped', phone: parentPhone, parentPhone: phone });
  await make.student({ fullName: 'parked', phone, archivedForVerticalSwitchAt: new Date() });
  // Ranked by what agrees: both numbers, then the student's own, then the parent's. 'swapped' is
  // missing because each number is compared only with its own kind, and 'parked' because he is
  // archived.
  expect((await api.students.checkDuplicate({ phone, parentPhone })).matches).toMatchObject([
    { fullName: 'same', matchKind: 'both' },
    { fullName: 'own', matchKind: 'student_phone' },
    { fullName: 'sister', matchKind: 'parent_phone' },
  ]);
  // 'sister' and 'same' have this parent phone; 'swapped' has it as his own number and does not
  // count.
  expect((await api.students.checkDuplicate({ parentPhone })).matches).toHaveLength(2);

  const filler = '01000000000';
  // Three hundred students share one parent phone. If the rows were cut off before they are
  // ranked, the one who matches on both numbers could be lost among them.
  for (let i = 0; i < 300; i++) await make.student({ phone: null, parentPhone: filler });
  await make.student({ fullName: 'he', phone: '01055500009', parentPhone: filler });
  const [first] = (await api.students.checkDuplicate({ phone: '01055500009', parentPhone: filler })).matches;
  expect(first).toMatchObject({ fullName: 'he', matchKind: 'both' });
  // '123' normalises to null and must not match the many students who have no phone.
  expect(await api.students.checkDuplicate({ phone: '123' })).toEqual({ matches: [] });
});

test('paging loses none of the students who were imported in one instant', async () => {
  // A single statement gives all forty the same creation time. Sorting by time alone would leave
  // their order open, and a student could then fall between two pages.
  await query(
    "insert into students (tenant_id, full_name) select $1, 'Imported ' || n from generate_series(1, 40) n",
    [ALPHA],
  );
  // The offsets step by the default page of eight, so five pages cover exactly the forty newest
  // students.
  const pages = await Promise.all([0, 8, 16, 24, 32].map(offset => api.students.listRecent({ offset })));
  expect(new Set(pages.flat().map(({ id }) => id)).size).toBe(40);
  // Case and outer blanks do not matter, and the text may start inside a word: 'PORTED 4' is part
  // of 'Imported 4' and 'Imported 40'.
  const found = (await api.students.search(' PORTED 4 ')).map(({ fullName }) => fullName);
  expect(found.slice(0, 2).sort()).toEqual(['Imported 4', 'Imported 40']); // before those with a 4 elsewhere
  // A blank search filters nothing and stops at the default of fifteen.
  expect(await api.students.search(' ')).toHaveLength(15);
});

test('lists leave out parked students, and can include those without a branch', async () => {
  const [dokki, maadi] = [crypto.randomUUID(), crypto.randomUUID()];
  const phone = '01155500003';
  // Created one after another, because the lists show the newest first: 'free' comes before 'own',
  // and the parked student would come before both.
  const [own, , free] = [
    await make.student({ fullName: 'Stray own', branchId: dokki }),
    await make.student({ fullName: 'Stray other', branchId: maadi }),
    await make.student({ fullName: 'Stray free', phone }),
    await make.student({ fullName: 'Stray hidden', phone, archivedForVerticalSwitchAt: new Date() }),
  ];
  const asShown = true;
  const names = (students: { fullName: string }[]) =>
    students.flatMap(({ fullName }) => (fullName.startsWith('Stray') ? fullName : []));

  expect(names(await api.students.list({ branchId: dokki }))).toEqual([own.fullName]);
  const ofDokki = [free, own].map(({ fullName }) => fullName);
  expect(names(await api.students.list({ branchId: dokki, asShown }))).toEqual(ofDokki);
  // The parked student is the newest, so he must be left out before the limit of one applies, or
  // the list would come back empty.
  expect(names(await api.students.listRecent({ limit: 1, asShown }))).toEqual([free.fullName]);
  expect(names(await api.students.search(phone, { asShown }))).toEqual([free.fullName]);
  const { id: tierId } = await make.row(schema.membershipTiers, { name: 'Stray', rank: 9 });
  expect(await api.memberships.listEligibleStudents({ tierId, search: phone, asShown })).toMatchObject([
    { studentId: free.id },
  ]);
});

test('the groups in which students sit come with a list only if it asks for them', async () => {
  const { id: studentId, fullName } = await make.student({ fullName: 'Yara' });
  const { groupId } = await make.enrolment({ studentId });
  // Pending and cancelled enrolments hold no seat, so their groups must not appear in `groupIds`.
  for (const status of ['pending', 'cancelled'] as const) await make.enrolment({ studentId, status });
  const lists = [
    (only?: { withSeats: true }) => api.students.listRecent({ limit: 1, ...only }),
    (only?: { withSeats: true }) => api.students.search(fullName, only),
  ];
  for (const list of lists) {
    const [plain] = await list();
    // Apart from `groupIds`, the answer must be the same with and without the option.
    expect(await list({ withSeats: true })).toEqual([{ ...plain, groupIds: [groupId] }]);
    expect(plain).not.toHaveProperty('groupIds');
  }
});

test('students who were ever in a group of a branch are on its list', async () => {
  const random = createRandom('branches');
  const branches = [];
  for (const name of ['Dokki', 'Maadi', 'Giza']) branches.push(await make.row(schema.branches, { name }));
  const wanderers = [];
  for (let i = 0; i < 12; i++) {
    const home = random.pick([null, ...branches]);
    const { id } = await make.student({ fullName: `Wanderer ${i}`, branchId: home?.id ?? null });
    // Collects the branches on whose list the student belongs: his home and that of every group he
    // was put in, even if the seat is cancelled later. Without a home the set starts empty, as
    // `new Set(null)` is allowed.
    const ofHis = new Set(home && [home.id]);
    for (let seats = random.int(0, 3); seats; seats--) {
      const branchId = random.pick(branches).id;
      const { id: groupId } = await make.group({ branchId });
      const seat = await api.subscriptions.create({ studentId: id, groupId });
      if (random.chance(0.5)) await api.subscriptions.updateStatus(seat.id, 'cancelled');
      ofHis.add(branchId);
    }
    wanderers.push({ id, ofHis });
  }
  for (const { id: branchId } of branches) {
    // A student with neither home nor group is on every list, because `asShown` includes those
    // without a branch. One without a home but with a seat in Dokki is on Dokki's list alone.
    const expected = wanderers.filter(({ ofHis }) => !ofHis.size || ofHis.has(branchId)).map(({ id }) => id);
    // The ids are sorted on both sides, so only membership is compared and not the order of either
    // list.
    const lists = [api.students.list, api.students.listRecent].map(async list =>
      (await list({ branchId, asShown: true, limit: 200 }))
        .filter(({ fullName }) => fullName.startsWith('Wanderer'))
        .map(({ id }) => id)
        .sort(),
    );
    expect(await Promise.all(lists)).toEqual([expected.sort(), expected.sort()]);
  }
});

test('the profile gathers enrolments by subject, those still attended first', async () => {
  const { id: studentId } = await make.student();
  const [algebra, physics] = [
    await make.subject({ name: 'Algebra' }),
    await make.subject({ name: 'Physics' }),
  ];
  const enrol = async (subjectId: string | null, status: 'active' | 'cancelled') =>
    make.enrolment({ studentId, status, groupId: (await make.group({ subjectId })).id });
  const current = await enrol(physics.id, 'active');
  await enrol(null, 'cancelled');
  await enrol(algebra.id, 'cancelled');
  await enrol(physics.id, 'cancelled');
  const { sessionId } = await checkIn(studentId);

  // Physics leads because one of its enrolments is active, although Algebra comes first by name;
  // the group without a subject ends up last as 'Unknown'. Within Physics the cancelled enrolment,
  // which was made later, precedes the active one. One active and three cancelled enrolments make
  // four, in three subjects of which one is active.
  expect(await api.students.getProfile(studentId)).toMatchObject({
    subjects: [
      {
        name: 'Physics',
        hasActive: true,
        enrollments: [{ status: 'cancelled' }, { subscriptionId: current.id }],
      },
      { name: 'Algebra', hasActive: false },
      { id: null, name: 'Unknown' },
    ],
    attendance: [{ sessionId }],
    stats: { totalSubjects: 3, activeSubjects: 1, totalEnrollments: 4, attendanceCount: 1 },
  });
  // The second student has no enrolment and gets no entry at all, rather than an empty list.
  expect(await api.students.listActiveEnrollments([studentId, (await make.student()).id])).toEqual({
    [studentId]: [
      { groupId: current.groupId, groupName: expect.any(String), branch: null, subjectName: 'Physics' },
    ],
  });
  expect(await api.students.listActiveEnrollments([])).toEqual({});
});

test('the former address hears of a change, with the new one masked; a failure is only logged', async () => {
  const { id } = await make.student({ email: 'nobody@Example.com' });
  const log = () =>
    query('select to_address, status from email_log where reference_id = $1 order by sent_at', [id]);
  // Three updates lead to one mail: the first address gets no notice, the second update changes
  // nothing, and the third replaces an address that is written to.
  await api.students.update(id, { email: 'old@family.test' });
  await api.students.update(id, { email: 'old@family.test' });
  await api.students.update(id, { email: 'newer@family.test' });
  // Polled, because the update may answer before the mail has gone out.
  await expect.poll(log).toEqual([{ to_address: 'old@family.test', status: 'sent' }]);
  // Only the first two letters of the new name are shown, so 'newer' reads 'ne***', while the
  // domain stays legible.
  expect(ground.mail.messages).toMatchObject([{ text: expect.stringContaining('ne***@family.test') }]);

  // The mail now fails, but the update must still succeed and the failure must reach the log.
  // Clearing the address counts as a change too.
  ground.mail.refuse('recipients');
  expect(await api.students.update(id, { email: null })).toMatchObject({ email: null });
  await expect.poll(log).toContainEqual({ to_address: 'newer@family.test', status: 'failed' });
});

test('in a university, the former address hears that the student’s own was changed', async () => {
  await becomeUniversity();
  const { id, fullName } = await make.student({ email: 'old@student.test' });
  await api.students.update(id, { email: 'new@student.test' });
  // Looks at the newest mail only, as the list may still hold those of earlier tests.
  await expect.poll(() => ground.mail.messages.at(-1)?.subject).toContain(`تم تغيير بريد ${fullName}`);
});

test('a student with check-ins is deleted only by force', async () => {
  const { studentId: id, groupId } = await make.enrolment();
  await checkIn(id);
  await checkIn(id);
  // The string 'true' does not count as force, so the call is refused and tells how many check-ins
  // stand in the way.
  await expect(host.call('students.delete', { id, force: 'true' })).rejects.toMatchObject({
    code: 'STUDENT_HAS_ATTENDANCE',
    details: { attendanceCount: 2 },
  });
  expect(await api.students.delete(id, { force: true })).toEqual({ ok: true, attendanceDeleted: 2 });
  expect(await api.students.get(id)).toBeNull();
  // The enrolment goes with the student, so the group is left empty.
  expect(await api.subscriptions.listByGroup(groupId)).toEqual([]);
});

test('a check-in at the very moment of the deletion is counted, and goes with the student by force', async () => {
  const session = await makeSession();
  // Holds a check-in uncommitted while the deletion runs, then commits it. A deletion that did not
  // wait for it would count no check-ins and miss this one.
  const race = async (force: boolean) => {
    const { id } = await make.student();
    const { outcome } = await asOneTransaction(ground.database.url, async door => {
      const insert =
        'insert into attendance_checkins (tenant_id, session_id, student_id) values ($1, $2, $3)';
      await door.query(insert, [ALPHA, session.id, id]);
      // Not awaited, because the deletion cannot finish before this transaction ends.
      const outcome = api.students.delete(id, { force }).catch(error => error.code);
      // Continues only once a query is waiting in the database, so the deletion has met the open
      // transaction before it commits.
      await expect.poll(ground.database.countWaiting).toBe(1);
      // Wrapped in an object, because an async function that returns a bare promise waits for it,
      // and the transaction would then never come to its end.
      return { outcome };
    });
    return outcome;
  };
  expect(await race(false)).toBe('STUDENT_HAS_ATTENDANCE');
  expect(await race(true)).toEqual({ ok: true, attendanceDeleted: 1 });
});

test('of two desks that delete a student one does, also while he is promoted', async () => {
  const { id: tierId } = await make.row(schema.membershipTiers, { name: 'Gold', rank: 1 });
  ground.database.delay(5);
  for (let round = 0; round < 5; round++) {
    const { id } = await make.student();
    await api.memberships.assignTier({ studentId: id, tierId });
    // Settled rather than awaited together, since one deletion is bound to fail and the test needs
    // all three outcomes.
    const [first, second, cancelled] = await Promise.allSettled([
      api.students.delete(id),
      api.students.delete(id),
      api.memberships.cancelMembership({ studentId: id }),
    ]);
    // Which desk wins is left open; the other must hear that the student was not found.
    expect([first, second].filter(({ status }) => status === 'fulfilled')).toHaveLength(1);
    expect([first, second]).toContainEqual({
      status: 'rejected',
      reason: expect.objectContaining({ message: 'Student not found' }),
    });
    // The cancellation may come before or after the deletion. If it comes too late, it must name
    // the missing student and not fail with an error of the database.
    if (cancelled.status === 'rejected')
      expect(cancelled.reason).toMatchObject({ message: 'Student not found' });
  }
});

test("another centre's student is neither found nor reached", async () => {
  const { id, phone } = await make.student({ tenantId: BETA, fullName: 'Stranger' });
  // With an enrolment there is something to find in the other centre, so the empty answers below
  // come from keeping the centres apart.
  await make.enrolment({ tenantId: BETA, studentId: id });
  const { students } = (await hostOf('owner@alpha.test')).api;
  expect(await students.search('Stranger')).toEqual([]);
  expect(await students.checkDuplicate({ phone })).toEqual({ matches: [] });
  expect(await students.listActiveEnrollments([id])).toEqual({});
  // Searches answer with nothing, while calls that name the student by id are refused outright.
  // `update` is wrapped because it needs a patch besides the id that the loop passes.
  for (const call of [
    students.get,
    students.getProfile,
    students.delete,
    () => students.update(id, { notes: '' }),
  ]) {
    await expect(call(id)).rejects.toMatchObject({ message: 'Student does not belong to your tenant' });
  }
});
