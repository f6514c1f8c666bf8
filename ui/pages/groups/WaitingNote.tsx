import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';

/**
 * For dialogs that give away a seat: requests take none, so it may be the one that a family has asked and paid for. It
 * stands beside the buttons, where it moves no row when it comes.
 */
export function WaitingNote({ groupId }: { groupId: string }) {
  const t = useVerticalT();
  const { data } = useOperation(
    // The group too: on an open page, its seats can be those of this morning.
    () => Promise.all([api.groups.get(groupId), api.bookingRequests.countWaiting(groupId)]),
    [groupId],
    { silent: true },
  );
  const [group, count = 0] = data ?? [];
  const seats = group ? group.capacity - group.occupancyCount : 0;
  // A full group takes nobody, and one whose capacity is 0 has no limit.
  if (seats <= 0 || count < seats) return null;
  return (
    <p className="hint me-auto self-center text-warning-ink">{t('groups.others_wait', { count, seats })}</p>
  );
}
