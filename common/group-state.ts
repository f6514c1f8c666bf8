import type { Group } from '../db/schema/academic.ts';
import { now } from './clock.ts';

type StoredState = Pick<Group, 'status' | 'archivedAt' | 'archivedForVerticalSwitchAt' | 'capacity'> & {
  occupancyCount: number;
};

/** `parked`: hidden because the centre has switched between school and university. */
export type GroupState = 'open' | 'full' | 'archived' | 'parked';

export function groupState({ status, archivedAt, ...group }: StoredState): GroupState {
  if (group.archivedForVerticalSwitchAt) return 'parked';
  const isFull = !hasSeat(group.capacity, group.occupancyCount);
  if (status === 'active') return isFull ? 'full' : 'open';
  // A booking of the last seat makes a group inactive too, but only staff's archiving sets the date.
  return isFull && !archivedAt ? 'full' : 'archived';
}

/** The columns to store when staff archive a group or take it back. */
export const withStatus = (status: Group['status'], archivedAt: Date | null = null) => ({
  status,
  archivedAt: status === 'active' ? null : (archivedAt ?? now()),
});

/** Whether its lessons take place. */
export const isRunning = (group: StoredState) => ['open', 'full'].includes(groupState(group));

/** A capacity of 0 means no limit. */
export const hasSeat = (capacity: number, taken: number) => !capacity || taken < capacity;
