import { and, isNotNull, ne, or, type SQL, sql } from 'drizzle-orm';
import { addMonths, today } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { CommissionLineItem } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { inUse } from '../rows.ts';
import { closedItemsOf, type Entry, paidPartOf, readEntries, readKept } from './closed.ts';
import { computeTeacherCommission } from './compute.ts';
import type { Period } from './months.ts';
import { ofPeriod, overlapping } from './payments.ts';
import { readTaughtGroups } from './taught.ts';

const { teacherCommissionEntries: entries, teachers } = schema;

type Earned = ReturnType<typeof computeTeacherCommission>;

/**
 * The period's entry of every teacher who works on commission, also of those who have left or earned nothing.
 * In the order of their ids: two settlements at once then take their rows in turn and can't block each other.
 */
export async function computeEarnings(db: Database, ctx: Caller, { periodStart, periodEnd }: Period) {
  const period = { periodStart, periodEnd };
  const { earnings, closing } = await readEarnings(db, ctx, period, isNotNull(entries.paidAt), paidPartOf);
  const own = closing.filter(entry => entry.periodStart === periodStart && entry.periodEnd === periodEnd);
  return earnings.map(({ teacher, earned }) => {
    const paidEntry = own.find(({ teacherId }) => teacherId === teacher.id);
    const entry = {
      ...period,
      teacherId: teacher.id,
      commissionType: teacher.commissionType,
      commissionValue: teacher.commission ?? '0',
      ...earned,
      computedAmount: String(earned.computedAmount),
      ...(paidEntry && addTo(paidEntry, earned)),
    };
    return { teacherName: teacher.name, isPaid: Boolean(paidEntry), entry };
  });
}

/** The teachers who have earned what neither this period's entries hold nor another payment. */
export async function findEarnedSince(db: Database, ctx: Caller, period: Period) {
  const isHeld = or(isNotNull(entries.paidAt), ofPeriod(entries, period));
  const { earnings } = await readEarnings(db, ctx, period, isHeld);
  return earnings.filter(({ earned }) => earned.computedAmount > 0).map(({ teacher }) => teacher.id);
}

export interface Counted {
  groupId?: string;
  studentId?: string;
}

/**
 * The names of those who lose pay when this is deleted now: a month that still runs, or isn't settled since, will be
 * counted without it.
 */
export async function findUnsettledTeachers(db: Database, ctx: Caller, { groupId, studentId }: Counted) {
  const period = { periodStart: addMonths(`${today().slice(0, 8)}01`, -1), periodEnd: today() };
  const isFinal = or(isNotNull(entries.paidAt), sql`${entries.settledAt} >= ${entries.periodEnd} + 1`);
  const { earnings } = await readEarnings(db, ctx, period, isFinal);
  const isMeant = (item: CommissionLineItem) =>
    item.contribution > 0 &&
    (!groupId || item.groupId === groupId) &&
    (!studentId || (item.kind === 'percent' && item.counted?.includes(studentId)));
  return earnings.filter(({ earned }) => earned.lineItems.some(isMeant)).map(({ teacher }) => teacher.name);
}

/** What every teacher has earned beside what these entries close. */
async function readEarnings(
  db: Database,
  ctx: Caller,
  period: Period,
  which: SQL | undefined,
  partOf = (entry: Entry) => entry,
) {
  const { id, name, commissionType, commission } = teachers;
  const [earners, groupsOf, found, kept] = await Promise.all([
    db
      .select({ id, name, commissionType, commission })
      .from(teachers)
      .where(and(inUse(ctx, teachers), ne(commissionType, 'none')))
      .orderBy(id),
    readTaughtGroups(db, ctx, period),
    readEntries(db, ctx, and(overlapping(period), which)),
    readKept(db, ctx, period),
  ]);
  const closing = found.map(partOf);
  const closed = Map.groupBy(
    [...kept, ...closing.flatMap(entry => closedItemsOf(entry, groupsOf.get(entry.teacherId)))],
    item => item.groupId,
  );
  const earnings = earners.map(teacher => {
    const groups = groupsOf.get(teacher.id) ?? [];
    return { teacher, earned: computeTeacherCommission({ teacher, groups, closed, ...period }) };
  });
  return { earnings, closing };
}

/** Nothing else in it changes: it goes on telling what the teacher was paid for. */
const addTo = (
  { commissionType, commissionValue, settledAt, settledByUserId, ...entry }: Entry,
  { computedAmount, lineItems }: Earned,
) => ({
  commissionType,
  commissionValue,
  settledAt,
  settledByUserId,
  computedAmount: String(round2(Number(entry.computedAmount) + computedAmount)),
  lineItems: entry.lineItems && [
    ...entry.lineItems,
    ...lineItems.map(line => ({
      ...line,
      addedTo: { paidAt: entry.paidAt?.toJSON() ?? '', computedAmount: entry.computedAmount },
    })),
  ],
});
