import { now } from '../../../common/clock.ts';
import { addDays, today } from '../../../common/day.ts';
import { api } from '../../shell/data/api.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { expandLessonOccurrences } from './lesson-events.ts';

const DAYS_AHEAD = 366;

/** The first online lesson that takes place and isn't over. */
export async function findNextOnlineLesson(groupId: string) {
  const from = today();
  const to = addDays(from, DAYS_AHEAD);
  const [group, overrides] = await Promise.all([
    api.groups.get(groupId),
    api.lessons.listOverrides({ from, to, groupId, withMovedIn: true }),
  ]);
  const clock = `${from}T${formatInstant(now(), 'HH:mm:ss')}`;
  const takesPlace = ['scheduled', 'rescheduled_target'];
  return expandLessonOccurrences(from, to, group ? [group] : [], overrides)
    .filter(({ end, occurrence: { status, deliveryMode } }) => {
      return end > clock && takesPlace.includes(status) && deliveryMode !== 'offline';
    })
    .sort((a, b) => a.start.localeCompare(b.start))
    .at(0)?.occurrence;
}
