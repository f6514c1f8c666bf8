/*
 * Draws the groups of the centre, with teacher, subject, semester, timetable and way of teaching,
 * and stores them in one call. It reads semesters, links between subjects and teachers, subjects
 * and branches, which must be there first. Teachers take their slots from a shuffled list of their
 * own, and rooms are numbered within a slot. `delivery` then turns the slot into the columns that
 * the chosen mode needs.
 */
import { addDays } from '../../common/day.ts';
import { weekdayKey } from '../../common/schedule.ts';
import { schema } from '../../db/client.ts';
import type { DeliveryMode, GroupSchedule, Semester, Weekday } from '../../db/schema/academic.ts';
import { instantOn, type NewRow, type Sample } from './context.ts';

type NewGroup = NewRow<typeof schema.groups>;

/**
 * Start hours on the 24-hour clock, with two digits because no zero is put in front. Lessons last
 * 90 minutes, so hours for the same day must be at least two apart: 14 gives 14:00 to 15:30, and a
 * name that ends in 2.
 */
const DAYS: [name: string, days: Weekday[], hours: number[]][] = [
  ['سبت وثلاثاء', ['Saturday', 'Tuesday'], [14, 16, 18, 20]],
  ['أحد وأربعاء', ['Sunday', 'Wednesday'], [14, 16, 18, 20]],
  ['اثنين وخميس', ['Monday', 'Thursday'], [14, 16, 18, 20]],
  ['جمعة', ['Friday'], [10, 15]],
];

/** Without overlaps. */
const SLOTS = DAYS.flatMap(([name, days, hours]) =>
  hours.map(hour => ({
    name: `${name} ${hour % 12}`,
    days,
    start_time: `${hour}:00`,
    end_time: `${hour + 1}:30`,
  })),
);

/** Three quarters are in this semester, the others in the two before. No teacher or room is used twice at a time. */
export async function addGroups({ add, rows, random, sizes, today }: Sample) {
  // Semesters are chosen by their place from the end, which counts on `rows` giving them from
  // oldest to newest and on at least three having begun.
  const begun = rows(schema.semesters).filter(({ startDate }) => startDate <= today);
  const links = rows(schema.subjectTeachers);
  // `pop` below uses up a slot for its teacher. There are 14 slots, so a teacher can't have more
  // than 14 groups: the next `pop` would give undefined, and taking that apart throws.
  const freeSlots = new Map(links.map(({ teacherId }) => [teacherId, random.shuffle(SLOTS)]));
  // Keyed by the slot object itself. This works because `shuffle` puts the same objects into each
  // teacher's list, so the second group in a slot gets room 2.
  const roomsTaken = new Map<object, number>();
  // The average enrolment rounded up to a multiple of 5: 230 enrolments in 10 groups make 23, so
  // 25.
  const usualSize = Math.ceil(sizes.enrolments / sizes.groups / 5) * 5;

  const groups = Array.from({ length: sizes.groups }, (_, i): NewGroup => {
    const { teacherId, subjectId } = links[i % links.length] as (typeof links)[number];
    const slot = freeSlots.get(teacherId)?.pop() as (typeof SLOTS)[number];
    const room = (roomsTaken.get(slot) ?? 0) + 1;
    roomsTaken.set(slot, room);
    const { name, ...times } = slot;
    const isCurrent = i < sizes.groups * 0.75;
    // Of 20 groups, 0 to 14 are current. Group 15 goes two semesters back, group 16 one.
    const semester = begun.at(isCurrent ? -1 : -2 - (i % 2)) as Semester;
    // Hybrid needs a second day, so a group with a Friday slot stays offline.
    const mode = i % 11 === 5 ? 'online' : i % 11 === 9 && times.days.length > 1 ? 'hybrid' : 'offline';
    return {
      name: `${rows(schema.subjects).find(({ id }) => id === subjectId)?.name} - ${name}`,
      teacherId,
      subjectId,
      semesterId: semester.id,
      branchId: rows(schema.branches)[random.chance(0.65) ? 0 : 1]?.id,
      capacity: usualSize + random.pick([0, 5, 5, 10]),
      gender: i % 13 === 7 ? 'female' : i % 13 === 12 ? 'male' : 'mixed',
      monthlyFeeEgp: random.int(5, 12) * 50,
      createdAt: instantOn(addDays(semester.startDate, -10)),
      ...delivery(mode, { ...times, location: `قاعة ${room}` }, `https://meet.example/alpha-${100 + i}`),
      ...(!isCurrent && { status: 'inactive', archivedAt: instantOn(semester.endDate) }),
    };
  });
  await add(schema.groups, groups);
}

/** A hybrid group meets in its room on its first day, and online on its second. */
function delivery(
  deliveryMode: DeliveryMode,
  schedule: GroupSchedule,
  meetingUrl: string,
): Partial<NewGroup> {
  if (deliveryMode === 'offline') return { scheduleJson: schedule };
  const meeting = { deliveryMode, meetingProvider: 'manual' as const, meetingUrl };
  if (deliveryMode === 'online') return { ...meeting, scheduleJson: { ...schedule, location: null } };
  const { days, start_time, end_time, location } = schedule;
  const places = [
    { mode: 'offline', location, meeting_url: null },
    { mode: 'online', location: null, meeting_url: meetingUrl },
  ];
  // Days and places are matched by position: of Saturday and Tuesday, Saturday gets the room and
  // Tuesday the link.
  const perDay = days.map((day, i) => [weekdayKey(day), { start_time, end_time, ...places[i] }]);
  return { ...meeting, scheduleJson: schedule, hybridDaySettings: Object.fromEntries(perDay) };
}
