import { weekdayKey } from '../../../../common/schedule.ts';
import type { DeliveryMode, HybridDay, Weekday } from '../../../../db/schema/index.ts';

/** One weekday's row in the form. Times are HH:mm or empty. */
export interface DayEntry {
  mode: HybridDay['mode'];
  startTime: string;
  endTime: string;
  meetingUrl: string;
  location: string;
}

export interface Week {
  deliveryMode: DeliveryMode;
  /** In the order in which they were picked. */
  days: Weekday[];
  entries: Partial<Record<Lowercase<Weekday>, DayEntry>>;
  /** For days without an entry. */
  startTime: string;
  endTime: string;
}

export const entryOf = (week: Week, day: Weekday): DayEntry =>
  week.entries[weekdayKey(day)] ?? {
    mode: week.deliveryMode === 'online' ? 'online' : 'offline',
    startTime: week.startTime,
    endTime: week.endTime,
    meetingUrl: '',
    location: '',
  };

/** With their own hours and links. */
export const onlineDays = (week: Week) =>
  week.days
    .map(day => ({ day, ...entryOf(week, day) }))
    .filter(({ mode }) => week.deliveryMode === 'online' || mode === 'online');

/** The earliest start and the latest end of all days. */
export function groupTimes(week: Week) {
  const inOrder = (time: 'startTime' | 'endTime') =>
    week.days.flatMap(day => entryOf(week, day)[time] || []).sort();
  return { startTime: inOrder('startTime').at(0) ?? '', endTime: inOrder('endTime').at(-1) ?? '' };
}

/** A new day gets the times of the first one. A day that was removed gets its own times back. */
export function toggleDay<W extends Week>(week: W, day: Weekday): W {
  if (week.days.includes(day)) return { ...week, days: week.days.filter(it => it !== day) };

  const own = week.entries[weekdayKey(day)];
  const first = entryOf(week, week.days[0] ?? day);
  const entry = {
    ...entryOf(week, day),
    startTime: own?.startTime || first.startTime,
    endTime: own?.endTime || first.endTime,
  };
  return { ...week, days: [...week.days, day], entries: { ...week.entries, [weekdayKey(day)]: entry } };
}

/** Gives every day an entry: days without one use the group's times, which change with the edited day. */
export function editDay<W extends Week>(week: W, edited: Weekday, change: Partial<DayEntry>): W {
  const ofDays = week.days.map(day => [
    weekdayKey(day),
    { ...entryOf(week, day), ...(day === edited && change) },
  ]);
  const entries = { ...week.entries, ...Object.fromEntries(ofDays) };
  return { ...week, entries, ...groupTimes({ ...week, entries }) };
}
