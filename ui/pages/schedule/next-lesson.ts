import { now } from '../../../common/clock.ts';
import { addDays, today } from '../../../common/day.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { loadLessons, takesPlace } from './load-lessons.ts';

const DAYS_AHEAD = 366;

/** The first online lesson that takes place and isn't over. */
export async function findNextOnlineLesson(groupId: string) {
  const from = today();
  const lessons = await loadLessons(groupId, from, addDays(from, DAYS_AHEAD));
  const clock = `${from}T${formatInstant(now(), 'HH:mm:ss')}`;
  return lessons
    .filter(({ occurrence }) => takesPlace(occurrence) && occurrence.deliveryMode !== 'offline')
    .filter(({ end }) => end > clock)
    .sort((a, b) => a.start.localeCompare(b.start))
    .at(0)?.occurrence;
}
