import type { Group } from '../db/schema/academic.ts';
import { now } from './clock.ts';

type Running = Pick<Group, 'status' | 'archivedForVerticalSwitchAt'> & {
  /** The last seat's booking switched it off, and nobody else did. */
  closedByBookings: boolean;
};
type StoredState = Running & Pick<Group, 'capacity'> & { occupancyCount: number };

/** `parked` is put away with the centre's other wording, until it changes back. */
export type GroupState = 'open' | 'full' | 'archived' | 'parked';

export function groupState(group: StoredState): GroupState {
  if (group.archivedForVerticalSwitchAt) return 'parked';
  if (group.status === 'active') return hasSeat(group.capacity, group.occupancyCount) ? 'open' : 'full';
  return group.closedByBookings ? 'full' : 'archived';
}

/** What switching a group off and on stores, by whichever way staff do it. */
export const withStatus = (status: Group['status'], archivedAt: Date | null = null) => ({
  status,
  archivedAt: status === 'active' ? null : (archivedAt ?? now()),
});

/** Whether its lessons take place. */
export const isRunning = (group: Running) =>
  !group.archivedForVerticalSwitchAt && (group.status === 'active' || group.closedByBookings);

/** A capacity of 0 is no limit. */
export const hasSeat = (capacity: number, taken: number) => !capacity || taken < capacity;
