import type { Group } from '../db/schema/academic.ts';
import { now } from './clock.ts';

type StoredState = Pick<Group, 'status' | 'archivedAt' | 'archivedForVerticalSwitchAt' | 'capacity'> & {
  occupancyCount: number;
};

/** `parked` is put away with the centre's other wording, until it changes back. */
export type GroupState = 'open' | 'full' | 'archived' | 'parked';

/** Archiving stores `inactive` with its date, and the booking that takes a group's last seat without one. */
export function groupState(group: StoredState): GroupState {
  if (group.archivedForVerticalSwitchAt) return 'parked';
  if (group.status === 'active') return hasSeat(group.capacity, group.occupancyCount) ? 'open' : 'full';
  return group.archivedAt || !group.occupancyCount ? 'archived' : 'full';
}

/** What switching a group off and on stores, by whichever way staff do it. */
export const withStatus = (status: Group['status'], archivedAt: Date | null = null) => ({
  status,
  archivedAt: status === 'active' ? null : (archivedAt ?? now()),
});

/** Whether its lessons take place. */
export const isRunning = (group: StoredState) => ['open', 'full'].includes(groupState(group));

/** A capacity of 0 is no limit. */
export const hasSeat = (capacity: number, taken: number) => !capacity || taken < capacity;
