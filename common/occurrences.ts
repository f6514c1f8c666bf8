import type { DeliveryMode, LessonScheduleOverride as Override } from '../db/schema/index.ts';
import { addDays, parseDay } from './day.ts';
import {
  minutesToTime,
  type ScheduledGroup,
  timeToMinutes,
  type WeeklyLesson,
  weekdayOf,
  weeklyLessons,
} from './schedule.ts';

/* Lessons aren't stored: they are calculated from the groups' weekly schedules and the overrides in force. */

export interface CalendarGroup extends ScheduledGroup {
  id: string;
  name: string;
  teacher?: { id: string; name: string } | null;
  subject?: { name: string } | null;
  semester?: { startDate: string | null; endDate: string | null } | null;
}

interface Slot {
  date: string;
  startTime: string;
  endTime: string;
}

export interface Occurrence {
  groupId: string;
  groupName: string;
  teacherId: string | null;
  teacherName: string | null;
  subjectName: string | null;
  location: string | null;
  deliveryMode: DeliveryMode;
  /** This lesson's own link, else its weekday's, else the group's. */
  meetingUrl: string | null;
  /** The day on which the calendar shows it: for a `rescheduled_target`, the new one. */
  originalDate: string;
  originalStartTime: string;
  originalEndTime: string;
  status: 'scheduled' | 'cancelled' | 'rescheduled' | 'rescheduled_target';
  override: Override | null;
  rescheduledTo: Slot | null;
}

/** What the calendar shows from one day to another, both included. `overrides` are those in force. */
export function findOccurrences(
  from: string,
  to: string,
  groups: CalendarGroup[],
  overrides: Override[],
): Occurrence[] {
  if (parseDay(from) !== from || parseDay(to) !== to) return [];
  const inRange = (day?: string | null) => !!day && from <= day && day <= to;
  const days: string[] = [];
  for (let day = from; day <= to; day = addDays(day, 1)) days.push(day);
  const overridesOf = Map.groupBy(overrides, override => override.groupId);

  return groups.flatMap(group => {
    const lessonOf = scheduleOf(group);
    const own = (overridesOf.get(group.id) ?? []).filter(
      // Not a single move to what has become the group's weekly day and hour: that lesson would show twice.
      ({ originalDate, newDate, newStartTime }) =>
        lessonOf(originalDate) || !newDate || lessonOf(newDate)?.startTime !== newStartTime,
    );
    const left = own.filter(({ newDate }) => inRange(newDate)).map(({ originalDate }) => originalDate);
    return occurrencesDue(group, [...new Set([...days, ...left])].sort(), own).filter(({ originalDate }) =>
      inRange(originalDate),
    );
  });
}

/**
 * The lessons that were due on these days, with where they were moved to. A moved lesson stays at its new time even if
 * the group no longer meets on the old day.
 */
export function occurrencesDue(group: CalendarGroup, days: string[], overrides: Override[]): Occurrence[] {
  const lessonOf = scheduleOf(group);
  const changesOf = Map.groupBy(overrides, ({ originalDate }) => originalDate);
  return days.flatMap(day => {
    const changes = changesOf.get(day) ?? [];
    const lesson = lessonOf(day);
    const change = lesson && changeOf(lesson, changes);
    const others = changes.filter(other => isMove(other) && other !== change);
    return [
      ...(lesson ? occurrencesOf(group, day, lesson, change ?? null) : []),
      ...others.flatMap(move => occurrencesOf(group, day, formerLesson(group, move), move).slice(1)),
    ];
  });
}

function scheduleOf(group: CalendarGroup) {
  const { scheduleJson, semester } = group;
  const hasTimes = scheduleJson?.start_time && scheduleJson.end_time;
  const weekly = new Map(hasTimes ? weeklyLessons(group).map(lesson => [lesson.weekday, lesson]) : []);
  return (day: string) => {
    const inSemester = (semester?.startDate ?? day) <= day && day <= (semester?.endDate ?? day);
    return inSemester ? weekly.get(weekdayOf(day)) : undefined;
  };
}

const isMove = ({ action }: Override) => action === 'rescheduled';

/**
 * Which of a day's overrides applies to its lesson. After the group's hours have changed, an old cancellation or link
 * no longer does, but a move still does.
 */
export function changeOf({ startTime }: Pick<WeeklyLesson, 'startTime'>, changes: Override[]) {
  const own = changes.findLast(({ originalStartTime }) => originalStartTime === startTime);
  return own && own.action !== 'meta' ? own : (changes.find(isMove) ?? own);
}

function formerLesson(group: CalendarGroup, override: Override): WeeklyLesson {
  const { scheduleJson, deliveryMode = 'offline', meetingUrl = null } = group;
  const { originalDate, originalStartTime: startTime, originalEndTime } = override;
  const endTime = originalEndTime ?? scheduleJson?.end_time ?? startTime;
  const location = scheduleJson?.location ?? null;
  return { weekday: weekdayOf(originalDate), startTime, endTime, deliveryMode, location, meetingUrl };
}

/** A moved lesson shows twice: where it was due, and where it takes place. */
function occurrencesOf(
  group: CalendarGroup,
  day: string,
  lesson: WeeklyLesson,
  override: Override | null,
): Occurrence[] {
  const action = override?.action;
  const moved = override && isMove(override) ? newSlot(override, lesson) : null;
  const due: Occurrence = {
    groupId: group.id,
    groupName: group.name,
    teacherId: group.teacher?.id ?? null,
    teacherName: group.teacher?.name ?? null,
    subjectName: group.subject?.name ?? null,
    location: lesson.location,
    deliveryMode: lesson.deliveryMode,
    meetingUrl: override?.meetingUrlOverride || lesson.meetingUrl,
    originalDate: day,
    originalStartTime: lesson.startTime,
    originalEndTime: lesson.endTime,
    status: action === 'cancelled' || action === 'rescheduled' ? action : 'scheduled',
    override,
    rescheduledTo: moved,
  };
  if (!moved) return [due];
  return [
    due,
    {
      ...due,
      status: 'rescheduled_target',
      originalDate: moved.date,
      originalStartTime: moved.startTime,
      originalEndTime: moved.endTime,
    },
  ];
}

/** If no end was given, the lesson ends at its usual time, or lasts as long as usual if that is before its new start. */
function newSlot({ newDate, newStartTime, newEndTime }: Override, usual: WeeklyLesson): Slot | null {
  if (!newDate || !newStartTime) return null;
  const length = minutesOf(usual.endTime) - minutesOf(usual.startTime);
  const usualEnd =
    usual.endTime > newStartTime ? usual.endTime : minutesToTime(minutesOf(newStartTime) + length);
  return { date: newDate, startTime: newStartTime, endTime: newEndTime || usualEnd };
}

const minutesOf = (time: string) => timeToMinutes(time) || 0;

/** The host identifies a lesson by the time at which it was due, even after it was moved. */
export function scheduledSlot(occurrence: Occurrence) {
  const { groupId, originalDate, originalStartTime, originalEndTime } = occurrence.override ?? occurrence;
  return { groupId, originalDate, originalStartTime, originalEndTime };
}
