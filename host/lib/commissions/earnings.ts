import { and, ne } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Caller } from '../identity/tenant.ts';
import { inUse } from '../rows.ts';
import { computeTeacherCommission } from './compute.ts';
import type { Period } from './months.ts';
import { readTaughtGroups } from './taught.ts';

const { teachers } = schema;

/**
 * The period's entry of every teacher who works on commission, also of those who have left or earned nothing.
 * In the order of their ids: two settlements at once then take their rows in turn and can't block each other.
 */
export async function computeEarnings(db: Database, ctx: Caller, { periodStart, periodEnd }: Period) {
  const period = { periodStart, periodEnd };
  const { id, name, commissionType, commission } = teachers;
  const [earners, groupsOf] = await Promise.all([
    db
      .select({ id, name, commissionType, commission })
      .from(teachers)
      .where(and(inUse(ctx, teachers), ne(commissionType, 'none')))
      .orderBy(id),
    readTaughtGroups(db, ctx, period),
  ]);
  return earners.map(teacher => {
    const earned = computeTeacherCommission({ teacher, groups: groupsOf.get(teacher.id) ?? [], ...period });
    const entry = {
      ...period,
      ...earned,
      teacherId: teacher.id,
      commissionType: teacher.commissionType,
      commissionValue: teacher.commission ?? '0',
      computedAmount: String(earned.computedAmount),
    };
    return { teacherName: teacher.name, entry };
  });
}
