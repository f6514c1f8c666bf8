import { and, asc, eq, gte, inArray, isNotNull, lte } from 'drizzle-orm';
import { today } from '../../../common/day.ts';
import { occurrencesDue } from '../../../common/occurrences.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { LessonScheduleOverride as Override } from '../../../db/schema/index.ts';
import { UNANSWERED } from '../mail/send.ts';
import { type Family, loadEnrolledRecipients } from '../notifications/audience.ts';
import { addressesOf } from '../notifications/reached.ts';
import { type CheckedSlot, loadGroupForOverride } from './slot.ts';

/*
 * A family expects a lesson at the time given by the last message that reached it, or else by the weekly schedule.
 * Staff should call the families whose time is wrong, and those that no message has reached since the lesson was
 * changed. This is worked out from the log whenever a screen asks.
 */

const { emailLog, lessonScheduleOverrides: overrides } = schema;

/** The `referenceType` of messages about a changed lesson in the log. */
export const REFERENCE_TYPE = 'lesson_override';

/** A lesson is identified by its day in the weekly schedule, even if it was moved. */
export type Lesson = Pick<CheckedSlot, 'tenantId' | 'groupId' | 'originalDate'>;

interface Slot {
  date: string;
  time: string;
}

/** Without a `slot`, the family expects no lesson. */
interface Expectation {
  slot?: Slot;
  /** The change that the family was told of; missing if it goes by the weekly schedule. */
  toldBy?: Override;
}

/** A family that staff should call. */
export interface Misled {
  name: string;
  told: Slot | 'cancelled' | 'nothing';
  /** `unanswered`: it isn't known whether the last message arrived. */
  by: 'message' | 'unanswered';
}

export type LessonNews = Awaited<ReturnType<typeof findMisled>>;

/** The families to call about a lesson. None are listed once both the expected day and the actual one are over. */
export async function findMisled(db: Database, lesson: Lesson) {
  const { isWrong, isOver, actual, changes, families } = await loadExpectations(db, lesson);
  const misled = families.flatMap(({ name, expected, alsoPossible, wasNeverReached }): Misled[] => {
    const possible = [expected, ...alsoPossible];
    const wrong = possible.filter(isWrong);
    const [last] = wrong.length ? wrong.slice(-1) : wasNeverReached && !isOver(expected) ? [expected] : [];
    if (!last) return [];
    const isSure = !alsoPossible.length || wrong.length === possible.length;
    const told = last.toldBy ? (last.slot ?? 'cancelled') : 'nothing';
    return [{ name, told, by: isSure ? 'message' : 'unanswered' }];
  });
  return {
    takesPlace: actual ?? null,
    lastChange: changes.at(-1)?.id ?? null,
    students: families.length,
    misled,
  };
}

/**
 * Undone moves whose new day some family still expects. The calendar shows these families on that day, since the group
 * may no longer meet on the lesson's original one.
 */
export async function findStillExpected(db: Database, tenantId: string, from: string, to: string) {
  const undone = await db
    .select()
    .from(overrides)
    .where(
      and(
        eq(overrides.tenantId, tenantId),
        eq(overrides.action, 'rescheduled'),
        isNotNull(overrides.supersedesId),
        gte(overrides.newDate, from > today() ? from : today()),
        lte(overrides.newDate, to),
      ),
    )
    .orderBy(asc(overrides.cancelledAt));
  const lessons = Map.groupBy(undone, ({ groupId, originalDate }) => `${groupId} ${originalDate}`);
  const wrongOnes = [...lessons.values()].map(async ([lesson]) => {
    const { families, isWrong } = await loadExpectations(db, lesson as Override);
    return families.flatMap(({ expected, alsoPossible }) => [expected, ...alsoPossible]).filter(isWrong);
  });
  const stillExpected = new Set((await Promise.all(wrongOnes)).flat().map(({ toldBy }) => toldBy?.id));
  return undone.filter(({ id }) => stillExpected.has(id));
}

export async function loadExpectations(db: Database, lesson: Lesson) {
  const { tenantId, groupId, originalDate } = lesson;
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
        ),
      )
      .orderBy(asc(overrides.cancelledAt)),
    loadEnrolledRecipients(db, tenantId, groupId),
  ]);
  const messages = await loadMessages(db, changes);

  function slotBy(inForce: Override[]): Slot | undefined {
    const held = occurrencesDue(group, [originalDate], inForce).find(
      ({ status }) => status === 'scheduled' || status === 'rescheduled_target',
    );
    return held && { date: held.originalDate, time: held.originalStartTime };
  }
  const schedule: Expectation = { slot: slotBy([]) };

  function expectedAfter(change: Override): Expectation {
    const { action, newDate, newStartTime } = change;
    if (action === 'cancelled') return { toldBy: change };
    if (action !== 'rescheduled') return schedule;
    return { slot: { date: newDate ?? '', time: newStartTime ?? '' }, toldBy: change };
  }

  const families = recipients.map(family => {
    const own = messages.filter(({ reaches, isRefused }) => !isRefused && reaches(family));
    const last = own.findLastIndex(({ isSent }) => isSent);
    const lastChange = own[last]?.change;
    return {
      ...family,
      expected: lastChange ? expectedAfter(lastChange) : schedule,
      alsoPossible: own.slice(last + 1).map(({ change }) => expectedAfter(change)),
      /** Only for changes since the student joined: at the desk he was told the time that was right then. */
      wasNeverReached: !lastChange && changes.some(({ cancelledAt }) => cancelledAt > family.joinedAt),
    };
  });
  const actual = slotBy(changes.filter(({ supersedesId }) => !supersedesId));
  const isOver = ({ slot }: Expectation) => ![slot, actual].some(day => day && day.date >= today());
  const isWrong = (one: Expectation) =>
    (one.slot?.date !== actual?.date || one.slot?.time !== actual?.time) && !isOver(one);
  return { group, changes, families, actual, isWrong, isOver };
}

interface Message {
  change: Override;
  at: Date;
  to: string;
  isSent: boolean;
  /** The message surely didn't arrive. One without an answer may have. */
  isRefused?: boolean;
  reaches: (family: Family) => boolean;
}

/** The oldest first. */
async function loadMessages(db: Database, changes: Override[]): Promise<Message[]> {
  const [first] = changes;
  if (!first) return [];
  const ids = changes.map(({ id }) => id);
  const log = await db
    .select()
    .from(emailLog)
    .where(
      and(
        eq(emailLog.tenantId, first.tenantId),
        gte(emailLog.sentAt, first.createdAt), // the log is long, and its references have no index
        eq(emailLog.referenceType, REFERENCE_TYPE),
        inArray(emailLog.referenceId, ids),
      ),
    );
  return changes
    .flatMap(change => {
      const logged = log
        .filter(({ referenceId }) => referenceId === change.id)
        .map(({ toAddress, sentAt, status, errorMessage }) => ({
          change,
          at: sentAt,
          to: toAddress,
          isSent: status === 'sent',
          isRefused: status !== 'sent' && !errorMessage?.startsWith(UNANSWERED),
          reaches: (family: Family) => addressesOf(family).includes(toAddress),
        }));
      const { notificationSentAt: at } = change;
      if (!at || logged.some(({ isSent }) => isSent)) return logged;
      // Earlier versions didn't log WhatsApp messages, and only set `notificationSentAt`.
      return [
        ...logged,
        { change, at, to: '', isSent: true, reaches: ({ joinedAt }: Family) => joinedAt < at },
      ];
    })
    .sort((a, b) => Number(a.at) - Number(b.at));
}
