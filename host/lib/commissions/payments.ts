import { and, eq, gte, inArray, isNotNull, lte, type SQL, sql } from 'drizzle-orm';
import { round2 } from '../../../common/money.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { TeacherCommissionEntry } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant, referredBy } from '../rows.ts';
import type { Period } from './months.ts';

const { teacherCommissionAudit: audit, teacherCommissionEntries: entries, teachers } = schema;

type Amounts = Pick<TeacherCommissionEntry, 'computedAmount' | 'adjustment'>;

export const overlapping = ({ periodStart, periodEnd }: Period) =>
  and(lte(entries.periodStart, periodEnd), gte(entries.periodEnd, periodStart));

export const ofPeriod = (table: typeof entries | typeof audit, { periodStart, periodEnd }: Period) =>
  and(eq(table.periodStart, periodStart), eq(table.periodEnd, periodEnd));

export async function readPayments(db: Database, ctx: Caller, which: SQL | undefined) {
  const { id, teacherId, periodStart, periodEnd, computedAmount, adjustment, paidAt } = entries;
  const wanted = and(ofTenant(ctx, entries), which);
  const paid = db
    .select({ id })
    .from(entries)
    .where(and(wanted, isNotNull(paidAt)));
  const groupIds = sql<string[] | null>`jsonb_path_query_array(${entries.lineItems}, '$[*].groupId')`;
  const { entryId, action, afterValue, createdAt } = audit;
  const [found, steps] = await Promise.all([
    db
      .select({
        entry: { id, teacherId, periodStart, periodEnd, paidAt },
        amounts: { computedAmount, adjustment },
        teacherName: teachers.name,
        groupIds,
      })
      .from(entries)
      .innerJoin(teachers, referredBy(ctx, teachers, teacherId))
      .where(wanted)
      .orderBy(periodStart, periodEnd, teachers.name),
    db
      .select({ entryId, afterValue })
      .from(audit)
      .where(and(ofTenant(ctx, audit), eq(action, 'paid'), inArray(entryId, paid)))
      .orderBy(createdAt), // a later payment replaces the amount of an earlier one
  ]);
  const paidOf = new Map(steps.map(step => [step.entryId, step.afterValue]));
  return found.map(({ entry, amounts, ...more }) => ({
    ...entry,
    ...more,
    netAmount: netOf(amounts),
    /** What the teacher was given; null if the entry is unpaid. Other programs don't store the amount. */
    handedOver: entry.paidAt && Number(paidOf.get(entry.id) ?? netOf(amounts)),
  }));
}

export const netOf = ({ computedAmount, adjustment }: Amounts) =>
  round2(Number(computedAmount) + Number(adjustment));
