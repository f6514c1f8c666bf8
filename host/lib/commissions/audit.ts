import { getDb, schema } from '../../../db/client.ts';
import type { TeacherCommissionEntry } from '../../../db/schema/index.ts';
import type { SessionContext } from '../identity/session.ts';

type NewAudit = typeof schema.teacherCommissionAudit.$inferInsert;
export type Step = Pick<NewAudit, 'action' | 'entryId' | 'beforeValue' | 'afterValue' | 'detail'>;
type Entry = Pick<TeacherCommissionEntry, 'id' | 'tenantId' | 'teacherId' | 'periodStart' | 'periodEnd'>;

/** Follows the change that it tells of, and never undoes it. */
export async function writeAudit(ctx: SessionContext, steps: [Entry, Step][]) {
  const rows = steps.map(([{ id, tenantId, teacherId, periodStart, periodEnd }, step]) => ({
    entryId: id,
    tenantId,
    teacherId,
    periodStart,
    periodEnd,
    userId: ctx.user.id,
    ...step,
  }));
  try {
    await getDb().insert(schema.teacherCommissionAudit).values(rows);
  } catch (error) {
    console.error('[commissions] audit insert failed (non-fatal):', error);
  }
}
