import { and, eq, gt, ne, sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { AttendanceCheckin, AttendanceSession } from '../../../db/schema/index.ts';
import { readSettings } from '../centre-settings.ts';
import { activeEnrolments } from '../enrolment/seats.ts';
import type { Caller } from '../identity/tenant.ts';
import { codedError, refused } from '../reasons.ts';
import { ownedRows } from '../rows.ts';

const { attendanceCheckins: checkins, students, subscriptions } = schema;
const studentRows = ownedRows(students, 'Student');

const DEFAULT_COOLDOWN_MINUTES = 30;
const MAX_COOLDOWN_MINUTES = 24 * 60;

export interface CheckinInput {
  sessionId: string;
  /** Sent by staff; this student needs no enrolment. Students send the code of their enrolment instead. */
  studentId?: string;
  studentAttendanceCode?: string;
  deviceFingerprint?: string;
  method?: AttendanceCheckin['method'];
}

export function openOnly(session: AttendanceSession) {
  if (session.status !== 'open')
    throw refused('session_closed', 'Session is closed — cannot accept new check-ins');
  return session;
}

export async function insertCheckin(
  db: Database,
  session: AttendanceSession,
  { studentId, groupId }: Attendee,
  input: CheckinInput,
) {
  if (groupId && groupId !== session.groupId) {
    throw codedError('CODE_GROUP_MISMATCH', 'This code is for a different group');
  }
  const deviceFingerprint = input.deviceFingerprint || null;
  if (deviceFingerprint) await assertDeviceIsFree(db, session, studentId, deviceFingerprint);

  const [checkin] = await db
    .insert(checkins)
    .values({
      tenantId: session.tenantId,
      sessionId: session.id,
      studentId,
      method: input.method || 'manual',
      deviceFingerprint,
    })
    .onConflictDoNothing()
    .returning();
  if (!checkin) throw refused('already_checked_in', 'Already checked in');
  return checkin;
}

interface Attendee {
  studentId: string;
  /** The group of the attendance code, if one was sent. */
  groupId?: string;
}

export async function findAttendee(db: Database, ctx: Caller, input: CheckinInput): Promise<Attendee> {
  if (input.studentId) return { studentId: (await studentRows.find(db, ctx, input.studentId)).id };
  if (!input.studentAttendanceCode)
    throw refused('invalid_value', 'studentId or studentAttendanceCode is required');
  const code = String(input.studentAttendanceCode).trim().toUpperCase();
  if (!code) throw refused('invalid_attendance_code', 'Student attendance code is required');

  const [enrolment] = await db
    .select({ studentId: subscriptions.studentId, groupId: subscriptions.groupId })
    .from(subscriptions)
    .where(and(activeEnrolments(ctx), eq(subscriptions.attendanceCode, code)));
  if (!enrolment) throw codedError('INVALID_ATTENDANCE_CODE', 'Invalid attendance code');
  return enrolment;
}

/** Prevents a student from checking in a friend in another session. By the database's clock, as `checkedInAt` is. */
async function assertDeviceIsFree(
  db: Database,
  session: AttendanceSession,
  studentId: string,
  device: string,
) {
  const minutes = await resolveCooldownMinutes(db, session.tenantId);
  const others = await db.$count(
    checkins,
    and(
      eq(checkins.tenantId, session.tenantId),
      eq(checkins.deviceFingerprint, device),
      gt(checkins.checkedInAt, sql`now() - ${minutes}::float8 * interval '1 minute'`),
      ne(checkins.sessionId, session.id),
      ne(checkins.studentId, studentId),
    ),
  );
  if (!others) return;
  throw codedError(
    'DEVICE_COOLDOWN_ACTIVE',
    `This device already checked in another student within the last ${minutes} minutes. Wait before trying again.`,
  );
}

async function resolveCooldownMinutes(db: Database, tenantId: string) {
  const settings = await readSettings(db, tenantId).catch(() => undefined);
  const minutes = Number(settings?.attendanceFingerprintCooldownMinutes);
  return minutes >= 1 && minutes <= MAX_COOLDOWN_MINUTES ? minutes : DEFAULT_COOLDOWN_MINUTES;
}
