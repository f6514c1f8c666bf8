import { addDays, parseDay } from '../../../common/day.ts';
import {
  type ScheduledGroup,
  timeToMinutes,
  type WeeklyLesson,
  weekdayOf,
  weeklyLessons,
} from '../../../common/schedule.ts';
import type { DeliveryMode, LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { hashString } from '../../shell/display/text-hash.ts';

/* Lessons have no rows: they follow from the groups' weekly schedules and the overrides in force. */

export interface CalendarGroup extends ScheduledGroup {
  id: string;
  name: string;
  teacher?: { id: string; name: string } | null;
  subject?: { name: string } | null;
  semester?: { startDate: string | null; endDate: string | null } | null;
  occupancyCount?: number;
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
  /** The lesson's own, else its weekday's or the group's. */
  meetingUrl: string | null;
  /** Where the calendar shows it: on a `rescheduled_target` that is the new slot. */
  originalDate: string;
  originalStartTime: string;
  originalEndTime: string;
  hasStudents: boolean;
  status: 'scheduled' | 'cancelled' | 'rescheduled' | 'rescheduled_target';
  override: Override | null;
  rescheduledTo: Slot | null;
}

export interface LessonEvent {
  id: string;
  title: string;
  start: string;
  end: string;
  classNames: string[];
  occurrence: Occurrence;
}

/** The events of the days `from` to `to`, both included: by group, then by the day that the lesson was due. */
export function expandLessonOccurrences(
  from: string,
  to: string,
  groups: CalendarGroup[],
  overrides: Override[],
): LessonEvent[] {
  if (parseDay(from) !== from || parseDay(to) !== to) return [];
  const inRange = (day?: string | null) => !!day && from <= day && day <= to;
  const days: string[] = [];
  for (let day = from; day <= to; day = addDays(day, 1)) days.push(day);
  const overridesOf = Map.groupBy(overrides, override => override.groupId);

  return groups.flatMap(group => {
    const own = overridesOf.get(group.id) ?? [];
    const movedIn = own.filter(({ newDate }) => inRange(newDate));
    const due = lessonsOn(
      group,
      [...new Set([...days, ...movedIn.map(({ originalDate }) => originalDate)])].sort(),
    );
    const isOf = ({ day, lesson }: DueLesson, { originalDate, originalStartTime }: Override) =>
      originalDate === day && originalStartTime === lesson.startTime;
    const left = movedIn.filter(
      override => override.notificationSentAt && !due.some(lesson => isOf(lesson, override)),
    );
    return [
      ...due.flatMap(lesson => {
        const override = own.findLast(override => isOf(lesson, override));
        return eventsOf(occurrenceOf(group, lesson, override ?? null));
      }),
      ...left.flatMap(override =>
        eventsOf(occurrenceOf(group, formerLesson(group, override), override)).slice(1),
      ),
    ].filter(({ occurrence }) => inRange(occurrence.originalDate));
  });
}

interface DueLesson {
  day: string;
  lesson: WeeklyLesson;
}

/** Families await a moved lesson at its new time, also when the group no longer meets on the day that it left. */
function formerLesson(group: CalendarGroup, override: Override): DueLesson {
  const { scheduleJson, deliveryMode = 'offline', meetingUrl = null } = group;
  const { originalDate: day, originalStartTime: startTime, originalEndTime } = override;
  const endTime = originalEndTime ?? scheduleJson?.end_time ?? startTime;
  const location = scheduleJson?.location ?? null;
  return { day, lesson: { weekday: weekdayOf(day), startTime, endTime, deliveryMode, location, meetingUrl } };
}

function lessonsOn(group: CalendarGroup, days: string[]): DueLesson[] {
  const { scheduleJson, semester } = group;
  if (!scheduleJson?.start_time || !scheduleJson.end_time) return [];
  const weekly = new Map(weeklyLessons(group).map(lesson => [lesson.weekday, lesson]));
  return days.flatMap(day => {
    const lesson = weekly.get(weekdayOf(day));
    const inSemester = (semester?.startDate ?? day) <= day && day <= (semester?.endDate ?? day);
    return lesson && inSemester ? [{ day, lesson }] : [];
  });
}

function occurrenceOf(
  group: CalendarGroup,
  { day, lesson }: DueLesson,
  override: Override | null,
): Occurrence {
  const action = override?.action;
  return {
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
    hasStudents: Boolean(group.occupancyCount),
    status: action === 'cancelled' || action === 'rescheduled' ? action : 'scheduled',
    override,
    rescheduledTo: override?.action === 'rescheduled' ? newSlot(override, lesson) : null,
  };
}

/** Without an end of its own the lesson ends when it usually does, or keeps its length if that is too early. */
function newSlot({ newDate, newStartTime, newEndTime }: Override, usual: WeeklyLesson): Slot | null {
  if (!newDate || !newStartTime) return null;
  const length = msOf(usual.endTime) - msOf(usual.startTime);
  const usualEnd = usual.endTime > newStartTime ? usual.endTime : timeAt(msOf(newStartTime) + length);
  return { date: newDate, startTime: newStartTime, endTime: newEndTime || usualEnd };
}

const msOf = (time: string) => timeToMinutes(time) * 60_000 || 0;
const timeAt = (ms: number) => new Date(ms).toISOString().slice(11, 16);

function eventsOf(occurrence: Occurrence): LessonEvent[] {
  const { status, teacherId, rescheduledTo: moved } = occurrence;
  const colour = teacherColorClass(teacherId);
  if (status === 'scheduled') return [eventOf(occurrence, { colour })];
  if (status === 'cancelled') return [eventOf(occurrence, { kind: 'cancelled', mark: ' — ❌' })];

  const left = eventOf(occurrence, { kind: 'moved-from', mark: ' — ↪' });
  if (!moved) return [left];
  const target: Occurrence = {
    ...occurrence,
    status: 'rescheduled_target',
    originalDate: moved.date,
    originalStartTime: moved.startTime,
    originalEndTime: moved.endTime,
  };
  return [left, eventOf(target, { kind: 'moved-to', mark: ' (↪)', colour })];
}

function eventOf(
  occurrence: Occurrence,
  look: { kind?: string; mark?: string; colour?: string },
): LessonEvent {
  const {
    groupId,
    groupName,
    originalDate: day,
    originalStartTime: start,
    originalEndTime: end,
  } = occurrence;
  const { kind, mark = '', colour } = look;
  return {
    id: ['lesson', groupId, day, start, kind].filter(Boolean).join('::'),
    title: groupName + mark,
    start: joinLocalDateTime(day, start),
    end: joinLocalDateTime(end < start ? addDays(day, 1) : day, end),
    classNames: ['lesson-event', colour, kind && `lesson-event--${kind}`].filter(name => name !== undefined),
    occurrence,
  };
}

/** How the host knows the lesson: by its scheduled slot, also where it has been moved. */
export function scheduledSlot(occurrence: Occurrence) {
  const named = (occurrence.status === 'rescheduled_target' && occurrence.override) || occurrence;
  const { groupId, originalDate, originalStartTime, originalEndTime } = named;
  return { groupId, originalDate, originalStartTime, originalEndTime };
}

export const toDateOnly = (value: string | Date) =>
  typeof value === 'string' ? value.slice(0, 10) : formatInstant(value, 'yyyy-MM-dd');

/** Without a zone: the calendar puts it at that time on the wall, whatever the season. */
const joinLocalDateTime = (day: string, time: string) => `${day}T${time}:00`;

const TEACHER_TONES = 6;

export function teacherColorClass(teacherId?: string | null) {
  if (!teacherId) return 'lesson-event--teacher-default';
  return `lesson-event--teacher-${hashString(teacherId) % TEACHER_TONES}`;
}
