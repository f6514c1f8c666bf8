import { and, eq, isNull } from 'drizzle-orm';
import { isMailSetUp, isWhatsAppSetUp, WHATSAPP_SETTINGS_KEY } from '../../../common/centre-settings.ts';
import { now } from '../../../common/clock.ts';
import { lessonOn } from '../../../common/schedule.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import { readSettings } from '../centre-settings.ts';
import { loadCenterName, loadEnrolledRecipients } from '../notifications/audience.ts';
import type { ChannelNotice, NotificationRecipient, SendResult } from '../notifications/notice.ts';
import { sendNotification } from '../notifications/service.ts';
import { dialledNumber } from '../notifications/whatsapp-gateway.ts';
import { refused } from '../reasons.ts';
import { together } from '../together.ts';
import { loadExpectations, REFERENCE_TYPE } from './expectations.ts';
import { type CheckedSlot, loadGroupForOverride } from './slot.ts';

const { lessonScheduleOverrides: overrides } = schema;

const EVENTS = ['lesson_cancelled', 'lesson_rescheduled'] as const;
export type LessonEvent = (typeof EVENTS)[number];

/** Call it before the lesson is changed: if it failed afterwards, no family would be told. */
export async function loadAudience(
  db: Database,
  slot: CheckedSlot & Partial<Pick<Override, 'newDate' | 'newStartTime'>>,
  notify?: boolean,
) {
  const [{ group, families }, centerName] = await Promise.all([
    loadExpectations(db, slot),
    loadCenterName(db, slot.tenantId),
  ]);
  const hasBegun = new Date(`${slot.originalDate}T${slot.originalStartTime}`) <= now();
  const recipients = families.map(({ toldBy, expected, phoneToCall, ...recipient }) => {
    if (!toldBy || !expected) return recipient;
    const { date, time } = expected;
    // Moved there again, such as for another end: "from Monday at five to Monday at five" would say nothing.
    if (date === slot.newDate && time === slot.newStartTime) return recipient;
    // Once the weekly hour has begun, a message that names it would seem to be about a lesson that is over.
    const told = hasBegun
      ? { lessonDate: date, lessonTime: time, oldDate: date, oldTime: time }
      : { toldDate: date, toldTime: time };
    return { ...recipient, told };
  });
  return {
    names: { groupName: group.name, centerName },
    // A moved lesson is held as on its old day. A hybrid group's day without a mode counts as in person.
    isOnline: lessonOn(group, slot.originalDate)?.deliveryMode === 'online',
    recipients: notify === false ? [] : recipients,
  };
}

/** For a message about a lesson's change: its channels, and how many of the group's students it would reach. */
export async function findReach(
  db: Database,
  { tenantId, groupId, event }: { tenantId: string; groupId: string; event: LessonEvent },
) {
  if (!EVENTS.includes(event)) throw refused('invalid_value', 'No such event');
  const [, mail, whatsApp, families] = await together(
    () => loadGroupForOverride(db, tenantId, groupId),
    () => readSettings(db, tenantId),
    () => readSettings(db, tenantId, WHATSAPP_SETTINGS_KEY),
    () => loadEnrolledRecipients(db, tenantId, groupId),
  );
  const byMail = isMailSetUp(mail);
  const byWhatsApp = isWhatsAppSetUp(whatsApp) && whatsApp.events?.[event] !== false;
  const reached = families.filter(
    ({ email, phone }) => (byMail && email?.trim()) || (byWhatsApp && dialledNumber(phone ?? '')),
  );
  const by = byMail ? (byWhatsApp ? 'both' : 'email') : byWhatsApp ? 'whatsapp' : 'nothing';
  return { by, students: families.length, reached: reached.length } as const;
}

/** Never throws: the change is stored already. */
export async function tellFamilies(
  db: Database,
  override: Override,
  recipients: NotificationRecipient[],
  payload: ChannelNotice,
): Promise<SendResult> {
  if (!recipients.length) return { results: [], anySent: false, outages: [] };
  return sendNotification({
    tenantId: override.tenantId,
    recipients,
    payload,
    reference: { type: REFERENCE_TYPE, id: override.id },
    findCause: async () =>
      db
        .select({ id: overrides.id })
        .from(overrides)
        .where(and(rowOf(override), isNull(overrides.supersedesId))),
  });
}

/** For other programs, which read from it that families were told. Never throws. */
export const stampTold = (db: Database, override: Override) =>
  db
    .update(overrides)
    .set({ notificationSentAt: now() })
    .where(rowOf(override))
    .catch(error => console.error('[lessons] notice stamp failed:', error.message));

const rowOf = ({ id, tenantId }: Override) => and(eq(overrides.id, id), eq(overrides.tenantId, tenantId));
