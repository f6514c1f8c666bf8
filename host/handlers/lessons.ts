import { and, desc, eq, gte, isNull, lte, or, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { getDb, schema } from '../../db/client.ts';
import type { LessonScheduleOverride as Override } from '../../db/schema/index.ts';
import { type ActivityAction, recordActivity } from '../lib/activity.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { findMisled } from '../lib/lessons/expectations.ts';
import { type MeetingFields, setMeetingFields } from '../lib/lessons/meeting.ts';
import { findReach, type LessonEvent, loadAudience, stampTold, tellFamilies } from '../lib/lessons/notice.ts';
import {
  assertHHmm,
  assertIsoDate,
  type LessonSlot,
  loadGroupForOverride,
  readSlot,
} from '../lib/lessons/slot.ts';
import type { ChannelNotice, SendResult } from '../lib/notifications/notice.ts';
import { codedError, refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ofTenant, ownedRows } from '../lib/rows.ts';
import { together } from '../lib/together.ts';
import { finishBeforeEnd } from '../lib/under-way.ts';

const { lessonScheduleOverrides: overrides } = schema;
const rows = ownedRows(overrides, 'Override');

export type { LessonSlot };

type Change = LessonSlot & {
  reason?: string | null;
  /** Families are told unless it is false. */
  notify?: boolean;
  /** Answers once the change is stored, and `awaitNotice` after the last message. */
  withoutWaiting?: boolean;
};
export type Move = Change & { newDate: string; newStartTime: string; newEndTime?: string | null };

interface NoticeUnderWay {
  override: Override;
  result: Promise<SendResult>;
}

/** The messages about each change, until their result has been returned. */
const notices = new Set<NoticeUnderWay>();

export const lessonOperations = {
  /** Overrides that aren't undone, if their lesson was due in the range; `withMovedIn`: or was moved into it. */
  async listOverrides(
    ctx: SessionContext,
    filter: { from?: string; to?: string; groupId?: string; withMovedIn?: boolean } = {},
  ) {
    const { from, to, groupId, withMovedIn } = filter;
    if (from) assertIsoDate(from, 'from');
    if (to) assertIsoDate(to, 'to');
    const inRange = (day: PgColumn) => and(from ? gte(day, from) : undefined, to ? lte(day, to) : undefined);
    return getDb()
      .select()
      .from(overrides)
      .where(
        and(
          ofTenant(ctx, overrides),
          isNull(overrides.supersedesId),
          or(inRange(overrides.originalDate), withMovedIn ? inRange(overrides.newDate) : undefined),
          groupId ? eq(overrides.groupId, groupId) : undefined,
        ),
      )
      .orderBy(desc(overrides.originalDate));
  },

  async findReach(ctx: SessionContext, { groupId, event }: { groupId: string; event: LessonEvent }) {
    return findReach(getDb(), { tenantId: requireTenant(ctx), groupId, event });
  },

  async cancel(ctx: SessionContext, input: Change & { refundable?: boolean }) {
    const change = await storeChange(ctx, input, () => ({
      action: 'cancelled',
      reason: input.reason ?? null,
      refundable: Boolean(input.refundable),
    }));
    const { override, names, isOnline } = change;
    const { originalDate: lessonDate, originalStartTime: lessonTime, reason } = override;
    const description = `Cancelled ${names.groupName} on ${lessonDate} ${lessonTime}`;
    const notice = { event: 'lesson_cancelled', ...names, isOnline, lessonDate, lessonTime, reason } as const;
    return announce(ctx, input, change, notice, 'lesson.cancel', description);
  },

  async reschedule(ctx: SessionContext, input: Move) {
    const { newDate, newStartTime: newTime, newEndTime } = input;
    const change = await storeChange(ctx, input, () => {
      assertIsoDate(newDate, 'newDate');
      assertHHmm(newTime, 'newStartTime');
      if (newEndTime) assertHHmm(newEndTime, 'newEndTime');
      return {
        action: 'rescheduled',
        reason: input.reason ?? null,
        newDate,
        newStartTime: newTime,
        newEndTime: newEndTime || null,
      };
    });
    const { override, names, isOnline } = change;
    const { originalDate: oldDate, originalStartTime: oldTime, reason } = override;
    const description = `Rescheduled ${names.groupName} from ${oldDate} ${oldTime} to ${newDate} ${newTime}`;
    const notice = {
      event: 'lesson_rescheduled',
      ...names,
      isOnline,
      oldDate,
      oldTime,
      newDate,
      newTime,
      reason,
    } as const;
    return announce(ctx, input, change, notice, 'lesson.reschedule', description);
  },

  /** Waits for the last message about a change. Returns the result only once. */
  async awaitNotice(ctx: SessionContext, overrideId: string) {
    const tenantId = requireTenant(ctx);
    const notice = notices
      .values()
      .find(({ override }) => override.id === overrideId && override.tenantId === tenantId);
    if (!notice) throw refused('gone', 'Nobody is being told of this change');
    return resultOf(notice);
  },

  /** The families to call about a lesson. Waits for messages about it that this computer is still sending. */
  async listMisled(
    ctx: SessionContext,
    { groupId, originalDate }: Pick<LessonSlot, 'groupId' | 'originalDate'>,
  ) {
    assertIsoDate(originalDate, 'originalDate');
    const tenantId = requireTenant(ctx);
    // Also visits notices that are added meanwhile.
    for (const { override, result } of notices) {
      if (override.groupId === groupId && override.originalDate === originalDate) await result;
    }
    return findMisled(getDb(), { tenantId, groupId, originalDate });
  },

  /**
   * Deletes nothing: the undone override and the new one refer to each other. The lesson keeps its own link and lead
   * time.
   */
  async revertOverride(ctx: SessionContext, input: { overrideId: string; reason?: string | null }) {
    await requirePermission(ctx, 'schedule.manage');
    if (!input.overrideId) throw refused('invalid_value', 'overrideId is required');
    const reverted = await getDb().transaction(async db => {
      const undone = await rows.lock(db, ctx, input.overrideId);
      if (undone.supersedesId) throw refused('already_undone', 'This override has already been superseded');
      const { tenantId, groupId, originalDate, originalStartTime, originalEndTime } = undone;
      const { meetingUrlOverride, leadTimeOverrideMinutes } = undone;
      const lesson = { tenantId, groupId, originalDate, originalStartTime, originalEndTime };
      const cancelledBy = ctx.user.id;
      const [reverted] = (await db
        .insert(overrides)
        .values({ ...lesson, action: 'reverted', reason: input.reason, cancelledBy, supersedesId: undone.id })
        .returning()) as [Override];
      await rows.update(db, ctx, undone.id, { supersedesId: reverted.id });
      if (undone.action !== 'meta' && (meetingUrlOverride || leadTimeOverrideMinutes !== null)) {
        const own = { meetingUrlOverride, leadTimeOverrideMinutes };
        await db.insert(overrides).values({ ...lesson, ...own, action: 'meta', cancelledBy });
      }
      return reverted;
    });
    await record(ctx, 'lesson.revert', 'Reverted lesson override', reverted);
    return reverted;
  },

  async setMeetingOverride(ctx: SessionContext, input: LessonSlot & MeetingFields) {
    await requirePermission(ctx, 'schedule.manage');
    const slot = readSlot(requireTenant(ctx), input);
    const { name, deliveryMode } = await loadGroupForOverride(getDb(), slot.tenantId, slot.groupId);
    if (deliveryMode === 'offline') {
      throw codedError('NOT_ONLINE_GROUP', 'Group is not online — meeting override does not apply');
    }
    const override = await setMeetingFields(getDb(), slot, input, ctx.user.id);
    if (!override) return null;
    const { originalDate, originalStartTime } = override;
    const description = `Set meeting override for ${name} on ${originalDate} ${originalStartTime}`;
    await record(ctx, 'lesson.meeting_override', description, override);
    return override;
  },
};

export function registerLessonsHandlers() {
  register('lessons', lessonOperations);
}

type NewOverride = Omit<typeof overrides.$inferInsert, keyof ReturnType<typeof readSlot>>;

/**
 * Returns the stored change with the families to tell and the names for their message. If the lesson has an override
 * that only holds its own link, the change goes into that row. Any other override means that the lesson was changed
 * before.
 */
function storeChange(ctx: SessionContext, input: Change, readChange: () => NewOverride) {
  // A transaction's outcome is known even if the answer is lost: a second try would be refused, and no family told.
  return getDb().transaction(async db => {
    const [, { values, ...told }] = await together(
      () => requirePermission(ctx, 'schedule.manage', db),
      async () => {
        const slot = readSlot(requireTenant(ctx), input);
        const change = readChange();
        const values = { ...slot, ...change, cancelledBy: ctx.user.id };
        return { values, ...(await loadAudience(db, values, input.notify)) };
      },
    );
    const [override] = await db
      .insert(overrides)
      .values(values)
      .onConflictDoUpdate({
        target: [overrides.groupId, overrides.originalDate, overrides.originalStartTime],
        targetWhere: isNull(overrides.supersedesId),
        set: { ...values, cancelledAt: sql`now()` },
        setWhere: and(ofTenant(ctx, overrides), eq(overrides.action, 'meta')),
      })
      .returning();
    if (override) return { override, ...told };
    throw codedError('LESSON_OVERRIDE_EXISTS', 'This lesson has already been cancelled or rescheduled.');
  });
}

type Stored = Awaited<ReturnType<typeof storeChange>>;

/** Tells the families. The messages take half a minute for a full group. */
async function announce(
  ctx: SessionContext,
  { withoutWaiting }: Change,
  change: Stored,
  payload: ChannelNotice,
  action: ActivityAction,
  description: string,
) {
  const { override } = change;
  // First, since an insert would wait for what the messages read.
  const recorded = record(ctx, action, description, override);
  const notice = { override, result: finishBeforeEnd(sendNotices(change, payload)) };
  notices.add(notice);
  await recorded;
  const notification = withoutWaiting ? { results: [], anySent: false } : await resultOf(notice);
  return { override, notification };
}

const resultOf = (notice: NoticeUnderWay) => notice.result.finally(() => notices.delete(notice));

async function sendNotices({ override, recipients }: Stored, payload: ChannelNotice) {
  const notification = await tellFamilies(getDb(), override, recipients, payload);
  if (notification.anySent) await stampTold(getDb(), override);
  return notification;
}

const record = (ctx: SessionContext, action: ActivityAction, description: string, { id }: Override) =>
  recordActivity(ctx, action, description, { resourceType: 'lesson_override', resourceId: id });
