/*
 * Loads the active students of some groups into a map from group id to students. The hook joins
 * the wanted ids into one string, so an equal list in a new array doesn't cause another load,
 * while a new `groups` array does. With no ids nothing is requested.
 */
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import type { EnrolmentWithRelations } from '../../../host/handlers/subscriptions.ts';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';

export type EnrolledStudent = NonNullable<EnrolmentWithRelations['student']>;

export const LOADING = { failed: 'bookings.toast.load_failed', silent: true } as const;

/** The active students of the `wanted` groups, the newest first. Reloaded with `groups`, as after each change. */
export function useRosters(groups: GroupWithRelations[], wanted: { id: string }[]) {
  const ids = wanted.map(({ id }) => id).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: reloaded when `groups` is
  return useOperation(() => (ids ? loadRosters(ids.split(',')) : undefined), [groups, ids], {
    ...LOADING,
    keepPrevious: true,
  });
}

async function loadRosters(groupIds: string[]) {
  // Each requested group starts with an empty list, so one without active students gives []
  // instead of undefined.
  const rosters = new Map(groupIds.map(id => [id, [] as EnrolledStudent[]]));
  for (const { groupId, status, student } of await api.subscriptions.list({ groupIds })) {
    if (status === 'active' && student) rosters.get(groupId)?.push(student);
  }
  return rosters;
}

export const searchTextOf = ({ fullName, parentPhone, phone }: EnrolledStudent) =>
  [fullName, parentPhone, phone].join('\n');
