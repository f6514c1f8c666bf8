import { addDays } from '../../../common/day.ts';
import { type CalendarGroup, findOccurrences, type Occurrence } from '../../../common/occurrences.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { hashString } from '../../shell/display/text-hash.ts';

export interface ShownLesson extends Occurrence {
  /** Why nobody will come, though it wasn't cancelled. */
  note?: string;
}

export interface LessonEvent {
  id: string;
  title: string;
  start: string;
  end: string;
  classNames: string[];
  occurrence: ShownLesson;
}

/** The calendar's events of the days `from` to `to`, both included. */
export const expandLessonOccurrences = (
  from: string,
  to: string,
  groups: CalendarGroup[],
  overrides: Override[],
): LessonEvent[] => findOccurrences(from, to, groups, overrides).map(eventOf);

const LOOKS = {
  scheduled: { kind: undefined, mark: '', hasTone: true },
  cancelled: { kind: 'cancelled', mark: ' — ❌', hasTone: false },
  rescheduled: { kind: 'moved-from', mark: ' — ↪', hasTone: false },
  rescheduled_target: { kind: 'moved-to', mark: ' (↪)', hasTone: true },
};

export function eventOf(occurrence: ShownLesson): LessonEvent {
  const { groupId, groupName, teacherId, status, note } = occurrence;
  const { originalDate: day, originalStartTime: start, originalEndTime: end } = occurrence;
  const { kind, mark, hasTone } = LOOKS[status];
  const classNames = [
    'lesson-event',
    hasTone && teacherColorClass(teacherId),
    kind && `lesson-event--${kind}`,
    note && 'lesson-event--hollow',
  ];
  return {
    id: ['lesson', groupId, day, start, kind].filter(Boolean).join('::'),
    title: groupName + mark,
    start: joinLocalDateTime(day, start),
    end: joinLocalDateTime(end < start ? addDays(day, 1) : day, end),
    classNames: classNames.filter(name => typeof name === 'string'),
    occurrence,
  };
}

export const toDateOnly = (value: string | Date) =>
  typeof value === 'string' ? value.slice(0, 10) : formatInstant(value, 'yyyy-MM-dd');

/** Without a time zone, so that the calendar shows this time in summer and winter. */
const joinLocalDateTime = (day: string, time: string) => `${day}T${time}:00`;

const TEACHER_TONES = 6;

export function teacherColorClass(teacherId?: string | null) {
  if (!teacherId) return 'lesson-event--teacher-default';
  return `lesson-event--teacher-${hashString(teacherId) % TEACHER_TONES}`;
}
