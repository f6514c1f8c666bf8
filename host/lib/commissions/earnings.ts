import { and, ne } from 'drizzle-orm';
import { localDay } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
import { type Database, schema } from '../../../db/client.ts';
import type {
  CommissionLineItem,
  CommissionWarning,
  TeacherCommissionEntry,
} from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { inUse, ofTenant } from '../rows.ts';
import { computeTeacherCommission } from './compute.ts';
import type { Period } from './months.ts';
import { ofPeriod } from './payments.ts';
import { readTaughtGroups } from './taught.ts';

const { teacherCommissionEntries: entries, teachers } = schema;

/**
 * The entries that a settlement of the period stores: one for each teacher with a commission, even if he has left or
 * earned nothing. `before` is the stored entry.
 */
export async function computeEntries(db: Database, ctx: Caller, { periodStart, periodEnd }: Period) {
  const period = { periodStart, periodEnd };
  const { id, name, commissionType, commission } = teachers;
  const [stored, earners, groups] = await Promise.all([
    db
      .select()
      .from(entries)
      .where(and(ofTenant(ctx, entries), ofPeriod(entries, period)))
      .orderBy(entries.paidAt, entries.teacherId) // for `findSettledTeachers`
      .for('update'),
    db
      .select({ id, name, commissionType, commission })
      .from(teachers)
      .where(and(inUse(ctx, teachers), ne(commissionType, 'none')))
      .orderBy(id),
    readTaughtGroups(db, ctx, period),
  ]);
  const settled = stored.map(splitAtPayment);
  const settledTeacherOf = findSettledTeachers(settled);
  const groupsOf = Map.groupBy(groups, group => settledTeacherOf.get(group.id) ?? group.teacherId);
  const paidOf = Map.groupBy(
    settled.flatMap(({ paid }) => paid?.lineItems ?? []),
    ({ groupId }) => groupId,
  );
  return earners.map(({ id: teacherId, name: teacherName, ...terms }) => {
    const before = settled.find(entry => entry.teacherId === teacherId);
    // A paid entry keeps its amount and terms. What is added to it is counted anew until it is paid too.
    const paid = before?.paid;
    const teacher = paid
      ? { commissionType: before.commissionType, commission: before.commissionValue }
      : terms;
    const taught = groupsOf.get(teacherId) ?? [];
    const earned = computeTeacherCommission({
      teacher,
      groups: taught.map(group => ({ ...group, paid: paidOf.get(group.id) ?? [] })),
      ...period,
    });
    const addedTo = paid && { paidAt: paid.paidAt, computedAmount: paid.computedAmount };
    const entry = {
      ...period,
      teacherId,
      commissionType: teacher.commissionType,
      commissionValue: teacher.commission ?? '0',
      computedAmount: String(round2(Number(paid?.computedAmount ?? 0) + earned.computedAmount)),
      lineItems: [...(paid?.lineItems ?? []), ...earned.lineItems.map(item => ({ ...item, addedTo }))],
      warnings: earned.warnings,
    };
    return { teacherName, before, entry };
  });
}

/** Separates what an entry was paid for from what the last settlement has counted. */
function splitAtPayment(entry: TeacherCommissionEntry) {
  const paidAt = entry.paidAt?.toJSON();
  const { paid = [], counted = [] } = Object.groupBy(entry.lineItems ?? [], ({ addedTo }) =>
    paidAt && addedTo?.paidAt !== paidAt ? 'paid' : 'counted',
  );
  const computedAmount = counted[0]?.addedTo?.computedAmount ?? entry.computedAmount;
  return { ...entry, counted, paid: paidAt ? { paidAt, computedAmount, lineItems: paid } : undefined };
}

/**
 * The teachers who earn from a group even if it has another one now, by the group's id. They are known from entries
 * that were settled on the period's last day or later. What was paid before that day doesn't tell, since the group may
 * have got another teacher after it. If two entries name a group, the one that counted it last has it.
 */
function findSettledTeachers(settled: ReturnType<typeof splitAtPayment>[]) {
  const atTheEnd = settled.filter(({ settledAt, periodEnd }) => localDay(settledAt) >= periodEnd);
  return new Map([
    ...atTheEnd.flatMap(entry => namedIn(paidAtTheEnd(entry), entry.teacherId)),
    ...atTheEnd.flatMap(({ teacherId, warnings }) => namedIn(warnings, teacherId)),
    ...atTheEnd.flatMap(({ teacherId, counted }) => namedIn(counted, teacherId)),
  ]);
}

/** Each item was paid by the first payment after the one that it was added to. */
function paidAtTheEnd({ paid, periodEnd }: ReturnType<typeof splitAtPayment>) {
  if (!paid) return [];
  const addedAfter = ({ addedTo }: CommissionLineItem) => addedTo?.paidAt ?? '';
  const payments = [...paid.lineItems.map(addedAfter), paid.paidAt];
  const early = payments.filter(at => at && localDay(new Date(at)) < periodEnd);
  return paid.lineItems.filter(item => early.every(at => at <= addedAfter(item)));
}

const namedIn = (list: (CommissionLineItem | CommissionWarning)[] | null | undefined, teacherId: string) =>
  (list ?? []).flatMap(one => ('groupId' in one ? [[one.groupId, teacherId] as const] : []));
