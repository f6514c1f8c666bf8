/*
 * Gives students seats in groups and turns each seat into an enrolment. A seat is reserved as soon
 * as a group is found, then the enrolment's fate is drawn and its row is collected in memory. The
 * rows are stored together at the end. Students, groups, subjects and semesters must have been
 * added before.
 */
import { randomUUID } from 'node:crypto';
import { addDays, toDay } from '../../common/day.ts';
import { schema } from '../../db/client.ts';
import type { Group, Semester, Student } from '../../db/schema/academic.ts';
import { ALPHABET } from '../../host/lib/enrolment/attendance-code.ts';
import { instantOn, type NewRow, type Sample } from './context.ts';
import { withoutRepeats } from './random.ts';

const TRANSFER_REASONS = ['الميعاد بيتعارض مع المدرسة', 'بناءً على طلب ولي الأمر', null];

type Enrolment = NewRow<typeof schema.subscriptions>;

/** Most are active. Some are pending, cancelled or transferred, and those of past semesters have ended. */
export async function addEnrolments(sample: Sample) {
  const { add, rows, random, sizes, today } = sample;
  const { semesterOf, findGroup } = seating(sample);
  const drawCode = withoutRepeats(() => random.text(ALPHABET, 6));
  const enrolments: Enrolment[] = [];

  function enrol(student: Student, group: Group, startDate: string, values?: Partial<Enrolment>) {
    const id = randomUUID();
    // Many students who start on the first day booked in the weeks before.
    const isEarly = startDate === semesterOf(group).startDate && enrolments.length % 3 > 0;
    // The number of enrolments so far spreads the bookings without random numbers: an early one
    // after 50 others is booked 50 % 47 = 3 days before the start.
    const bookedOn = addDays(startDate, isEarly ? -(enrolments.length % 47) : 0);
    // Between 5 and 484 minutes before 20:00. After 10 enrolments it is 5 + 370 = 375 minutes, so
    // 13:45.
    const bookedAt = +instantOn(bookedOn, '20:00') - (5 + ((enrolments.length * 37) % 480)) * 60_000;
    // Never earlier than the student's own record.
    const createdAt = new Date(Math.max(bookedAt, +student.createdAt));
    const attendanceCode = drawCode();
    // The id is drawn here rather than by the database, so that a transfer can refer to the
    // enrolment it replaces before either is stored. The given values come last and win over the
    // defaults.
    enrolments.push({
      id,
      studentId: student.id,
      groupId: group.id,
      startDate,
      attendanceCode,
      createdAt,
      ...values,
    });
    return id;
  }

  // Decides how an enrolment went. In a semester that hasn't ended, about 3 of 100 are pending,
  // 91% of the other 97, about 88, are active, and the remaining 9 or so have left.
  function join(student: Student, group: Group) {
    const { startDate, endDate } = semesterOf(group);
    // The later of the two days, since these strings sort by date.
    const first = [startDate, cameOn(student)].sort()[1] as string;
    if (endDate < today) return enrol(student, group, first, { status: 'cancelled', endDate });
    const start = random.chance(0.75) ? first : random.day(first, today);
    if (random.chance(0.03)) return enrol(student, group, random.day(start, today), { status: 'pending' });
    if (random.chance(0.91)) return enrol(student, group, start);

    const left = random.day(start, today);
    // The new group has the same subject and semester. Its enrolment starts on the day the old one
    // ends and points back to it.
    const next = random.chance(0.5) ? findGroup(student, group) : undefined;
    const transferReason = next && random.pick(TRANSFER_REASONS);
    const ended = enrol(student, group, start, { status: 'cancelled', endDate: left, transferReason });
    return next && enrol(student, next, left, { transferredFromSubscriptionId: ended });
  }

  // In rounds, so that nearly every student gets a group before any gets three.
  for (const student of [1, 2, 3, 4, 5].flatMap(() => random.shuffle(rows(schema.students)))) {
    // Once the target is reached, the remaining turns do nothing. A transfer adds two rows, so the
    // total can end one above the target.
    const group = enrolments.length < sizes.enrolments && findGroup(student);
    if (group) join(student, group);
  }
  await add(schema.subscriptions, enrolments);
}

const cameOn = (student: Student) => toDay(student.createdAt.getTime());

/** Finds groups with a free seat for the student's grade and gender, without two of one subject or at the same time. */
function seating({ rows, random }: Sample) {
  const semesters = new Map(rows(schema.semesters).map(semester => [semester.id, semester]));
  const semesterOf = (group: Group) => semesters.get(group.semesterId ?? '') as Semester;
  const levels = new Map(rows(schema.subjects).map(({ id, level }) => [id, level]));
  const offered = Map.groupBy(rows(schema.groups), group => levels.get(group.subjectId ?? ''));
  // Each group found takes a seat, even if the enrolment turns out pending or cancelled, so active
  // ones can't exceed the capacity. The keys are the row objects themselves, so copies of a group
  // wouldn't be found.
  const seatsLeft = new Map(rows(schema.groups).map(group => [group, group.capacity]));
  const joined = new Map<Student, Group[]>();
  const hourOf = ({ scheduleJson }: Group) => `${scheduleJson?.days} ${scheduleJson?.start_time}`;

  function findGroup(student: Student, leaving?: Group) {
    const own = joined.get(student) ?? [];
    // Groups in different semesters never collide.
    const collide = (a: Group, b: Group) =>
      a.semesterId === b.semesterId && (a.subjectId === b.subjectId || hourOf(a) === hourOf(b));
    // A group with 0 seats left is dropped, because 0 counts as false. The group being left is
    // exempt from the collision check, since its replacement has the same subject, but it can't be
    // chosen again itself.
    const open = random
      .shuffle(offered.get(student.grade) ?? [])
      .filter(
        group =>
          seatsLeft.get(group) &&
          (group.gender === 'mixed' || group.gender === student.gender) &&
          cameOn(student) <= semesterOf(group).endDate &&
          (!leaving || (group.subjectId === leaving.subjectId && group.semesterId === leaving.semesterId)) &&
          !own.some(other => other === group || (other !== leaving && collide(other, group))),
      );
    // Prefers a group at the student's own branch and otherwise takes the first of the shuffled
    // ones.
    const group = open.find(({ branchId }) => branchId === student.branchId) ?? open[0];
    if (!group) return undefined;
    seatsLeft.set(group, (seatsLeft.get(group) ?? 0) - 1);
    joined.set(student, [...own, group]);
    return group;
  }

  return { semesterOf, findGroup };
}
