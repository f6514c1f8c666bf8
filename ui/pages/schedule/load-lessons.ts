import { today } from '../../../common/day.ts';
import { isRunning } from '../../../common/group-state.ts';
import type { Occurrence } from '../../../common/occurrences.ts';
import { api } from '../../shell/data/api.ts';
import { expandLessonOccurrences } from './lesson-events.ts';

/** A group's lessons as they are now, since an open page may be hours old. */
export async function loadLessons(groupId: string, from: string, to: string) {
  const [group, overrides] = await Promise.all([
    api.groups.get(groupId),
    api.lessons.listOverrides({ from, to, groupId, withMovedIn: true }),
  ]);
  return group && isRunning(group) ? expandLessonOccurrences(from, to, [group], overrides) : [];
}

export const takesPlace = ({ status }: Occurrence) =>
  status === 'scheduled' || status === 'rescheduled_target';

export async function hasLessonToday(groupId: string) {
  const day = today();
  return (await loadLessons(groupId, day, day)).some(({ occurrence }) => takesPlace(occurrence));
}
