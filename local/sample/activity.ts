/*
 * Writes the activity log from rows that earlier steps have added, so students, groups,
 * subscriptions and attendance sessions must be in the sample before it runs. The sign-ins are
 * made up from a counter, while the other entries follow rows from the last 14 days and take over
 * their times. All four lists go to the log in one call.
 */
import { addDays } from '../../common/day.ts';
import { schema } from '../../db/client.ts';
import { instantOn, type Sample } from './context.ts';

/** Two weeks of sign-ins, registrations, bookings and roll calls. */
export async function addActivity({ add, rows, staff, today }: Sample) {
  const desk = staff.filter(({ role, isActive }) => isActive && role !== 'teacher');
  // Users take turns: with a desk of 4, turn 4 is the first user again. If the desk is empty, the
  // index is NaN and all three fields are undefined.
  const by = (turn: number) => {
    const user = desk[turn % desk.length];
    return { userId: user?.id, userEmail: user?.email, userName: user?.name };
  };
  const since = instantOn(addDays(today, -14));
  const isRecent = ({ createdAt }: { createdAt: Date }) => createdAt >= since;
  const studentNames = new Map(rows(schema.students).map(({ id, fullName }) => [id, fullName]));
  const groupNames = new Map(rows(schema.groups).map(({ id, name }) => [id, name]));

  // Two for each day: turns 0 and 1 are yesterday at 15:40 and 09:05, and turns 26 and 27 are
  // fourteen days ago.
  const signIns = Array.from({ length: 28 }, (_, turn) => ({
    ...by(turn),
    action: 'auth.signin',
    description: `${by(turn).userEmail} signed in`,
    createdAt: instantOn(addDays(today, -1 - Math.floor(turn / 2)), turn % 2 ? '09:05' : '15:40'),
  }));
  const registrations = rows(schema.students)
    .filter(isRecent)
    .map(({ id, fullName, createdAt }, turn) => ({
      ...by(turn),
      action: 'student.create',
      resourceType: 'student',
      resourceId: id,
      description: `Created student: ${fullName}`,
      createdAt,
    }));
  const bookings = rows(schema.subscriptions)
    .filter(isRecent)
    .map(({ studentId, groupId, createdAt }, turn) => ({
      ...by(turn),
      action: 'booking.create',
      description: `Booked ${studentNames.get(studentId)} into group ${groupNames.get(groupId)}`,
      createdAt,
    }));
  const rollCalls = rows(schema.attendanceSessions)
    .filter(({ startedAt }) => startedAt >= since)
    .flatMap(({ id, groupId, startedAt, closedAt }, turn) => {
      // Shared by both entries, so the same user opens and closes a session.
      const entry = { ...by(turn), resourceType: 'attendance_session', resourceId: id };
      const opened = {
        ...entry,
        action: 'attendance.session_open',
        description: `Opened attendance session for group ${groupNames.get(groupId)}`,
        createdAt: startedAt,
      };
      const closed = {
        ...entry,
        action: 'attendance.session_close',
        description: 'Closed attendance session',
      };
      // A session that is still open has no closing time and gives only the first entry.
      return closedAt ? [opened, { ...closed, createdAt: closedAt }] : [opened];
    });
  await add(schema.activityLog, [...signIns, ...registrations, ...bookings, ...rollCalls]);
}
