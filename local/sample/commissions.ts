/*
 * Settles the teachers' commissions for each of the eleven months before the current one, oldest
 * first, and records an audit trail. The amounts come from the application's own calculation,
 * which gets the database and a period. A month's entries are stored before their audit steps,
 * because the steps need the ids of the stored rows.
 */
import { addDays, addMonths } from '../../common/day.ts';
import { schema } from '../../db/client.ts';
import { computeEntries } from '../../host/lib/commissions/earnings.ts';
import { netOf } from '../../host/lib/commissions/payments.ts';
import { instantOn, type NewRow, type Sample } from './context.ts';

const { teacherCommissionAudit: audit, teacherCommissionEntries: entries } = schema;

/** Every month was settled on the day after it and then paid, except for some entries of the last month. */
export async function addCommissions({ add, db, random, staff, tenantId, today }: Sample) {
  const userId = staff.find(({ role }) => role === 'super_admin')?.id;
  for (let monthsAgo = 11; monthsAgo >= 1; monthsAgo--) {
    // Counts back from the first of the current month. On the 17th of May, one month ago gives the
    // 1st of April, and the period ends on the day before the 1st of May.
    const periodStart = addMonths(`${today.slice(0, 8)}01`, -monthsAgo);
    const dayAfter = addMonths(periodStart, 1);
    const period = { periodStart, periodEnd: addDays(dayAfter, -1) };
    const settledAt = instantOn(dayAfter, '11:00');
    const computed = await computeEntries(db, { user: { tenantId } }, period);
    // Entries without a positive amount are left out. In the last month, entries 0, 3, 6 and so on
    // stay unpaid.
    const settled = await add(
      entries,
      computed
        .filter(({ entry }) => Number(entry.computedAmount) > 0)
        .map(({ entry }, i) => ({
          ...entry,
          settledAt,
          settledByUserId: userId,
          createdAt: settledAt,
          adjustment: random.chance(0.2) ? random.pick(['500', '250', '-150']) : '0',
          paidAt: monthsAgo > 1 || i % 3 > 0 ? instantOn(addDays(dayAfter, random.int(1, 4))) : null,
        })),
    );
    await add(
      audit,
      settled.flatMap(entry => historyOf(entry).map(step => ({ ...step, userId }))),
    );
  }
}

function historyOf(entry: typeof entries.$inferSelect) {
  const { id: entryId, teacherId, periodStart, periodEnd, settledAt, adjustment, paidAt } = entry;
  const about = { entryId, teacherId, periodStart, periodEnd, createdAt: settledAt };
  const steps: NewRow<typeof audit>[] = [
    { ...about, action: 'settled', afterValue: entry.computedAmount, detail: 'first_settle' },
  ];
  // The adjustment is a string, and '0' would count as true without the conversion.
  if (Number(adjustment)) {
    // Twenty minutes after the settlement, which is at 11:00 on the day after the period.
    const createdAt = instantOn(addDays(periodEnd, 1), '11:20');
    steps.push({ ...about, action: 'adjusted', beforeValue: '0', afterValue: adjustment, createdAt });
  }
  if (paidAt)
    steps.push({ ...about, action: 'paid', afterValue: netOf(entry).toString(), createdAt: paidAt });
  return steps;
}
