/*
 * Works out which lessons each group has held, chooses those that had a roll call, and stores a
 * session for each with check-ins for a random part of its students. The semesters, groups,
 * subscriptions and lesson overrides must have been added before. Session ids are drawn in memory,
 * so that the check-ins can refer to them.
 */
import { randomUUID } from 'node:crypto';
import { addDays } from '../../common/day.ts';
import { lessonOn } from '../../common/schedule.ts';
import { schema } from '../../db/client.ts';
import type { Group, Semester } from '../../db/schema/academic.ts';
import { instantOn, type NewRow, type Sample } from './context.ts';

type RollCall = ReturnType<typeof heldLessons>[number];

const USUAL_TURNOUT = 0.86;
/**
 * The number of newest sessions that get no closing time.
 */
const STILL_OPEN = 2;
const MINUTE_MS = 60_000;

/** Every lesson of the last month has a roll call. For earlier lessons it depends on the sample's size. */
export async function addAttendance(sample: Sample) {
  const { add, rows, random, sizes, today } = sample;
  const lessons = rows(schema.groups).flatMap(group => heldLessons(sample, group));
  const isRecent = ({ day }: RollCall) => day > addDays(today, -30);
  const turnout = (some: RollCall[]) => some.flatMap(({ studentIds }) => studentIds).length * USUAL_TURNOUT;
  const recent = lessons.filter(isRecent);
  const earlier = lessons.filter(lesson => !isRecent(lesson));
  // The chance that brings the expected check-ins to the target. If the target is 5000 and recent
  // lessons yield 1000 and earlier ones 8000, it is 4000 / 8000 = 0.5.
  const share = (sizes.checkins - turnout(recent)) / turnout(earlier);
  // Newest first, because the indexes below decide which sessions stay open.
  const called = [...recent, ...earlier.filter(() => random.chance(share))].sort(
    (a, b) => +b.startedAt - +a.startedAt,
  );

  await add(
    schema.attendanceSessions,
    called.map(({ id, group, startedAt, endsAt }, i) => ({
      id,
      groupId: group.id,
      method: group.deliveryMode === 'offline' ? ('both' as const) : ('manual' as const),
      startedAt,
      createdAt: startedAt,
      ...(i >= STILL_OPEN && { status: 'closed' as const, closedAt: endsAt }),
      // Only a few, because teachers aren't paid for archived sessions.
      archivedAt: i % 40 === 39 ? endsAt : null,
    })),
  );
  await add(
    schema.attendanceCheckins,
    called.flatMap(lesson => checkinsOf(sample, lesson)),
  );
}

/** Lessons that have begun and have students, without cancelled and moved ones. */
function heldLessons({ rows, today }: Sample, group: Group) {
  const { startDate, endDate } = rows(schema.semesters).find(({ id }) => id === group.semesterId) as Semester;
  // Cancelled enrolments count too, up to their end date.
  const enrolments = rows(schema.subscriptions).filter(
    ({ groupId, status }) => groupId === group.id && status !== 'pending',
  );
  const calledOff = rows(schema.lessonScheduleOverrides)
    .filter(({ groupId, action }) => groupId === group.id && action !== 'meta')
    .map(({ originalDate }) => originalDate);

  const held = [];
  // Days are YYYY-MM-DD strings, so comparing them as text gives the order of dates.
  for (let day = startDate; day <= endDate && day <= today; day = addDays(day, 1)) {
    const lesson = calledOff.includes(day) ? null : lessonOn(group, day);
    if (!lesson) continue;
    // Not made with instantOn, which would turn a future start into the current time and hide it
    // from the check below.
    const startedAt = new Date(`${day}T${lesson.startTime}`);
    // A missing start or end date is replaced by the day itself and so sets no limit.
    const studentIds = enrolments
      .filter(({ startDate, endDate }) => (startDate ?? day) <= day && day <= (endDate ?? day))
      .map(({ studentId }) => studentId);
    if (+startedAt > Date.now() || !studentIds.length) continue;
    held.push({
      id: randomUUID(),
      group,
      day,
      startedAt,
      endsAt: instantOn(day, lesson.endTime),
      studentIds,
    });
  }
  return held;
}

function checkinsOf({ random }: Sample, { id: sessionId, group, startedAt, endsAt, studentIds }: RollCall) {
  // Drawn once for each lesson, so that whole lessons are fuller or emptier than others.
  const turnout = USUAL_TURNOUT + random.int(-10, 10) / 100;
  return studentIds
    .filter(() => random.chance(turnout))
    .map((studentId): NewRow<typeof schema.attendanceCheckins> => {
      // Up to 15 minutes after the start, but never after the end, even if the lesson is shorter
      // than that or endsAt was capped at the current time.
      const checkedInAt = new Date(Math.min(+startedAt + random.int(0, 15 * MINUTE_MS), +endsAt));
      const method =
        group.deliveryMode === 'offline' ? random.pick(['qr', 'qr', 'code', 'manual'] as const) : 'manual';
      return { sessionId, studentId, method, checkedInAt, createdAt: checkedInAt };
    });
}
