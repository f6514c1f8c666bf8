import { and, desc, eq, gte, isNull, lte, or, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { getDb, schema } from '../../db/client.ts';
import type { LessonScheduleOverride as Override } from '../../db/schema/index.ts';
import { type ActivityAction, recordActivity } from '../lib/activity.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { findMisled, findStillExpected, type Lesson } from '../lib/lessons/expectations.ts';
import { type MeetingFields, setMeetingFields } from '../lib/lessons/meeting.ts';
import { findReach, type LessonEvent, loadAudience, stampTold, tellFamilies } from '../lib/lessons/notice.ts';
import {
  assertHHmm,
  assertIsoDate,
  type LessonSlot,
  loadGroupForOverride,
  lockLesson,
  readSlot,
} from '../lib/lessons/slot.ts';
import type { ChannelNotice } from '../lib/notifications/notice.ts';
import { codedError, refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ofTenant, ownedRows } from '../lib/rows.ts';
import { together } from '../lib/together.ts';
import { finishBeforeEnd } from '../lib/under-way.ts';

const { lessonScheduleOverrides: overrides } = schema;
const rows = ownedRows(overrides, 'Override');

export type { LessonSlot };

/** The families are told unless `notify` is false. */
type Change = LessonSlot & { reason?: string | null; notify?: boolean };
type Move = Change & { newDate: string; newStartTime: string; newEndTime?: string | null };

/** What comes of the messages about each change, until the screen that made it asks. */
const notices = new Map<string, ReturnType<typeof tellOf>>();

export const lessonOperations = {
  /** Those in force whose lesson was due in the range, or was moved into it. */
  async listOverrides(ctx: SessionContext, filter: { from?: string; to?: string; groupId?: string } = {}) {
    const { from, to, groupId } = filter;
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
          or(inRange(overrides.originalDate), inRange(overrides.newDate)),
          groupId ? eq(overrides.groupId, groupId) : undefined,
        ),
      )
      .orderBy(desc(overrides.originalDate));
  },

  /** How many families a notice would reach: the dialog says so before it is sent. */
  async findReach(ctx: SessionContext, { groupId, event }: { groupId: string; event: LessonEvent }) {
    return findReach(getDb(), { tenantId: requireTenant(ctx), groupId, event });
  },

  async cancel(ctx: SessionContext, input: Change & { refundable?: boolean }) {
    const change = await putInForce(ctx, input, () => ({
      action: 'cancelled',
      reason: input.reason ?? null,
      refundable: Boolean(input.refundable),
    }));
    const { override, names } = change;
    const { originalDate: lessonDate, originalStartTime: lessonTime, reason } = override;
    const description = `Cancelled ${names.groupName} on ${lessonDate} ${lessonTime}`;
    const notice = { event: 'lesson_cancelled', ...names, lessonDate, lessonTime, reason } as const;
    return announce(ctx, change, notice, 'lesson.cancel', description);
  },

  async reschedule(ctx: SessionContext, input: Move) {
    const { newDate, newStartTime: newTime, newEndTime } = input;
    const change = await putInForce(ctx, input, () => {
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
    const { override, names } = change;
    const { originalDate: oldDate, originalStartTime: oldTime, reason } = override;
    const description = `Rescheduled ${names.groupName} from ${oldDate} ${oldTime} to ${newDate} ${newTime}`;
    const notice = {
      event: 'lesson_rescheduled',
      ...names,
      oldDate,
      oldTime,
      newDate,
      newTime,
      reason,
    } as const;
    return announce(ctx, change, notice, 'lesson.reschedule', description);
  },

  /** Once the families have been told of a change: who was reached, and whom to call. It answers once. */
  async awaitNotice(ctx: SessionContext, overrideId: string) {
    const key = `${requireTenant(ctx)} ${overrideId}`;
    const notice = notices.get(key);
    if (!notice) throw refused('gone', 'Nobody is being told of this change');
    notices.delete(key);
    return notice;
  },

  /** Whose family believes something else of the lesson than the calendar says. */
  async listMisled(
    ctx: SessionContext,
    { groupId, originalDate }: Pick<LessonSlot, 'groupId' | 'originalDate'>,
  ) {
    assertIsoDate(originalDate, 'originalDate');
    return findMisled(getDb(), { tenantId: requireTenant(ctx), groupId, originalDate });
  },

  /** Moves to a day of the range that were undone, while some family still expects the lesson there. */
  async listStillExpected(ctx: SessionContext, { from, to }: { from: string; to: string }) {
    assertIsoDate(from, 'from');
    assertIsoDate(to, 'to');
    return findStillExpected(getDb(), requireTenant(ctx), from, to);
  },

  /**
   * Nothing is deleted: the undone row and the row that undid it point at each other. The lesson keeps what it has of
   * its own, a link or a lead time.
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
    const [news] = await Promise.all([
      findNews(reverted),
      record(ctx, 'lesson.revert', 'Reverted lesson override', reverted),
    ]);
    return { ...reverted, news };
  },

  async setMeetingOverride(ctx: SessionContext, input: LessonSlot & MeetingFields) {
    const slot = await admit(ctx, input);
    const { name, deliveryMode } = await loadGroupForOverride(getDb(), slot.tenantId, slot.groupId);
    if (deliveryMode === 'offline') {
      throw codedError('NOT_ONLINE_GROUP', 'Group is not online — meeting override does not apply');
    }
    const override = await setMeetingFields(getDb(), ctx, slot, input);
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

/** Checks that the caller may change lessons, and which one he names. */
async function admit(ctx: SessionContext, input: LessonSlot) {
  await requirePermission(ctx, 'schedule.manage');
  return readSlot(requireTenant(ctx), input);
}

type NewOverride = Omit<typeof overrides.$inferInsert, keyof ReturnType<typeof readSlot>>;

/**
 * Stores the change, and answers which families to tell and the names for their message. The lesson may have a row that
 * only holds its own link: that row takes the change and keeps the link. Any other row means that it was changed before.
 */
function putInForce(ctx: SessionContext, input: Change, readChange: () => NewOverride) {
  // A transaction's outcome is known even if its answer is lost. A second try would be refused, and nobody told.
  return getDb().transaction(async db => {
    const [, { values, ...told }] = await together(
      () => requirePermission(ctx, 'schedule.manage', db),
      async () => {
        const slot = readSlot(requireTenant(ctx), input);
        const change = readChange();
        const [lesson, told] = await together(
          () => lockLesson(db, ctx, slot),
          () => loadAudience(db, slot, input.notify),
        );
        return { values: { ...lesson, ...change, cancelledBy: ctx.user.id }, ...told };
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

type Stored = Awaited<ReturnType<typeof putInForce>>;

/** Answers before the families have been told, which takes seconds for thirty of them. */
async function announce(
  ctx: SessionContext,
  change: Stored,
  notice: ChannelNotice,
  action: ActivityAction,
  description: string,
) {
  const { override } = change;
  const recorded = record(ctx, action, description, override);
  notices.set(`${override.tenantId} ${override.id}`, finishBeforeEnd(tellOf(change, notice)));
  await recorded;
  return { override };
}

async function tellOf({ override, audience }: Stored, notice: ChannelNotice) {
  const notification = await tellFamilies(getDb(), override, audience, notice);
  const [news] = await Promise.all([
    findNews(override),
    notification.anySent && stampTold(getDb(), override),
  ]);
  return { notification, news };
}

/** Asked after the messages, for another desk may have changed the lesson meanwhile. Null if the database is away. */
const findNews = (lesson: Lesson) =>
  findMisled(getDb(), lesson).catch(error => {
    console.error('[lessons] who believes otherwise is not known:', error.message);
    return null;
  });

const record = (ctx: SessionContext, action: ActivityAction, description: string, { id }: Override) =>
  recordActivity(ctx, action, description, { resourceType: 'lesson_override', resourceId: id });
