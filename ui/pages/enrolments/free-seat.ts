import { groupState } from '../../../common/group-state.ts';
import type { EnrolmentWithRelations } from '../../../host/handlers/subscriptions.ts';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { isOver } from '../../shell/data/options.ts';
import { isolated } from '../../shell/display/format.ts';
import { countWaiting, useLeadToWaiting } from '../groups/index.ts';

/** Asked before a booking ends: whether that leaves a free seat in a full group, which exceptions can have overfilled. */
export async function freesSeat({ status, groupId }: EnrolmentWithRelations) {
  const group = status === 'active' ? await api.groups.get(groupId) : null;
  if (!group || groupState(group) !== 'full' || isOver(group)) return false;
  return group.occupancyCount === group.capacity;
}

/** Says how many families wait for the seat that has become free, if there are any. */
export function useTellWaiting() {
  const leadToWaiting = useLeadToWaiting();
  return useAction(countWaiting, {
    done(count, group) {
      const params = { name: isolated(group.name), count };
      return count
        ? leadToWaiting(group, { key: 'bookings.toast.seat_free', params, tone: 'info' })
        : undefined;
    },
  });
}
