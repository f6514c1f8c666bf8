import { createHash } from 'node:crypto';
import { and, asc, eq } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { addDays, today } from '../../../common/day.ts';
import { findLink } from '../../../common/link.ts';
import { scheduledWeekdays, weekdayOf, weeklyLessons } from '../../../common/schedule.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';
import { asText } from '../input.ts';
import { assertHHmm, assertIsoDate } from '../lessons/slot.ts';
import { type Family, loadCenterName, loadEnrolledRecipients } from '../notifications/audience.ts';
import type { ChannelResult } from '../notifications/notice.ts';
import { findReachable, findUnreached } from '../notifications/reached.ts';
import { sendNotification } from '../notifications/service.ts';
import { codedError, refused } from '../reasons.ts';

/* Messages to families about a group's online lessons, and the history of its meeting link. */

const { groups, lessonRemindersSent: reminders, meetingUrlHistory } = schema;

const REFERENCE_TYPE = 'lesson_reminder';

export function recordLinkChange(db: Database, group: Group, oldUrl: string | null, changedBy: string) {
  const { tenantId, id: groupId, meetingUrl: newUrl } = group;
  return db
    .insert(meetingUrlHistory)
    .values({ tenantId, groupId, source: 'group', oldUrl, newUrl, changedBy });
}

const ONLINE_MODES = ['online', 'hybrid'];

/** Undefined unless the group changes from lessons in person to online or hybrid ones. */
export const loadSwitchAudience = async (db: Database, before: Group, deliveryMode?: string) =>
  before.deliveryMode === 'offline' && ONLINE_MODES.includes(deliveryMode ?? '')
    ? loadAudience(db, before)
    : undefined;

/** Never fails: returns the families to call. The link comes with each reminder. */
export async function announceSwitch(
  db: Database,
  group: Group,
  [recipients, centerName]: Awaited<ReturnType<typeof loadAudience>>,
) {
  const { id, tenantId, name: groupName, meetingProvider } = group;
  const deliveryMode = group.deliveryMode as 'online' | 'hybrid';
  const { results } = await sendNotification({
    tenantId,
    // The message says that the link comes by e-mail, so a student without an address is called instead.
    recipients: recipients.filter(({ email, isOwnPhone }) => email || !isOwnPhone),
    payload: { event: 'group_switched_online', groupName, centerName, deliveryMode, meetingProvider },
    reference: { type: 'group', id },
    findCause: async () =>
      db
        .select({ id: groups.id })
        .from(groups)
        .where(and(eq(groups.id, id), eq(groups.tenantId, tenantId), eq(groups.deliveryMode, deliveryMode))),
  });
  return missedBy(results, recipients);
}

function missedBy(results: ChannelResult[], families: Family[]) {
  const { reached } = tally(results);
  return families.filter(({ studentId }) => !reached.has(studentId)).map(toCall);
}

const toCall = ({ studentId, name, phoneToCall }: Family) => ({ studentId, name, phone: phoneToCall });

interface Lesson {
  lessonDate: string;
  lessonTime: string;
}

/** A lesson that was chosen in the calendar. */
export interface ChosenLesson extends Lesson {
  meetingUrl: string;
  /** Given to send the link to the rest: the time of the last sending, from the error `ALREADY_SENT`. */
  sentAt?: string;
}

/**
 * For a link that was set too late for the scheduled reminder. Can be called once for each lesson, and again with
 * `sentAt` as long as there are families whose last message said something else: then only they get it. In the result,
 * `sent` and `failed` count messages, `recipients` and `reached` count students, `missed` has all who still lack
 * the link, and `outages` say which services took no messages. The error `ALREADY_SENT` has them too.
 */
export async function sendMeetingLink(
  db: Database,
  group: Group,
  teacherName: string | null,
  chosen?: ChosenLesson,
) {
  const { tenantId, name: groupName } = group;
  if (group.deliveryMode === 'offline') throw codedError('NOT_ONLINE_GROUP', 'Group is not online');
  const groupLink = findLink(group.meetingUrl ?? '');
  const meetingUrl = chosen ? findLink(asText(chosen.meetingUrl)) : groupLink;
  if (!meetingUrl) throw codedError('NO_MEETING_URL', 'Set the meeting link before sending');
  const lesson = chosen ? readLesson(chosen) : findAnchorOccurrence(group);
  if (!lesson) throw codedError('NO_SCHEDULE', 'Group has no schedule set');
  // A weekday's link has no passcode of its own; a single lesson's link leads to another meeting.
  const isOfGroup = [group, ...weeklyLessons(group)].some(
    ({ meetingUrl: link }) => findLink(link ?? '') === meetingUrl,
  );
  const meetingPassword = (isOfGroup && group.meetingPassword) || null;
  /** Logged with each message, to tell later who has the current one. A hash, since the passcode is secret. */
  const said = createHash('sha256')
    .update(JSON.stringify([lesson.lessonDate, lesson.lessonTime, meetingUrl, meetingPassword]))
    .digest('hex');
  // Before the claim, since the link counts as sent from then on.
  const [students, centerName] = await loadAudience(db, group);
  // In a transaction, so that the outcome is known even if the connection is lost.
  const { id, sentAt, recipients, lacking } = await db.transaction(transaction =>
    claim(transaction, group, { ...lesson, said }, students, chosen?.sentAt),
  );
  const row = and(eq(reminders.id, id), eq(reminders.tenantId, tenantId));
  const { results, outages } = await sendNotification({
    tenantId,
    recipients,
    payload: {
      event: 'lesson_reminder',
      groupName,
      teacherName,
      ...lesson,
      meetingUrl,
      meetingPassword,
      meetingProvider: meetingUrl === groupLink ? group.meetingProvider : null,
      centerName,
      // The subject of a `manual` reminder says "today".
      reminderKind: lesson.lessonDate === today() ? 'manual' : 'lead',
      minutesUntil: null,
    },
    reference: { type: REFERENCE_TYPE, id },
    logSubject: said,
    // Stops if another desk has started to send it again.
    findCause: async () =>
      db
        .select({ id: reminders.id })
        .from(reminders)
        .where(and(row, eq(reminders.sentAt, sentAt))),
  });

  const { sent, failed, reached } = tally(results);
  const statusSummary = students.length ? `sent:${sent} failed:${failed}` : 'no_recipients';
  await db
    .update(reminders)
    .set({ recipientsCount: recipients.length, statusSummary })
    .where(row)
    // Not thrown, since the messages are sent: the desk would think that nobody has the link.
    .catch(error => console.error('[groups:sendMeetingLinkNow] summary update failed:', error.message));
  return {
    sent,
    failed,
    recipients: recipients.length,
    reached: reached.size,
    ...(chosen && { missed: missedBy(results, lacking), outages }),
  };
}

const loadAudience = (db: Database, { id, tenantId }: Group) =>
  Promise.all([loadEnrolledRecipients(db, tenantId, id), loadCenterName(db, tenantId)]);

function readLesson({ lessonDate, lessonTime }: ChosenLesson): Lesson {
  assertIsoDate(lessonDate, 'lessonDate');
  assertHHmm(lessonTime, 'lessonTime');
  return { lessonDate, lessonTime };
}

/** The next lesson in the application's time zone. Today's counts even if it is over. */
function findAnchorOccurrence(group: Group): Lesson | null {
  const weekdays = scheduledWeekdays(group);
  const week = Array.from({ length: 7 }, (_, offset) => addDays(today(), offset));
  const lessonDate = week.find(day => weekdays.includes(weekdayOf(day)));
  const lessonTime = group.scheduleJson?.start_time;
  return lessonDate && lessonTime ? { lessonDate, lessonTime } : null;
}

interface Claim {
  id: string;
  sentAt: Date;
  recipients: Family[];
  /** All who don't have the link yet, also those whom no message can reach. */
  lacking: Family[];
}

/**
 * Lets only one desk send the link: the first time by the table's unique key, later only if `lastSentAt` is still the
 * stored time.
 */
async function claim(
  db: Database,
  { id: groupId, tenantId }: Group,
  { lessonDate: occurrenceDate, lessonTime: occurrenceStartTime, said }: Lesson & { said: string },
  students: Family[],
  lastSentAt?: string,
): Promise<Claim> {
  const inProgress = { statusSummary: 'in_progress', sentAt: now() };
  const [first] = await db
    .insert(reminders)
    .values({
      tenantId,
      groupId,
      occurrenceDate,
      occurrenceStartTime,
      reminderKind: 'manual',
      ...inProgress,
    })
    .onConflictDoNothing() // waits for another desk that is claiming it
    .returning();
  if (first) return { ...first, recipients: students, lacking: students };

  const sendings = await db
    .select()
    .from(reminders)
    .where(
      and(
        eq(reminders.tenantId, tenantId),
        eq(reminders.groupId, groupId),
        eq(reminders.reminderKind, 'manual'),
      ),
    )
    .orderBy(asc(reminders.sentAt))
    .for('update');
  const last = sendings.find(
    sending =>
      sending.occurrenceDate === occurrenceDate && sending.occurrenceStartTime === occurrenceStartTime,
  );
  if (!last) throw refused('still_in_the_way', 'The claim of another centre is in the way');

  // If the lesson was moved and moved back, its other time may have been announced since.
  const since = sendings.slice(sendings.indexOf(last)).map(({ id }) => id);
  const references = { type: REFERENCE_TYPE, ids: since };
  const lacking = await findUnreached(db, tenantId, references, students, said);
  const reachable = await findReachable(db, tenantId, lacking);
  const told = students.length - lacking.length;
  const sentAt = last.sentAt.toISOString();
  if (sentAt !== lastSentAt || !reachable.length) {
    const reachedNobody = /^(no_recipients|sent:0 )/.test(last.statusSummary ?? '');
    const untold = reachable.map(({ name }) => name);
    const details = { sentAt, reachedNobody, untold, told, missed: lacking.map(toCall) };
    throw codedError('ALREADY_SENT', 'Reminder for this lesson was already sent', details);
  }
  await db.update(reminders).set(inProgress).where(eq(reminders.id, last.id));
  return { ...last, ...inProgress, recipients: told ? reachable : students, lacking };
}

function tally(results: ChannelResult[]) {
  const sent = results.filter(({ status }) => status === 'sent');
  return {
    sent: sent.length,
    failed: results.filter(({ status }) => status === 'failed').length,
    reached: new Set(sent.map(({ recipient }) => recipient.studentId)),
  };
}
