import { afterEach, expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { BETA, startCentre } from '../../tests/support/centre.ts';

const { api, make, query } = await startCentre();

afterEach(() => query('delete from groups; delete from subjects'));

test('a list of teachers replaces the links, none leaves them, and a stranger undoes the whole change', async () => {
  const [first, second, stranger] = await Promise.all([
    make.teacher(),
    make.teacher(),
    make.teacher({ tenantId: BETA }),
  ]);
  const { id, ...created } = await api.subjects.create({ name: 'جبر', level: '', teacherIds: [first.id] });
  expect(created).toMatchObject({
    level: null,
    status: 'active',
    groupsCount: 0,
    assignedTeachers: [{ id: first.id }],
  });

  await api.subjects.update(id, {}, [second.id]);
  await api.subjects.update(id, { courseCode: 'M1' });
  await expect(api.subjects.update(id, { name: 'هندسة' }, [stranger.id])).rejects.toThrow(
    'Teacher not found',
  );
  await expect(api.subjects.create({ name: 'هندسة', teacherIds: [stranger.id] })).rejects.toThrow(
    'Teacher not found',
  );
  expect(await api.subjects.list()).toMatchObject([
    { name: 'جبر', courseCode: 'M1', assignedTeachers: [{ id: second.id }] },
  ]);

  expect((await api.subjects.update(id, {}, [])).assignedTeachers).toEqual([]);
});

test('a subject with a group, even an archived one, is not switched off but may be archived, and comes back inactive', async () => {
  const { id } = await make.subject();
  await make.group({ subjectId: id, status: 'inactive' });
  await expect(api.subjects.setStatus(id, 'inactive')).rejects.toThrow(
    'Cannot deactivate: subject has groups',
  );

  await api.subjects.archive(id);
  expect(await api.subjects.list()).toEqual([]);
  expect(await api.subjects.listArchived()).toMatchObject([{ id, groupsCount: 1 }]);
  expect(await api.subjects.restore(id)).toMatchObject({ status: 'inactive' });
});

test('families are offered the active groups of active subjects, under their teachers', async () => {
  const [algebra, closed] = await Promise.all([make.subject(), make.subject({ status: 'inactive' })]);
  const [adel, basma] = await Promise.all([
    make.teacher({ name: 'Adel', active: false }),
    make.teacher({ name: 'Basma' }),
  ]);
  const subjectId = algebra.id;
  await make.group({ name: 'C', subjectId, teacherId: basma.id });
  await make.group({ name: 'B', subjectId, teacherId: adel.id });
  await make.group({ name: 'A', subjectId, teacherId: basma.id });
  await make.group({ name: 'D', subjectId, teacherId: null });
  await make.group({ subjectId, status: 'inactive' });
  await make.group({ subjectId: closed.id });
  await make.group({ tenantId: BETA });

  const named = (...names: string[]) => names.map(name => ({ name }));
  expect(await api.subjects.listPublic()).toEqual([{ id: subjectId, name: algebra.name, level: null }]);
  expect(await api.subjects.listGroupsPublic(subjectId)).toMatchObject(named('A', 'B', 'C', 'D'));
  expect(await api.subjects.listGroupsPublic('')).toEqual([]);
  expect(await api.subjects.listPublicTree()).toMatchObject([
    { teacher: { name: 'Adel' }, subjects: [{ groups: named('B') }] },
    { teacher: { name: 'Basma' }, subjects: [{ groups: named('A', 'C') }] },
  ]);

  const [[plain], [told]] = await Promise.all([
    api.subjects.listPublicTree(),
    api.subjects.listPublicTree({ asShown: true }),
  ]);
  expect(told?.subjects).toMatchObject([
    { subject: { level: null, courseCode: null }, groups: [{ semester: { endDate: expect.any(String) } }] },
  ]);
  expect(JSON.stringify(plain)).not.toMatch(/level|courseCode|semester/);

  await query('update groups set archived_for_vertical_switch_at = now() where teacher_id = $1', [basma.id]);
  expect(await api.subjects.listPublicTree()).toHaveLength(2);
  expect(await api.subjects.listPublicTree({ asShown: true })).toMatchObject([{ teacher: { name: 'Adel' } }]);
});

test('a family is offered only groups with a seat, or with one for members', async () => {
  const taught = { teacherId: (await make.teacher()).id, subjectId: (await make.subject()).id };
  const fill = async (name: string, capacity: number, taken: number) => {
    const { id: groupId } = await make.group({ ...taught, name, capacity });
    for (let i = 0; i < taken; i++) await make.enrolment({ groupId });
  };
  await fill('A free', 2, 1);
  await fill('B full', 1, 1);
  await fill('C more than full', 1, 2);
  await fill('D without limit', 0, 1);
  const offered = async () => {
    const [offer] = await api.subjects.listPublicTree({ asShown: true });
    return offer?.subjects[0]?.groups.map(({ name, membersOnly }) => name + (membersOnly ? ', members' : ''));
  };
  expect(await offered()).toEqual(['A free', 'D without limit']);

  const tier = { name: 'Gold', rank: 1, priorityBooking: true, priorityBookingExtraSeats: 1 };
  const { id: tierId } = await make.row(schema.membershipTiers, tier);
  await make.row(schema.studentMemberships, { studentId: (await make.student()).id, tierId });
  expect(await offered()).toEqual(['A free', 'B full, members', 'D without limit']);
  await query(`update student_memberships set expires_at = now() - interval '1 day'`);
  expect(await offered()).toEqual(['A free', 'D without limit']);

  await query(`update semesters set end_date = current_date - 2 where id =
    (select semester_id from groups where name = 'A free')`);
  expect(await offered()).toEqual(['D without limit']);
});

test('a family reads the hours and the room of each day, and no meeting link', async () => {
  const on = (start_time: string, end_time: string, mode: 'offline' | 'online' = 'offline') =>
    ({ mode, start_time, end_time, location: null, meeting_url: 'https://meet.test/1' }) as const;
  const { subjectId } = await make.group({
    deliveryMode: 'hybrid',
    scheduleJson: {
      days: ['Sunday', 'Monday', 'Tuesday', 'Friday'],
      start_time: '10:00',
      end_time: '16:00',
      location: 'قاعة 1',
    },
    hybridDaySettings: {
      sunday: on('10:00', '12:00'),
      monday: on('10:00', '12:00', 'online'),
      tuesday: on('14:00', '16:00'),
      friday: on('10:00', '12:00'),
    },
  });
  const groups = await api.subjects.listGroupsPublic(subjectId ?? '');
  expect(groups).toMatchObject([
    {
      hours: [
        { days: ['Sunday', 'Friday'], hours: '10:00–12:00', location: 'قاعة 1' },
        { days: ['Monday'], hours: '10:00–12:00', location: null },
        { days: ['Tuesday'], hours: '14:00–16:00', location: 'قاعة 1' },
      ],
    },
  ]);
  const offer = await api.subjects.listPublicTree({ asShown: true });
  const offered = offer.flatMap(({ subjects }) => subjects.flatMap(({ groups }) => groups));
  expect(offered.find(({ id }) => id === groups[0]?.id)?.hours.map(({ isOnline }) => isOnline)).toEqual([
    false,
    true,
    false,
  ]);
  expect(JSON.stringify([groups, offer])).not.toContain('meet.test');
});
