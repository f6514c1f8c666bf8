import { and, desc, eq, sql } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { sumUp } from '../../common/commissions.ts';
import { daysBetween } from '../../common/day.ts';
import { isIsoDate } from '../../common/schedule.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { TeacherCommissionEntry } from '../../db/schema/index.ts';
import { writeAudit } from '../lib/commissions/audit.ts';
import { changesOf, type EntryPatch, stepsOf } from '../lib/commissions/changes.ts';
import { computeEntries } from '../lib/commissions/earnings.ts';
import type { Period } from '../lib/commissions/months.ts';
import { netOf, ofPeriod, overlapping, readPayments } from '../lib/commissions/payments.ts';
import { readCalledGroups } from '../lib/commissions/taught.ts';
import { requirePermission, requireRole } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { codedError, refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ofTenant, ownedRows, referredBy } from '../lib/rows.ts';
import { takeTurn } from '../lib/turns.ts';

const { teacherCommissionAudit: audit, teacherCommissionEntries: entries, teachers } = schema;
const rows = ownedRows(entries, 'Commission entry');

/** A longer period is a typing error in the year, and would take long to settle. */
const LONGEST_PERIOD_YEARS = 10;

export type CommissionEntry = Awaited<ReturnType<typeof commissionOperations.listEntries>>[number];
export type CommissionAudit = Awaited<ReturnType<typeof commissionOperations.listAudit>>[number];
export type CommissionPayment = Awaited<ReturnType<typeof commissionOperations.listPayments>>[number];
type AuditFilter = Partial<Period> & { entryId?: string; teacherId?: string };

interface SeenEntry {
  id: string;
  /** The values on the screen: the change is refused if they differ now. */
  seen?: { paidAt: Date | null; netAmount: number };
}

export const commissionOperations = {
  async settle(ctx: SessionContext, { periodStart, periodEnd }: Period) {
    await requirePermission(ctx, 'commissions.settle');
    assertDates(periodStart, periodEnd);
    if (daysBetween(periodStart, periodEnd) > LONGEST_PERIOD_YEARS * 366) {
      const message = `A period spans at most ${LONGEST_PERIOD_YEARS} years`;
      throw codedError('PERIOD_TOO_LONG', message, { years: LONGEST_PERIOD_YEARS });
    }
    const results = await settlePeriod(ctx, { periodStart, periodEnd });
    return { settled: results.length, results, periodStart, periodEnd };
  },

  async listEntries(ctx: SessionContext, which: Period | { teacherId: string }) {
    const wanted = 'teacherId' in which ? eq(entries.teacherId, which.teacherId) : settledFor(which);
    const found = await getDb()
      .select({ entry: entries, teacherName: teachers.name, teacherImagePath: teachers.imagePath })
      .from(entries)
      .innerJoin(teachers, referredBy(ctx, teachers, entries.teacherId))
      .where(and(ofTenant(ctx, entries), wanted))
      .orderBy(desc(entries.computedAmount), teachers.name);
    return found.map(({ entry, ...teacher }) => {
      const { tenantId, settledByUserId, createdAt, updatedAt, ...listed } = toAnswer(entry);
      return { ...listed, ...teacher };
    });
  },

  async listSummary(ctx: SessionContext, period: Period) {
    const { teachersWithUnpaid, ...summary } = sumUp(await readPayments(getDb(), ctx, settledFor(period)));
    return summary;
  },

  async dashboardSummary(ctx: SessionContext, range: { rangeStart: string; rangeEnd: string }) {
    const { rangeStart, rangeEnd } = range;
    assertDates(rangeStart, rangeEnd);
    await requireSeesPay(ctx);
    requireTenant(ctx);
    const wanted = overlapping({ periodStart: rangeStart, periodEnd: rangeEnd });
    return { ...sumUp(await readPayments(getDb(), ctx, wanted)), rangeStart, rangeEnd };
  },

  /** Includes entries that only overlap the period. */
  async listPayments(ctx: SessionContext, { periodStart, periodEnd }: Period) {
    assertDates(periodStart, periodEnd);
    await requireSeesPay(ctx);
    return readPayments(getDb(), ctx, overlapping({ periodStart, periodEnd }));
  },

  async listCalledGroups(ctx: SessionContext, { periodStart, periodEnd }: Period) {
    assertDates(periodStart, periodEnd);
    return readCalledGroups(getDb(), ctx, { periodStart, periodEnd });
  },

  async updateEntry(ctx: SessionContext, { patch, ...entry }: SeenEntry & { patch: EntryPatch }) {
    await requirePermission(ctx, 'commissions.edit');
    return getDb().transaction(async db => {
      const { handedOver, ...before } = await lockEntry(db, ctx, entry);
      const after = await rows.update(db, ctx, before.id, changesOf(patch));
      const steps = stepsOf({ before, after, handedOver }, patch);
      await writeAudit(
        db,
        ctx,
        steps.map(step => [after, step]),
      );
      return toAnswer(after);
    });
  },

  async deleteEntry(ctx: SessionContext, input: string | SeenEntry) {
    await requirePermission(ctx, 'commissions.delete');
    await getDb().transaction(async db => {
      const entry = await lockEntry(db, ctx, typeof input === 'string' ? { id: input } : input);
      await rows.remove(db, ctx, entry.id);
      const undone = { action: 'unpaid', beforeValue: String(entry.handedOver) } as const;
      await writeAudit(db, ctx, [
        ...(entry.handedOver === null ? [] : [[entry, undone] as const]),
        [entry, { action: 'deleted', entryId: null, beforeValue: entry.computedAmount }],
      ]);
    });
    return { ok: true };
  },

  async listAudit(ctx: SessionContext, filter: AuditFilter) {
    const found = await getDb()
      .select()
      .from(audit)
      .where(and(ofTenant(ctx, audit), auditOf(filter)))
      .orderBy(desc(audit.createdAt))
      .limit(200);
    const amount = (value: string | null) => (value === null ? null : Number(value));
    return found.map(row => ({
      ...row,
      beforeValue: amount(row.beforeValue),
      afterValue: amount(row.afterValue),
    }));
  },
};

export function registerCommissionsHandlers() {
  register('commissions', commissionOperations);
}

const requireSeesPay = (ctx: SessionContext) =>
  requireRole(ctx, role => role !== 'teacher', 'forbidden', 'Forbidden');

function assertDates(periodStart: string, periodEnd: string) {
  for (const [name, day] of Object.entries({ periodStart, periodEnd })) {
    if (!isIsoDate(day)) throw refused('invalid_value', `${name} must be YYYY-MM-DD`);
  }
  if (periodEnd < periodStart) {
    throw refused('invalid_value', 'periodEnd must be on or after periodStart');
  }
}

function settledFor(period: Period) {
  assertDates(period.periodStart, period.periodEnd);
  return ofPeriod(entries, period);
}

function auditOf({ entryId, teacherId, periodStart, periodEnd }: AuditFilter) {
  if (entryId) return eq(audit.entryId, entryId);
  if (!periodStart || !periodEnd) return undefined;
  return and(
    ofPeriod(audit, { periodStart, periodEnd }),
    teacherId ? eq(audit.teacherId, teacherId) : undefined,
  );
}

async function lockEntry(transaction: Database, ctx: SessionContext, { id, seen }: SeenEntry) {
  const entry = await rows.lock(transaction, ctx, id);
  const isAsSeen = !seen || (Number(seen.paidAt) === Number(entry.paidAt) && seen.netAmount === netOf(entry));
  if (!isAsSeen) throw refused('changed_since_seen', 'The entry has changed since it was read');
  const [payment] = entry.paidAt ? await readPayments(transaction, ctx, eq(entries.id, id)) : [];
  return { ...entry, handedOver: payment?.handedOver ?? null };
}

const toAnswer = (entry: TeacherCommissionEntry) => ({
  ...entry,
  commissionValue: Number(entry.commissionValue),
  computedAmount: Number(entry.computedAmount),
  adjustment: Number(entry.adjustment),
  netAmount: netOf(entry),
});

/** The columns that settling again replaces. The staff's adjustment, payment and notes stay. */
const REFRESHED = {
  commissionType: sql`excluded.commission_type`,
  commissionValue: sql`excluded.commission_value`,
  computedAmount: sql`excluded.computed_amount`,
  lineItems: sql`excluded.line_items`,
  warnings: sql`excluded.warnings`,
  settledAt: sql`excluded.settled_at`,
  settledByUserId: sql`excluded.settled_by_user_id`,
  updatedAt: sql`excluded.updated_at`,
};

async function settlePeriod(ctx: SessionContext, period: Period) {
  const tenantId = requireTenant(ctx);
  return getDb().transaction(async db => {
    // One settlement at a time: otherwise older amounts could replace newer ones.
    await takeTurn(db, tenantId, 'settlement');
    const stamp = { tenantId, settledByUserId: ctx.user.id, settledAt: now(), updatedAt: now() };
    const computed = await computeEntries(db, ctx, period);
    if (computed.length === 0) return [];

    const stored = await db
      .insert(entries)
      .values(computed.map(({ entry }) => ({ ...stamp, ...entry })))
      .onConflictDoUpdate({
        target: [entries.tenantId, entries.teacherId, entries.periodStart, entries.periodEnd],
        set: REFRESHED,
      })
      .returning({ id: entries.id, teacherId: entries.teacherId });
    const idOf = new Map(stored.map(({ id, teacherId }) => [teacherId, id]));
    const settled = computed.map(({ entry, ...more }) => {
      const id = idOf.get(entry.teacherId) as string;
      return { ...more, entry: { ...entry, id, tenantId } };
    });
    await writeAudit(
      db,
      ctx,
      settled.map(({ entry, before }) => {
        const amounts = { beforeValue: before?.computedAmount, afterValue: entry.computedAmount };
        return [entry, { action: 'settled', ...amounts, detail: before ? 're_settled' : 'first_settle' }];
      }),
    );
    return settled.map(({ teacherName, entry: { id, teacherId, computedAmount, warnings } }) => ({
      entryId: id,
      teacherId,
      teacherName,
      computedAmount: Number(computedAmount),
      warnings,
    }));
  });
}
