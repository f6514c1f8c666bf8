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
      .orderBy(entries.paidAt, entries.teacherId) // unpaid ones last, for `findSettledTeachers`
      .for('update'),
    db
      .select({ id, name, commissionType, commission })
      .from(teachers)
      .where(and(inUse(ctx, teachers), ne(commissionType, 'none')))
      .orderBy(id),
    readTaughtGroups(db, ctx, period),
  ]);
  const settledTeacherOf = findSettledTeachers(stored);
  const groupsOf = Map.groupBy(groups, group => settledTeacherOf.get(group.id) ?? group.teacherId);
  return earners.map(({ id: teacherId, name: teacherName, ...terms }) => {
    const before = stored.find(entry => entry.teacherId === teacherId);
    // A paid entry keeps its amount. Later lessons and students are added at the same rate.
    const paid = before?.paidAt ? before : undefined;
    const teacher = paid ? { commissionType: paid.commissionType, commission: paid.commissionValue } : terms;
    const taught = groupsOf.get(teacherId) ?? [];
    const isNew = (at: Date) => !paid || at > paid.settledAt;
    const open = taught.map(group => ({
      ...group,
      stays: group.stays.filter(({ joinedAt }) => isNew(joinedAt)),
      lessons: group.lessons.filter(isNew),
    }));
    const earned = computeTeacherCommission({ teacher, groups: open, ...period });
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
 * The teachers who are paid for a group even if it has another one now, by the group's id. They are known from entries
 * that were settled on the period's last day or later. If two entries contain a group, since its first teacher was paid
 * early, the unpaid one counts: it comes last.
 */
function findSettledTeachers(stored: TeacherCommissionEntry[]) {
  const atTheEnd = stored.filter(({ settledAt, periodEnd }) => localDay(settledAt) >= periodEnd);
  return new Map(
    atTheEnd.flatMap(({ teacherId, lineItems }) =>
      (lineItems ?? []).map(({ groupId }) => [groupId, teacherId] as const),
    ),
  );
}
