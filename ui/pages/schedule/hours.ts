import { timeToMinutes } from '../../../common/schedule.ts';
import type { LessonEvent } from './lesson-events.ts';

export const USUAL_HOURS = { first: 8, last: 23 };

/** The usual hours, and more if a lesson is earlier or later. */
export function hoursFor(lessons: LessonEvent[]) {
  let { first, last } = USUAL_HOURS;
  for (const { occurrence } of lessons) {
    const start = timeToMinutes(occurrence.originalStartTime) / 60;
    const end = timeToMinutes(occurrence.originalEndTime) / 60;
    if (start < first) first = Math.floor(start);
    if (end > last || end < start) last = 24;
  }
  return { first, last };
}
