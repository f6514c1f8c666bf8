import type { CallFailure } from '../../../host/bridge.ts';
import type { RosterEntry, SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { api } from '../../shell/data/api.ts';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { answeredAgain, isUnanswered, useSilence } from '../../shell/data/line.ts';
import { refuse, useAction, useOperation } from '../../shell/data/operations.ts';

const CHECKIN_POLL_MS = 3000;
export const POLL_SECONDS = CHECKIN_POLL_MS / 1000;
/** Other desks may enrol students or close the session. */
export const OTHERS_POLL_MS = 15_000;

export type RollCall = ReturnType<typeof useRollCall>;

export interface Attendee extends RosterEntry {
  /** A student who joined the group after the lesson isn't absent, but can be marked present. */
  standing: 'present' | 'absent' | 'joined_later';
}

/** The group's students, and who is present. */
export function useRollCall(session: SessionWithGroup | undefined) {
  const { id = '', groupId = '', status } = session ?? {};
  const listed = useOperation(
    () => (id && status ? api.attendance.rosterFor({ groupId, sessionId: id }) : undefined),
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

  async function checkIn({ id: studentId }: RosterEntry) {
    try {
      return await api.attendance.addCheckin(id, studentId, 'manual');
    } catch (error) {
      if ((error as CallFailure).reason !== 'already_checked_in') throw error;
      return undefined; // by another desk or the student's phone, or by a call whose answer was lost
    }
  }
  const drafts = useDrafts();
  const store = <T>(student: RosterEntry, mark: (student: RosterEntry) => Promise<T>) =>
    drafts.whileStoring(() => untilAnswered(student, mark));
  const markPresent = useAction((student: RosterEntry) => store(student, checkIn), {
    done: 'attendance.toast.marked_present',
    failed: 'attendance.toast.mark_failed',
    after: added =>
      added
        ? checkins.setData(rows => [added, ...rows.filter(row => row.studentId !== added.studentId)])
        : checkins.reload(),
  });
  const checkOut = (student: RosterEntry) => api.attendance.removeCheckin(id, student.id);
  const markAbsent = useAction((student: RosterEntry) => store(student, checkOut), {
    done: 'attendance.toast.marked_absent',
    failed: 'attendance.toast.unmark_failed',
    after: (_, student) => checkins.setData(rows => rows.filter(row => row.studentId !== student.id)),
  });

  const isSilent = Boolean(useSilence());
  const present = new Set(checkins.data?.map(({ studentId }) => studentId));
  const roster = (checkins.data ? (listed.data ?? []) : []) // without the check-ins, everybody would be absent
    .filter(student => student.isSeated || present.has(student.id))
    .map((student): Attendee => {
      const missed = student.wasSeated ? 'absent' : 'joined_later';
      return { ...student, standing: present.has(student.id) ? 'present' : missed };
    });

  return {
    roster,
    checkins: checkins.data ?? [],
    loading: listed.loading || checkins.loading,
    error: listed.error ?? checkins.error,
    reload: () => Promise.all([listed.reload(), checkins.reload()]),
    markPresent,
    markAbsent,
    /** Some marks aren't stored yet, because there is no connection. */
    isWaiting: isSilent && (markPresent.busy || markAbsent.busy),
  };
}

/** Sends a mark again whenever the connection has lost it, even if the page was left. */
async function untilAnswered<T>(student: RosterEntry, mark: (student: RosterEntry) => Promise<T>) {
  for (let wasLost = false; ; wasLost = true) {
    try {
      return await mark(student);
    } catch (error) {
      if (isUnanswered(error as CallFailure)) await answeredAgain();
      else if (wasLost) refuse('attendance.toast.mark_lost', { name: student.fullName });
      else throw error;
    }
  }
}
