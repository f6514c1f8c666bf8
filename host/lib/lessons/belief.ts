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
 * A family goes by the last message about a lesson that has reached one of its present addresses, else by the weekly
 * schedule. Whoever is told something else than the calendar says is to be called. So is, once a lesson was changed,
 * whoever no message about it has reached. Nothing of it is stored: it is worked out whenever somebody asks.
 */

const { emailLog, lessonScheduleOverrides: overrides } = schema;

/** Under which the log has the messages about a lesson's change. */
export const REFERENCE_TYPE = 'lesson_override';

/** The group's lesson of that day by the weekly schedule, wherever it went. */
export type Lesson = Pick<CheckedSlot, 'tenantId' | 'groupId' | 'originalDate'>;

interface Slot {
  date: string;
  time: string;
}

/** When the lesson takes place, if at all, by a message or by the weekly schedule. */
interface Belief {
  slot?: Slot;
  /** None for the weekly schedule. */
  toldBy?: Override;
}

/** A family that is to be called. */
export interface Misled {
  name: string;
  told: Slot | 'cancelled' | 'nothing';
  /** `unanswered`: nobody knows whether the last message has reached them. */
  by: 'message' | 'unanswered';
}

export type LessonNews = Awaited<ReturnType<typeof findMisled>>;

/** Whom to call about a lesson, as long as the day that they believe in or the true one is still to come. */
export async function findMisled(db: Database, lesson: Lesson) {
  const { isWrong, isOver, truth, changes, families } = await loadBeliefs(db, lesson);
  const misled = families.flatMap(({ name, heard, maybeHeard, isUnreached }): Misled[] => {
    const possible = [heard, ...maybeHeard];
    const wrong = possible.filter(isWrong);
    const [belief] = wrong.length ? wrong.slice(-1) : isUnreached && !isOver(heard) ? [heard] : [];
    if (!belief) return [];
    const isSure = !maybeHeard.length || wrong.length === possible.length;
    const told = belief.toldBy ? (belief.slot ?? 'cancelled') : 'nothing';
    return [{ name, told, by: isSure ? 'message' : 'unanswered' }];
  });
  return {
    takesPlace: truth ?? null,
    lastChange: changes.at(-1)?.id ?? null,
    students: families.length,
    misled,
  };
}

/**
 * The undone moves to a coming day of the range at which families still expect the lesson. Only there the calendar can
 * lead to them where the group no longer meets on the day that the lesson had left.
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
  const beliefs = [...lessons.values()].map(async ([lesson]) => {
    const { families, isWrong } = await loadBeliefs(db, lesson as Override);
    return families.flatMap(({ heard, maybeHeard }) => [heard, ...maybeHeard]).filter(isWrong);
  });
  const believed = new Set((await Promise.all(beliefs)).flat().map(({ toldBy }) => toldBy?.id));
  return undone.filter(({ id }) => believed.has(id));
}

export async function loadBeliefs(db: Database, lesson: Lesson) {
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
  const schedule: Belief = { slot: slotBy([]) };

  function beliefIn(change: Override): Belief {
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
      heard: lastChange ? beliefIn(lastChange) : schedule,
      maybeHeard: own.slice(last + 1).map(({ change }) => beliefIn(change)),
      /** Whoever joins later is told at the desk how things stand. */
      isUnreached: !lastChange && changes.some(({ cancelledAt }) => cancelledAt > family.joinedAt),
    };
  });
  const truth = slotBy(changes.filter(({ supersedesId }) => !supersedesId));
  const isOver = ({ slot }: Belief) => ![slot, truth].some(day => day && day.date >= today());
  const isWrong = (belief: Belief) =>
    (belief.slot?.date !== truth?.date || belief.slot?.time !== truth?.time) && !isOver(belief);
  return { group, changes, families, truth, isWrong, isOver };
}

interface Message {
  change: Override;
  at: Date;
  to: string;
  isSent: boolean;
  /** Neither sent nor without an answer. */
  isRefused?: boolean;
  reaches: (family: Family) => boolean;
}

/** In the order in which they arrived. */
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
        gte(emailLog.sentAt, first.createdAt), // the log is long, and has no index for the others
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
      // Earlier versions logged no WhatsApp messages, but stamped the change.
      return [
        ...logged,
        { change, at, to: '', isSent: true, reaches: ({ joinedAt }: Family) => joinedAt < at },
      ];
    })
    .sort((a, b) => Number(a.at) - Number(b.at));
}
