import type { RosterEntry, SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { api } from '../../shell/data/api.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';

const CHECKIN_POLL_MS = 3000;
export const POLL_SECONDS = CHECKIN_POLL_MS / 1000;

export type RollCall = ReturnType<typeof useRollCall>;

/** Who should be at the session and who is. An answer that comes for the session before it is dropped. */
export function useRollCall(session?: SessionWithGroup) {
  const { id = '', groupId, status } = session ?? {};
  const roster = useOperation(
    () => (id && status ? api.attendance.rosterFor(groupId) : undefined),
    [id, groupId, status],
    {
      failed: 'attendance.toast.load_roster_failed',
    },
  );
  const checkins = useOperation(() => status && api.attendance.listCheckins(id), [id, status], {
    failed: 'attendance.toast.load_checkins_failed',
    pollMs: status === 'open' ? CHECKIN_POLL_MS : undefined,
  });

  const markPresent = useAction(
    (student: RosterEntry) => api.attendance.addCheckin(id, student.id, 'manual'),
    {
      done: 'attendance.toast.marked_present',
      failed: 'attendance.toast.mark_failed',
      after: added =>
        checkins.setData(rows => [added, ...rows.filter(row => row.studentId !== added.studentId)]),
    },
  );
  const markAbsent = useAction((student: RosterEntry) => api.attendance.removeCheckin(id, student.id), {
    done: 'attendance.toast.marked_absent',
    failed: 'attendance.toast.unmark_failed',
    after: (_, student) => checkins.setData(rows => rows.filter(row => row.studentId !== student.id)),
  });

  return {
    roster: roster.data ?? [],
    checkins: checkins.data ?? [],
    /** Of both: either alone would show everybody absent, or check-ins without names. */
    loading: roster.loading || checkins.loading,
    error: roster.error ?? checkins.error,
    reload: () => Promise.all([roster.reload(), checkins.reload()]),
    markPresent,
    markAbsent,
  };
}
