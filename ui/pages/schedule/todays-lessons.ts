import { isRecent } from '../../../common/attendance.ts';
import { now } from '../../../common/clock.ts';
import { today } from '../../../common/day.ts';
import { type CalendarGroup, findOccurrences } from '../../../common/occurrences.ts';
import { timeToMinutes } from '../../../common/schedule.ts';
import { api } from '../../shell/data/api.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { takesPlace } from './load-lessons.ts';

/** By its group's id, each group's lesson of today that is nearest to now, with its start and how far away it is. */
export async function findTodaysLessons(groups: CalendarGroup[]) {
  const day = today();
  const [overrides, openRolls] = await Promise.all([
    api.lessons.listOverrides({ from: day, to: day, withMovedIn: true }),
    api.attendance.listSessions({ open: true }),
  ]);
  const minute = timeToMinutes(formatInstant(now(), 'HH:mm'));
  const nearest = new Map<string, { time: string; away: number }>();
  const lessons = findOccurrences(day, day, groups, overrides).filter(takesPlace);
  for (const { groupId, originalStartTime: time } of lessons) {
    const wait = timeToMinutes(time) - minute;
    const isOpen = openRolls.some(roll => roll.groupId === groupId && isRecent(roll));
    // Rolls are called late rather than early. The running minute counts, so that at 15:30 it is 16:00, not 14:00. For an
    // open one, only a second desk looks: the other halls' lessons at its hour come first.
    const away = isOpen ? Math.abs(wait) + 1 : Math.max(wait, (1 - wait) / 3);
    if (away < (nearest.get(groupId)?.away ?? Number.POSITIVE_INFINITY)) nearest.set(groupId, { time, away });
  }
  return nearest;
}
