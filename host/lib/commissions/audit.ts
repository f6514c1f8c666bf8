import { sql } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { TeacherCommissionEntry } from '../../../db/schema/index.ts';
import type { SessionContext } from '../identity/session.ts';

type NewAudit = typeof schema.teacherCommissionAudit.$inferInsert;
export type Step = Pick<NewAudit, 'action' | 'entryId' | 'beforeValue' | 'afterValue' | 'detail'>;
type Entry = Pick<TeacherCommissionEntry, 'id' | 'tenantId' | 'teacherId' | 'periodStart' | 'periodEnd'>;

/**
 * Call this in the transaction of the change, since the paid amounts are read from here. The times keep the steps in
 * their order: `now()` would be the same for all of them.
 */
export async function writeAudit(
  transaction: Database,
  ctx: SessionContext,
  steps: (readonly [Entry, Step])[],
) {
  if (!steps.length) return;
  const rows = steps.map(([{ id, tenantId, teacherId, periodStart, periodEnd }, step], index) => ({
    entryId: id,
    tenantId,
    teacherId,
    periodStart,
    periodEnd,
    userId: ctx.user.id,
    createdAt: sql`clock_timestamp() + ${index} * interval '1 microsecond'`,
    ...step,
  }));
  await transaction.insert(schema.teacherCommissionAudit).values(rows);
}
