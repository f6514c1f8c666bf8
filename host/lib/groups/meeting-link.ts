import { and, eq } from 'drizzle-orm';
import { addDays, today } from '../../../common/day.ts';
import { scheduledWeekdays, weekdayOf } from '../../../common/schedule.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';
import { codedError } from '../handlers.ts';
import { loadCenterName, loadEnrolledRecipients } from '../notifications/audience.ts';
import type { ChannelResult } from '../notifications/notice.ts';
import { sendNotification } from '../notifications/service.ts';

/* What families hear of a group's online teaching, and the trace that its link leaves. */

const { lessonRemindersSent: reminders, meetingUrlHistory } = schema;

export function recordLinkChange(db: Database, group: Group, oldUrl: string | null, changedBy: string) {
  const { tenantId, id: groupId, meetingUrl: newUrl } = group;
  return db
    .insert(meetingUrlHistory)
    .values({ tenantId, groupId, source: 'group', oldUrl, newUrl, changedBy });
}

/** Tells the families when a group that met in person no longer does so always. The link comes with each reminder. */
export async function announceSwitch(db: Database, before: Group, group: Group) {
  const { id, tenantId, name: groupName, deliveryMode, meetingProvider } = group;
  if (before.deliveryMode !== 'offline' || (deliveryMode !== 'online' && deliveryMode !== 'hybrid')) return;
  const [recipients, centerName] = await loadAudience(db, group);
  if (!recipients.length) return;
  await sendNotification({
    tenantId,
    recipients,
    payload: { event: 'group_switched_online', groupName, centerName, deliveryMode, meetingProvider },
    reference: { type: 'group', id },
  });
}

/**
 * Sends the link at once, for a link that was set too late for the scheduled reminder; once for each lesson.
 * `sent` and `failed` count messages, `recipients` and `reached` students.
 */
export async function sendMeetingLink(db: Database, group: Group, teacherName: string | null) {
  const { tenantId, name: groupName, meetingUrl, meetingPassword, meetingProvider } = group;
  if (group.deliveryMode === 'offline') throw codedError('NOT_ONLINE_GROUP', 'Group is not online');
  if (!meetingUrl) throw codedError('NO_MEETING_URL', 'Set the meeting link before sending');
  const lesson = findAnchorOccurrence(group);
  if (!lesson) throw codedError('NO_SCHEDULE', 'Group has no schedule set');

  // Read before the claim: a failure here must not use up the lesson's one send.
  const [recipients, centerName] = await loadAudience(db, group);
  // Nor must a lost answer: of a transaction the outcome is known all the same.
  const claimId = await db.transaction(transaction => claim(transaction, group, lesson));
  const { results } = await sendNotification({
    tenantId,
    recipients,
    payload: {
      event: 'lesson_reminder',
      groupName,
      teacherName,
      ...lesson,
      meetingUrl,
      meetingPassword: meetingPassword || null,
      meetingProvider,
      centerName,
      reminderKind: 'manual',
      minutesUntil: null,
    },
    reference: { type: 'lesson_reminder', id: claimId },
  });

  const { sent, failed, reached } = tally(results);
  const statusSummary = recipients.length ? `sent:${sent} failed:${failed}` : 'no_recipients';
  await db
    .update(reminders)
    .set({ recipientsCount: recipients.length, statusSummary })
    .where(and(eq(reminders.id, claimId), eq(reminders.tenantId, tenantId)))
    // The messages are out: told as a failure, the desk would think that nobody has the link.
    .catch(error => console.error('[groups:sendMeetingLinkNow] summary update failed:', error.message));
  return { sent, failed, recipients: recipients.length, reached };
}

const loadAudience = (db: Database, { id, tenantId }: Group) =>
  Promise.all([loadEnrolledRecipients(db, tenantId, id), loadCenterName(db, tenantId)]);

interface Lesson {
  lessonDate: string;
  lessonTime: string;
}

/** The next lesson by this computer's calendar; today's counts even when it is over. */
function findAnchorOccurrence(group: Group): Lesson | null {
  const weekdays = scheduledWeekdays(group);
  const week = Array.from({ length: 7 }, (_, offset) => addDays(today(), offset));
  const lessonDate = week.find(day => weekdays.includes(weekdayOf(day)));
  const lessonTime = group.scheduleJson?.start_time;
  return lessonDate && lessonTime ? { lessonDate, lessonTime } : null;
}

/** The table's unique key lets only one desk have the lesson's send. */
async function claim(db: Database, { id: groupId, tenantId }: Group, lesson: Lesson) {
  const [claimed] = await db
    .insert(reminders)
    .values({
      tenantId,
      groupId,
      occurrenceDate: lesson.lessonDate,
      occurrenceStartTime: lesson.lessonTime,
      reminderKind: 'manual',
      statusSummary: 'in_progress',
    })
    .onConflictDoNothing()
    .returning({ id: reminders.id });
  if (!claimed) throw codedError('ALREADY_SENT', 'Reminder for this lesson was already sent');
  return claimed.id;
}

function tally(results: ChannelResult[]) {
  const sent = results.filter(({ status }) => status === 'sent');
  return {
    sent: sent.length,
    failed: results.filter(({ status }) => status === 'failed').length,
    reached: new Set(sent.map(({ recipient }) => recipient.studentId)).size,
  };
}
