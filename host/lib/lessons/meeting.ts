import { and, eq, isNull } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import { asText } from '../input.ts';
import type { CheckedSlot } from './slot.ts';

const { lessonScheduleOverrides: overrides, meetingUrlHistory } = schema;

/** A missing field stays unchanged. Null or an empty text takes the group's value again. */
export interface MeetingFields {
  meetingUrlOverride?: string | null;
  leadTimeOverrideMinutes?: number | null;
}

/** Returns the lesson's override, or null if it has none and needs none. */
export async function setMeetingFields(
  db: Database,
  slot: CheckedSlot,
  input: MeetingFields,
  userId: string,
) {
  const fields = {
    meetingUrlOverride: read(input.meetingUrlOverride, link => asText(link).trim() || null),
    leadTimeOverrideMinutes: read(input.leadTimeOverrideMinutes, Number),
  };
  const { override, oldUrl } = await db.transaction(db => write(db, slot, fields, userId));
  if (!override) return null;

  const { id: overrideId, tenantId, groupId, meetingUrlOverride: newUrl } = override;
  if (newUrl !== oldUrl) {
    await db
      .insert(meetingUrlHistory)
      .values({ tenantId, groupId, source: 'override', overrideId, oldUrl, newUrl, changedBy: userId })
      .catch(error => console.error('[lessons:setMeetingOverride] audit insert failed:', error.message));
  }
  return override;
}

function read<T>(sent: unknown, convert: (value: unknown) => T) {
  if (sent === undefined) return undefined;
  return sent === null || sent === '' ? null : convert(sent);
}

async function write(db: Database, slot: CheckedSlot, fields: MeetingFields, userId: string) {
  const inForce = and(
    eq(overrides.tenantId, slot.tenantId),
    eq(overrides.groupId, slot.groupId),
    eq(overrides.originalDate, slot.originalDate),
    eq(overrides.originalStartTime, slot.originalStartTime),
    isNull(overrides.supersedesId),
  );
  const [before] = await db.select().from(overrides).where(inForce).for('update');
  if (!before && Object.values(fields).every(value => value == null)) return {};

  const statement = before
    ? db
        .update(overrides)
        .set({ ...fields, updatedAt: now() })
        .where(inForce)
    : db.insert(overrides).values({ ...slot, ...fields, action: 'meta', cancelledBy: userId });
  const [override] = await statement.returning();
  return { override, oldUrl: before?.meetingUrlOverride ?? null };
}
