import type { RosterEntry, SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { tellApart } from '../../shell/display/tell-apart.ts';

const CHECKIN_POLL_MS = 3000;
export const POLL_SECONDS = CHECKIN_POLL_MS / 1000;
/** Other desks may enrol students or close the session. */
export const OTHERS_POLL_MS = 15_000;

export type RollCall = ReturnType<typeof useRollCall>;

export interface Attendee extends RosterEntry {
  /** The full name alone. */
  ownName: string;
  /** A student who joined the group after the lesson isn't absent, but can be marked present. */
  standing: 'present' | 'absent' | 'joined_later';
}

/** Two children can have one name, and no phone of their own: their parents' numbers are added. */
async function loadRoster(groupId: string, sessionId: string) {
  const roster = await api.attendance.rosterFor({ groupId, sessionId });
  const told = tellApart(
    roster.map(student => ({
      student,
      label: student.fullName,
      known: { parentPhone: student.parentPhone },
    })),
  );
  return told.map(({ student, label }) => ({ ...student, ownName: student.fullName, fullName: label }));
}

/** The group's students, and who is present. */
export function useRollCall(session: SessionWithGroup | undefined) {
  const { id = '', groupId = '', status } = session ?? {};
  const listed = useOperation(
    () => (id && status ? loadRoster(groupId, id) : undefined),
    [id, groupId, status],
    {
      failed: 'attendance.toast.load_roster_failed',
      pollMs: OTHERS_POLL_MS,
      pollInFocus: true,
    },
  );
  const checkins = useOperation(() => status && api.attendance.listCheckins(id), [id, status], {
    failed: 'attendance.toast.load_checkins_failed',
    pollMs: status === 'open' ? CHECKIN_POLL_MS : undefined,
  });

  const present = new Set(checkins.data?.map(({ studentId }) => studentId));
  const roster = (checkins.data ? (listed.data ?? []) : []) // without the check-ins, everybody would be absent
    .filter(student => student.isSeated || present.has(student.id))
    .map((student): Attendee => {
      const missed = student.wasSeated ? 'absent' : 'joined_later';
      return { ...student, standing: present.has(student.id) ? 'present' : missed };
    });

  return {
    roster,
    present,
    checkins: checkins.data ?? [],
    loading: listed.loading || checkins.loading,
    error: listed.error ?? checkins.error,
    reload: () => Promise.all([listed.reload(), checkins.reload()]),
    setCheckins: checkins.setData,
  };
}
