import { useState } from 'react';
import type { CallFailure } from '../../../host/bridge.ts';
import type { RosterEntry } from '../../../host/handlers/attendance.ts';
import { api } from '../../shell/data/api.ts';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { answeredAgain, isUnanswered } from '../../shell/data/line.ts';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { refreshShown } from '../../shell/data/outdated.ts';
import { listNames } from '../../shell/display/format.ts';
import type { RollCall } from './useRollCall.ts';

interface Mark {
  isPresent: boolean;
  state: 'on its way' | 'stored' | 'lost';
}

/** This window's marks that aren't stored yet, including those of sessions and pages that were left. */
const onTheirWay = new Set<{ sessionId: string; studentId: string; settled: Promise<unknown> }>();

/** Await it before closing a session, which would refuse them. Also waits for marks that are made meanwhile. */
export async function marksSettled(sessionId: string) {
  for (const mark of onTheirWay) if (mark.sessionId === sessionId) await mark.settled;
}

export async function closeSession(id: string) {
  await marksSettled(id);
  return api.attendance.closeSession(id);
}

/** Marks students present or absent. The last mark of each student is kept until the session is left. */
export function useMarks(sessionId: string, { setCheckins, reload }: RollCall) {
  const [marks, setMarks] = useState<Record<string, Mark>>({});
  const drafts = useDrafts();
  // By the time of the press, an action tells "present, absent, present" from a double click.
  const storing =
    <T>(send: (studentId: string) => Promise<T>) =>
    (student: RosterEntry, _pressedAt: number) =>
      drafts.whileStoring(() => inTurn(sessionId, student.id, () => untilAnswered(student, send)));

  async function checkIn(studentId: string) {
    try {
      return await api.attendance.addCheckin(sessionId, studentId, 'manual');
    } catch (error) {
      if ((error as CallFailure).reason !== 'already_checked_in') throw error;
      return undefined; // by another desk or the student's phone, or by a call whose answer was lost
    }
  }
  const markPresent = useAction(storing(checkIn), {
    done: 'attendance.toast.marked_present',
    failed: 'attendance.toast.mark_failed',
    after: added =>
      added
        ? setCheckins(rows => [added, ...rows.filter(row => row.studentId !== added.studentId)])
        : reload(),
  });
  const markAbsent = useAction(
    storing(studentId => api.attendance.removeCheckin(sessionId, studentId)),
    {
      done: 'attendance.toast.marked_absent',
      failed: 'attendance.toast.unmark_failed',
      after: (_, { id }) => setCheckins(rows => rows.filter(row => row.studentId !== id)),
    },
  );

  async function mark(student: RosterEntry, isPresent: boolean) {
    const { id } = student;
    const made: Mark = { isPresent, state: 'on its way' };
    setMarks(last => ({ ...last, [id]: made }));
    const isStored = await (isPresent ? markPresent : markAbsent)(student, performance.now());
    const state = isStored ? 'stored' : 'lost';
    setMarks(last => (last[id] === made ? { ...last, [id]: { isPresent, state } } : last));
  }

  return { marks, mark };
}

/** A student's marks are sent one after the other, so that the last one counts. */
async function inTurn<T>(sessionId: string, studentId: string, send: () => Promise<T>) {
  const before = [...onTheirWay].findLast(
    mark => mark.sessionId === sessionId && mark.studentId === studentId,
  );
  const answer = Promise.resolve(before?.settled).then(send);
  const mark = { sessionId, studentId, settled: answer.catch(() => {}) };
  onTheirWay.add(mark);
  return answer.finally(() => onTheirWay.delete(mark));
}

/** Sends a mark again whenever the connection has lost it, even if the page was left. */
async function untilAnswered<T>(student: RosterEntry, send: (id: string) => Promise<T>) {
  for (;;) {
    try {
      return await send(student.id);
    } catch (error) {
      const failure = error as CallFailure;
      if (isUnanswered(failure)) await answeredAgain();
      else if (failure.reason === 'session_closed') return tellLost(student);
      else throw error;
    }
  }
}

/** Whose marks a closed session has refused, until a message names them. */
const lost: string[] = [];

/** The first mark waits for the others, and names ten: of a message each, only the last could be read. */
async function tellLost({ id, fullName }: RosterEntry): Promise<false> {
  if (lost.push(fullName) > 1) return false;
  for (const { studentId, settled } of onTheirWay) if (studentId !== id) await settled;
  refreshShown();
  const names = lost.splice(0, 10);
  const others = lost.splice(0).length;
  if (others > 0) names.push(`+${others}`);
  return refuse('attendance.toast.mark_lost', { name: listNames(names) });
}
