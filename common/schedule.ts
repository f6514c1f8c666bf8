import type { DeliveryMode, Group, Weekday } from '../db/schema/academic.ts';

/** By their numbers: Sunday is 0. */
export const WEEKDAYS: Weekday[] = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
];

export type ScheduledGroup = Partial<
  Pick<Group, 'scheduleJson' | 'hybridDaySettings' | 'deliveryMode' | 'meetingUrl'>
>;

export interface WeeklyLesson {
  weekday: Weekday;
  startTime: string;
  endTime: string;
  /** `hybrid` where a hybrid group has not said which it is on this day. */
  deliveryMode: DeliveryMode;
  location: string | null;
  meetingUrl: string | null;
}

export const isTime = (text: string) => /^([01]\d|2[0-3]):[0-5]\d$/.test(text);

/** NaN for what is no time, so that every comparison with it fails. */
export function timeToMinutes(time: string) {
  const [hours, minutes] = time.split(':').map(part => Number.parseInt(part, 10));
  return Number(hours) * 60 + Number(minutes);
}

export const minutesToTime = (minutes: number) => new Date(minutes * 60_000).toISOString().slice(11, 16);

/** By its form alone: whether there is such a day is left to the database. */
export const isIsoDate = (text: string) => /^\d{4}-\d\d-\d\d$/.test(text);

export const weekdayOf = (day: string) => WEEKDAYS[new Date(day).getUTCDay()] as Weekday;

export const weekdayKey = (weekday: string) => weekday.toLowerCase() as Lowercase<Weekday>;

/** In the stored order. Other programs write schedules too: in any case of letters, and with names of no day. */
export function scheduledWeekdays({ scheduleJson }: ScheduledGroup) {
  const names = Array.isArray(scheduleJson?.days) ? scheduleJson.days : [];
  const known = names.flatMap(name => WEEKDAYS.filter(day => weekdayKey(day) === weekdayKey(String(name))));
  return [...new Set(known)];
}

/** A lesson for each day that has both times. What a day leaves empty is the group's. */
export function weeklyLessons(group: ScheduledGroup): WeeklyLesson[] {
  const { scheduleJson: schedule, deliveryMode = 'offline' } = group;
  const ownSettings = Object.entries(group.hybridDaySettings ?? {});
  return scheduledWeekdays(group)
    .map(weekday => {
      const own = ownSettings.find(([key]) => weekdayKey(key) === weekdayKey(weekday))?.[1];
      return {
        weekday,
        startTime: own?.start_time || schedule?.start_time || '',
        endTime: own?.end_time || schedule?.end_time || '',
        deliveryMode: (deliveryMode === 'hybrid' && own?.mode) || deliveryMode,
        location: own?.location || schedule?.location || null,
        meetingUrl: own?.meeting_url || group.meetingUrl || null,
      };
    })
    .filter(({ startTime, endTime }) => startTime && endTime);
}

/** The days that share their hours, "16:00–17:30", which are empty where a day lacks them. */
export function weeklyHours(group: ScheduledGroup) {
  const hours = new Map(
    weeklyLessons(group).map(({ weekday, startTime, endTime }) => [weekday, `${startTime}–${endTime}`]),
  );
  const days = Map.groupBy(scheduledWeekdays(group), day => hours.get(day) ?? '');
  return Array.from(days, ([hours, days]) => ({ days, hours }));
}

/** The lesson that the weekly schedule puts on a day, YYYY-MM-DD, whatever the semester and the day's changes. */
export const lessonOn = (group: ScheduledGroup, day: string) =>
  weeklyLessons(group).find(({ weekday }) => weekday === weekdayOf(day)) ?? null;
