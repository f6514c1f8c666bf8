import { and, ne } from 'drizzle-orm';
import { localDay } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { TeacherCommissionEntry } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { inUse, ofTenant } from '../rows.ts';
import { computeTeacherCommission } from './compute.ts';
import type { Period } from './months.ts';
import { ofPeriod } from './payments.ts';
import { readTaughtGroups } from './taught.ts';

const { teacherCommissionEntries: entries, teachers } = schema;

/**
 * The period's entry of every teacher who works on commission, as a settlement leaves it, also of those who have left
 * or earned nothing; and what he had `before`.
 */
export async function computeEntries(db: Database, ctx: Caller, { periodStart, periodEnd }: Period) {
  const period = { periodStart, periodEnd };
  const { id, name, commissionType, commission } = teachers;
  const [stored, earners, groups] = await Promise.all([
    db
      .select()
      .from(entries)
      .where(and(ofTenant(ctx, entries), ofPeriod(entries, period)))
      .orderBy(entries.paidAt, entries.teacherId) // those that aren't paid come last, for `findKeepers`
      .for('update'),
    db
      .select({ id, name, commissionType, commission })
      .from(teachers)
      .where(and(inUse(ctx, teachers), ne(commissionType, 'none')))
      .orderBy(id),
    readTaughtGroups(db, ctx, period),
  ]);
  const keeperOf = findKeepers(stored);
  const groupsOf = Map.groupBy(groups, group => keeperOf.get(group.id) ?? group.teacherId);
  return earners.map(({ id: teacherId, name: teacherName, ...terms }) => {
    const before = stored.find(entry => entry.teacherId === teacherId);
    // What is paid stays as it was, and what has come since counts at the same terms.
    const paid = before?.paidAt ? before : undefined;
    const teacher = paid ? { commissionType: paid.commissionType, commission: paid.commissionValue } : terms;
    const taught = groupsOf.get(teacherId) ?? [];
    const earned = computeTeacherCommission({ teacher, groups: taught, since: paid?.settledAt, ...period });
    const entry = {
      ...period,
      teacherId,
      commissionType: teacher.commissionType,
      commissionValue: teacher.commission ?? '0',
      computedAmount: String(round2(Number(paid?.computedAmount ?? 0) + earned.computedAmount)),
      lineItems: [...(paid?.lineItems ?? []), ...earned.lineItems],
      warnings: paid?.warnings ?? earned.warnings,
    };
    return { teacherName, before, entry };
  });
}

/**
 * The teacher whom a group counts for, by its id: who had it when the period was settled on its last day or later, and
 * not who has it now. Two entries name a group that was handed on after its first teacher had been paid early. Then the
 * one that isn't paid yet counts: it comes last.
 */
function findKeepers(stored: TeacherCommissionEntry[]) {
  const atTheEnd = stored.filter(({ settledAt, periodEnd }) => localDay(settledAt) >= periodEnd);
  return new Map(
    atTheEnd.flatMap(({ teacherId, lineItems }) =>
      (lineItems ?? []).map(({ groupId }) => [groupId, teacherId] as const),
    ),
  );
}
