import { and, desc, eq, exists, isNotNull, isNull, or, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import { loadCenterName, loadEnrolledRecipients } from '../notifications/audience.ts';
import type { ChannelNotice, NotificationRecipient, SendResult } from '../notifications/notice.ts';
import { findUnreached, sentAbout } from '../notifications/reached.ts';
import { sendNotification } from '../notifications/service.ts';
import { type CheckedSlot, loadGroupForOverride } from './slot.ts';

const { lessonScheduleOverrides: overrides } = schema;

const REFERENCE_TYPE = 'lesson_override';
const referenceTo = ({ id }: Override) => ({ type: REFERENCE_TYPE, id });

/** Read before the lesson is changed: a failure after it would leave the change standing and nobody told. */
export async function loadAudience(db: Database, slot: CheckedSlot, notify?: boolean) {
  const { tenantId, groupId } = slot;
  const [group, centerName, recipients, toldBefore] = await Promise.all([
    loadGroupForOverride(db, tenantId, groupId),
    loadCenterName(db, tenantId),
    notify === false ? [] : loadEnrolledRecipients(db, tenantId, groupId),
    findToldSlot(db, slot),
  ]);
  return { groupName: group.name, centerName, ...toldBefore, recipients };
}

/** Where families expect a lesson whose move was undone after they had heard of it. */
async function findToldSlot(db: Database, { tenantId, groupId, originalDate }: CheckedSlot) {
  const [last] = await db
    .select()
    .from(overrides)
    .where(
      and(
        eq(overrides.tenantId, tenantId),
        eq(overrides.groupId, groupId),
        eq(overrides.originalDate, originalDate),
        hasBeenTold(db),
      ),
    )
    .orderBy(desc(overrides.cancelledAt))
    .limit(1);
  return last?.action === 'rescheduled' ? { toldDate: last.newDate, toldTime: last.newStartTime } : {};
}

/** Never fails: the change stands whatever becomes of its notices. */
export async function tellFamilies(
  db: Database,
  override: Override,
  recipients: NotificationRecipient[],
  payload: ChannelNotice,
): Promise<SendResult> {
  if (!recipients.length) return { results: [], anySent: false };
  const { tenantId } = override;
  const row = and(eq(overrides.id, override.id), eq(overrides.tenantId, tenantId));
  const notification = await sendNotification({
    tenantId,
    recipients,
    payload,
    reference: referenceTo(override),
    findGround: async () =>
      db
        .select({ id: overrides.id })
        .from(overrides)
        .where(and(row, isNull(overrides.supersedesId))),
  });
  if (notification.anySent) {
    await db
      .update(overrides)
      .set({ notificationSentAt: now() })
      .where(row)
      .catch(error => console.error('[lessons] notice stamp failed:', error.message));
  }
  return notification;
}

export async function wereFamiliesTold(db: Database, { id, tenantId }: Override) {
  const found = await db
    .select({ id: overrides.id })
    .from(overrides)
    .where(and(eq(overrides.id, id), eq(overrides.tenantId, tenantId), hasBeenTold(db)))
    .catch(() => [id]); // one call too many does less harm than none
  return found.length > 0;
}

/** Families hear of a change one by one, and it is stamped only after the last. */
const hasBeenTold = (db: Database) =>
  or(
    isNotNull(overrides.notificationSentAt),
    exists(
      db
        .select()
        .from(schema.emailLog)
        .where(sentAbout(overrides.tenantId, REFERENCE_TYPE, sql`${overrides.id}::text`)),
    ),
  );

/** Which students' families no message about the change has reached, and how many it has. */
export async function findUntold(db: Database, override: Override) {
  const { tenantId, groupId } = override;
  const recipients = await loadEnrolledRecipients(db, tenantId, groupId);
  const untold = await findUnreached(db, tenantId, referenceTo(override), recipients);
  return { untold: untold.map(({ name }) => name), told: recipients.length - untold.length };
}
