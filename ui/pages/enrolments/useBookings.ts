import { useMemo } from 'react';
import type { EnrolmentWithRelations } from '../../../host/handlers/subscriptions.ts';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';

export type EnrolledStudent = NonNullable<EnrolmentWithRelations['student']>;
export type Bookings = ReturnType<typeof useBookings>;

const LOADING = { failed: 'bookings.toast.load_failed', silent: true } as const;

/** The active groups and every enrolment. The groups bring their counts and come first: the page doesn't wait for the rest. */
export function useBookings() {
  const groups = useOperation(api.groups.list, [], LOADING);
  // Asked at the same time, thousands of enrolments would keep the host and the window from showing the groups.
  const hasGroups = groups.data !== undefined;
  const enrolments = useOperation(
    () => (hasGroups ? api.subscriptions.list() : undefined),
    [hasGroups],
    LOADING,
  );
  const byGroup = useMemo(
    () => enrolments.data && Map.groupBy(enrolments.data, ({ groupId }) => groupId),
    [enrolments.data],
  );

  /** Newest first; undefined until they are loaded. */
  const enrolmentsOf = (groupId: string) => byGroup && (byGroup.get(groupId) ?? []);

  /** One group's enrolments are a hundredth of the centre's, so after a change only they are read again. */
  async function reloadEnrolments(groupId: string) {
    const fresh = await api.subscriptions.listByGroup(groupId).catch(() => undefined);
    if (!fresh || !enrolments.data || enrolments.loading) return enrolments.reload();
    enrolments.setData(rows => [...fresh, ...rows.filter(row => row.groupId !== groupId)]);
  }

  return {
    groups,
    enrolmentsOf,
    /** Who is actively enrolled. */
    rosterOf: (groupId: string) =>
      enrolmentsOf(groupId)?.flatMap(({ status, student }) =>
        status === 'active' && student ? [student] : [],
      ),
    error: groups.error ?? enrolments.error,
    reload: () => Promise.all([groups.reload(), enrolments.reload()]),
    reloadGroup: ({ groupId }: { groupId: string }) =>
      Promise.all([groups.reload(), reloadEnrolments(groupId)]),
  };
}

export const searchTextOf = ({ fullName, parentPhone, phone }: EnrolledStudent) =>
  [fullName, parentPhone, phone].join(' ');
