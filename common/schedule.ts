import type { DeliveryMode, Group, Weekday } from '../db/schema/academic.ts';

/** In the order of `Date.getDay()`. */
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
  /** `hybrid` if a hybrid group doesn't say whether this day is online or not. */
  deliveryMode: DeliveryMode;
  location: string | null;
  meetingUrl: string | null;
}

export const isTime = (text: string) => /^([01]\d|2[0-3]):[0-5]\d$/.test(text);

/** NaN if it is no time: comparisons with NaN are false. */
export function timeToMinutes(time: string) {
  const [hours, minutes] = time.split(':').map(part => Number.parseInt(part, 10));
  return Number(hours) * 60 + Number(minutes);
}

export const minutesToTime = (minutes: number) => new Date(minutes * 60_000).toISOString().slice(11, 16);

/** Checks the form only: the database refuses days that don't exist. */
export const isIsoDate = (text: string) => /^\d{4}-\d\d-\d\d$/.test(text);

export const weekdayOf = (day: string) => WEEKDAYS[new Date(day).getUTCDay()] as Weekday;

export const weekdayKey = (weekday: string) => weekday.toLowerCase() as Lowercase<Weekday>;

/** Other programs store schedules too, in any letter case and with unknown names: those are left out. */
export function scheduledWeekdays({ scheduleJson }: ScheduledGroup) {
  const names = Array.isArray(scheduleJson?.days) ? scheduleJson.days : [];
  const known = names.flatMap(name => WEEKDAYS.filter(day => weekdayKey(day) === weekdayKey(String(name))));
  return [...new Set(known)];
}

/** One for each day that has a start and an end. Empty fields of a day take the group's values. */
export function weeklyLessons(group: ScheduledGroup): WeeklyLesson[] {
  const { scheduleJson: schedule, deliveryMode = 'offline' } = group;
  const ownSettings = Object.entries(group.hybridDaySettings ?? {});
  return scheduledWeekdays(group)
    .map(weekday => {
      const own = ownSettings.find(([key]) => weekdayKey(key) === weekdayKey(weekday))?.[1];
      const mode = (deliveryMode === 'hybrid' && own?.mode) || deliveryMode;
      return {
        weekday,
        startTime: own?.start_time || schedule?.start_time || '',
        endTime: own?.end_time || schedule?.end_time || '',
        deliveryMode: mode,
        location: mode === 'online' ? null : own?.location || schedule?.location || null,
        meetingUrl: own?.meeting_url || group.meetingUrl || null,
      };
    })
    .filter(({ startTime, endTime }) => startTime && endTime);
}

/** The days grouped by their hours, such as "16:00–17:30"; empty if a day has none. */
export function weeklyHours(group: ScheduledGroup) {
  const hours = new Map(
    weeklyLessons(group).map(({ weekday, startTime, endTime }) => [weekday, `${startTime}–${endTime}`]),
  );
  const days = Map.groupBy(scheduledWeekdays(group), day => hours.get(day) ?? '');
  return Array.from(days, ([hours, days]) => ({ days, hours }));
}

/** Without the meeting links, which are for students only. */
export interface OfferedHours {
  days: Weekday[];
  hours: string;
  location: string | null;
  isOnline: boolean;
}

/** `weeklyHours`, with days apart that have different rooms or are online. */
export function weeklyPlaces(group: ScheduledGroup): OfferedHours[] {
  const lessons = new Map(weeklyLessons(group).map(lesson => [lesson.weekday, lesson]));
  const isOnline = (day: Weekday) => lessons.get(day)?.deliveryMode === 'online';
  const roomOf = (day: Weekday) => lessons.get(day)?.location ?? null;
  return weeklyHours(group).flatMap(({ days, hours }) => {
    const byPlace = Map.groupBy(days, day => isOnline(day) || roomOf(day));
    return Array.from(byPlace.values(), days => {
      const [day] = days as [Weekday];
      return { days, hours, location: roomOf(day), isOnline: isOnline(day) };
    });
  });
}

/** The room, or how to read the hours: many families of online groups live an hour or two ahead. */
export const placeOf = (
  { location, isOnline }: Pick<OfferedHours, 'location' | 'isOnline'>,
  t: (key: 'common.online_in_cairo_time') => string,
) => (isOnline ? t('common.online_in_cairo_time') : location);

/** The day's lesson in the weekly schedule. Ignores the semester and changes of single lessons. */
export const lessonOn = (group: ScheduledGroup, day: string) =>
  weeklyLessons(group).find(({ weekday }) => weekday === weekdayOf(day)) ?? null;
