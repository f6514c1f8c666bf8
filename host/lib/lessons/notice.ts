import { and, eq } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { LessonScheduleOverride } from '../../../db/schema/index.ts';
import { loadCenterName, loadEnrolledRecipients } from '../notifications/audience.ts';
import type { ChannelNotice, NotificationRecipient, SendResult } from '../notifications/notice.ts';
import { sendNotification } from '../notifications/service.ts';
import { type CheckedSlot, loadGroupForOverride } from './slot.ts';

const { lessonScheduleOverrides: overrides } = schema;

/** Read before the lesson is changed: a failure after it would leave the change standing and nobody told. */
export async function loadAudience(db: Database, { tenantId, groupId }: CheckedSlot, notify?: boolean) {
  const [group, centerName, recipients] = await Promise.all([
    loadGroupForOverride(db, tenantId, groupId),
    loadCenterName(db, tenantId),
    notify === false ? [] : loadEnrolledRecipients(db, tenantId, groupId),
  ]);
  return { groupName: group.name, centerName, recipients };
}

/** Never fails: the change stands whatever becomes of its notices. */
export async function tellFamilies(
  db: Database,
  { id, tenantId }: LessonScheduleOverride,
  recipients: NotificationRecipient[],
  payload: ChannelNotice,
): Promise<SendResult> {
  if (!recipients.length) return { results: [], anySent: false };
  const reference = { type: 'lesson_override', id };
  const notification = await sendNotification({ tenantId, recipients, payload, reference });
  if (notification.anySent) {
    await db
      .update(overrides)
      .set({ notificationSentAt: now() })
      .where(and(eq(overrides.id, id), eq(overrides.tenantId, tenantId)))
      .catch(error => console.error('[lessons] notice stamp failed:', error.message));
  }
  return notification;
}
