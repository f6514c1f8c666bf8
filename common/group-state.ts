import type { Group } from '../db/schema/academic.ts';
import { now } from './clock.ts';

type Running = Pick<Group, 'status' | 'archivedForVerticalSwitchAt'> & {
  /** Inactive because a booking took the last seat, not because staff archived it. */
  closedByBookings: boolean;
};
type StoredState = Running & Pick<Group, 'capacity'> & { occupancyCount: number };

/** `parked`: hidden because the centre has switched between school and university. */
export type GroupState = 'open' | 'full' | 'archived' | 'parked';

export function groupState(group: StoredState): GroupState {
  if (group.archivedForVerticalSwitchAt) return 'parked';
  if (group.status === 'active') return hasSeat(group.capacity, group.occupancyCount) ? 'open' : 'full';
  return group.closedByBookings ? 'full' : 'archived';
}

/** The columns to store when staff archive a group or take it back. */
export const withStatus = (status: Group['status'], archivedAt: Date | null = null) => ({
  status,
  archivedAt: status === 'active' ? null : (archivedAt ?? now()),
});

/** Whether its lessons take place. */
export const isRunning = (group: Running) =>
  !group.archivedForVerticalSwitchAt && (group.status === 'active' || group.closedByBookings);

/** A capacity of 0 means no limit. */
export const hasSeat = (capacity: number, taken: number) => !capacity || taken < capacity;
