import { and, asc, desc, eq, gte, inArray, ne } from 'drizzle-orm';
import { today } from '../../../common/day.ts';
import { occurrencesDue } from '../../../common/occurrences.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import { loadEnrolledRecipients } from '../notifications/audience.ts';
import { addressesOf } from '../notifications/reached.ts';
import { type CheckedSlot, loadGroupForOverride } from './slot.ts';

/*
 * A family expects a lesson at the time given by the last message that reached it, or else by the weekly schedule.
 * Staff have to call the families whose time is wrong. This is worked out from the log whenever a screen asks.
 */

const { emailLog, lessonScheduleOverrides: overrides } = schema;

/** The `referenceType` of messages about a changed lesson in the log. */
export const REFERENCE_TYPE = 'lesson_override';

/** A lesson is identified by its day in the weekly schedule, even if it was moved. */
type Lesson = Pick<CheckedSlot, 'tenantId' | 'groupId' | 'originalDate'>;

/** If a change is undone sooner, it was a slip, and nobody has called the families about it. */
const SLIP_MS = 2 * 60_000;

interface Slot {
  date: string;
  time: string;
}

/** A family that staff have to call. */
export interface Misled {
  studentId: string;
  name: string;
  /** The one that gets messages, or else another of the family's. As it was typed. */
  phone: string | null;
  /** `perhaps`: no message reached it, but somebody may have called about a change that was undone. */
  told: Slot | 'cancelled' | 'nothing' | 'perhaps';
}

/** The families to call about a lesson. None are listed once the actual day and those they may expect are over. */
export async function findMisled(db: Database, lesson: Lesson) {
  const { group, actual, families, calledTo, mayHaveBeenCalled } = await loadExpectations(db, lesson);
  const misled = families.flatMap(({ studentId, name, phoneToCall, toldBy, expected }): Misled[] => {
    const isOver = ![expected, actual, calledTo].some(slot => slot && slot.date >= today());
    const isRight = expected?.date === actual?.date && expected?.time === actual?.time;
    if (isOver || (isRight && (toldBy || !mayHaveBeenCalled))) return [];
    const told = toldBy ? (expected ?? 'cancelled') : isRight ? 'perhaps' : 'nothing';
    return [{ studentId, name, phone: phoneToCall, told }];
  });
  return { groupName: group.name, takesPlace: actual ?? null, misled };
}

export async function loadExpectations(db: Database, { tenantId, groupId, originalDate }: Lesson) {
  const [group, changes, recipients] = await Promise.all([
    loadGroupForOverride(db, tenantId, groupId),
    db
      .select()
      .from(overrides)
      .where(
        and(
          eq(overrides.tenantId, tenantId),
          eq(overrides.groupId, groupId),
          eq(overrides.originalDate, originalDate),
          ne(overrides.action, 'meta'),
        ),
      )
      .orderBy(asc(overrides.createdAt)),
    loadEnrolledRecipients(db, tenantId, groupId),
  ]);
  const messages = await loadMessages(db, changes);

  function slotBy(inForce: Override[]): Slot | undefined {
    const held = occurrencesDue(group, [originalDate], inForce).find(
      ({ status }) => status === 'scheduled' || status === 'rescheduled_target',
    );
    return held && { date: held.originalDate, time: held.originalStartTime };
  }

  const families = recipients.map(family => {
    const addresses = addressesOf(family);
    const last = messages.find(({ toAddress }) => addresses.includes(toAddress));
    /** The change that the family was told of; missing if it goes by the weekly schedule. */
    const toldBy = changes.find(({ id }) => id === last?.referenceId);
    return {
      ...family,
      toldBy,
      /** Undefined if the family expects no lesson. */
      expected: toldBy ? newSlotOf(toldBy) : slotBy([]),
    };
  });
  const inForce = changes.filter(({ supersedesId }) => !supersedesId);
  // Not simply the last undone change: if that was a slip, the calls about the one before may still be under way.
  const calledAbout = changes
    .filter(({ action }) => action === 'reverted')
    .map(undo =>
      changes.find(
        ({ id, cancelledAt }) => id === undo.supersedesId && +undo.cancelledAt - +cancelledAt > SLIP_MS,
      ),
    )
    .findLast(Boolean);
  return {
    group,
    families,
    /** Where the lesson had been moved to, if somebody may have called the families about it. */
    calledTo: calledAbout && newSlotOf(calledAbout),
    mayHaveBeenCalled: !inForce.length && Boolean(calledAbout),
    actual: slotBy(inForce),
  };
}

const newSlotOf = ({ newDate, newStartTime }: Override): Slot | undefined =>
  newDate && newStartTime ? { date: newDate, time: newStartTime } : undefined;

/** Those that were sent, the newest first. */
async function loadMessages(db: Database, changes: Override[]) {
  const [first] = changes;
  if (!first) return [];
  return db
    .select({ toAddress: emailLog.toAddress, referenceId: emailLog.referenceId })
    .from(emailLog)
    .where(
      and(
        eq(emailLog.tenantId, first.tenantId),
        gte(emailLog.sentAt, first.createdAt), // the log is long, and its references have no index
        eq(emailLog.referenceType, REFERENCE_TYPE),
        eq(emailLog.status, 'sent'),
        inArray(
          emailLog.referenceId,
          changes.map(({ id }) => id),
        ),
      ),
    )
    .orderBy(desc(emailLog.sentAt));
}
