import { desc } from 'drizzle-orm';
import { NOTES_LENGTH } from '../../common/memberships.ts';
import { getDb, schema } from '../../db/client.ts';
import type { MembershipTier } from '../../db/schema/index.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant, tenantIdFor } from '../lib/identity/tenant.ts';
import { readActiveMembership } from '../lib/memberships/active.ts';
import {
  type Assignment,
  assignMany,
  assignOne,
  type BulkAssignment,
} from '../lib/memberships/assignment.ts';
import { endMemberships } from '../lib/memberships/changes.ts';
import { cut, requireId, sanitizeTierInput, type TierInput } from '../lib/memberships/input.ts';
import {
  activeMemberships,
  listEligibleStudents,
  listHeldTiers,
  listHistory,
  listMembers,
  unexpiredMemberships,
} from '../lib/memberships/members.ts';
import { readReceipt, summarizeRevenue, sumPaid } from '../lib/memberships/payments.ts';
import { assertTierUnique, liveTiers, tiers } from '../lib/memberships/tiers.ts';
import { register } from '../lib/registry.ts';
import { type AsShown, assertOwnReferences, ofTenant } from '../lib/rows.ts';
import type { TimeSpan } from '../lib/time-span.ts';

const { membershipTiers, studentMemberships, students } = schema;

export const tierOperations = {
  async summary(ctx: SessionContext, only?: AsShown) {
    const members = only?.asShown ? unexpiredMemberships(ctx) : activeMemberships(ctx);
    const [tierCount, activeMembers] = await Promise.all([
      getDb().$count(membershipTiers, liveTiers(ctx)),
      getDb().$count(studentMemberships, members),
    ]);
    return { tierCount, activeMembers };
  },

  listTiers: (ctx: SessionContext, { includeArchived }: { includeArchived?: boolean }) =>
    getDb()
      .select()
      .from(membershipTiers)
      .where(includeArchived ? ofTenant(ctx, membershipTiers) : liveTiers(ctx))
      .orderBy(desc(membershipTiers.rank), membershipTiers.name),

  getTier: (ctx: SessionContext, id: string) => tiers.get(getDb(), ctx, id),

  async createTier(ctx: SessionContext, input: TierInput) {
    await requirePermission(ctx, 'memberships.create');
    const values = { tenantId: requireTenant(ctx), ...sanitizeTierInput(input) };
    await assertTierUnique(getDb(), ctx, values);
    const [tier] = await getDb().insert(membershipTiers).values(values).returning();
    return tier as MembershipTier;
  },

  async updateTier(ctx: SessionContext, input: TierInput & { id: string }) {
    await requirePermission(ctx, 'memberships.edit');
    requireTenant(ctx);
    const stored = await tiers.find(getDb(), ctx, requireId(input.id, 'id'));
    const given = Object.entries(input).filter(([, value]) => value !== undefined);
    const values = sanitizeTierInput({ ...stored, ...Object.fromEntries(given) });
    await assertTierUnique(getDb(), ctx, { ...values, id: stored.id });
    return tiers.update(getDb(), ctx, stored.id, values);
  },

  /** Members keep their memberships, with all benefits. */
  async archiveTier(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'memberships.edit');
    requireTenant(ctx);
    await tiers.update(getDb(), ctx, id, { archived: true });
    return { ok: true };
  },

  async unarchiveTier(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'memberships.edit');
    requireTenant(ctx);
    await assertTierUnique(getDb(), ctx, await tiers.find(getDb(), ctx, id), {
      name: 'Cannot restore — another active tier already uses this name.',
      rank: 'Cannot restore — another active tier already uses this rank.',
    });
    await tiers.update(getDb(), ctx, id, { archived: false });
    return { ok: true };
  },
};

export const membershipOperations = {
  async getStudentMembership(ctx: SessionContext, studentId: string) {
    const tenantId = tenantIdFor(ctx);
    const active =
      tenantId && (await readActiveMembership(getDb(), tenantId, requireId(studentId, 'studentId')));
    return active || { membership: null, tier: null };
  },

  getStudentHistory: (ctx: SessionContext, studentId: string) =>
    listHistory(getDb(), ctx, requireId(studentId, 'studentId')),

  assignTier: (ctx: SessionContext, input: Assignment) => assignOne(getDb(), ctx, input),

  async bulkAssign(ctx: SessionContext, input: BulkAssignment) {
    await requirePermission(ctx, 'memberships.assign');
    return assignMany(getDb(), ctx, input);
  },

  async cancelMembership(ctx: SessionContext, input: { studentId: string; reason?: string | null }) {
    await requirePermission(ctx, 'memberships.assign');
    const tenantId = requireTenant(ctx);
    const studentId = requireId(input.studentId, 'studentId');
    await assertOwnReferences(getDb(), ctx, { Student: [students, studentId] });
    const entry = {
      action: 'cancelled',
      reason: cut(input.reason, NOTES_LENGTH),
      actorUserId: ctx.user.id,
    } as const;
    const ended = await getDb().transaction(db => endMemberships(db, tenantId, [studentId], entry));
    return { hadActive: ended > 0 };
  },

  async listMembers(ctx: SessionContext, tierId: string) {
    if (!tierId || !tenantIdFor(ctx)) return [];
    const [members] = await Promise.all([listMembers(getDb(), ctx, tierId), tiers.get(getDb(), ctx, tierId)]);
    return members;
  },

  listHeldTiers: (ctx: SessionContext, studentIds: string[]) =>
    listHeldTiers(getDb(), ctx, Array.isArray(studentIds) ? studentIds : []),

  listEligibleStudents(ctx: SessionContext, asked: string | ({ tierId: string; search?: string } & AsShown)) {
    const { tierId, search, asShown } = typeof asked === 'string' ? { tierId: asked } : { ...asked };
    const wanted = { tierId: requireId(tierId, 'tierId'), search: search?.trim() ?? '', asShown };
    return listEligibleStudents(getDb(), ctx, wanted);
  },

  revenueSummary: (ctx: SessionContext, span: TimeSpan) => summarizeRevenue(getDb(), ctx, span),

  sumPaid: (ctx: SessionContext, studentId: string) =>
    sumPaid(getDb(), ctx, requireId(studentId, 'studentId')),

  getReceiptData: async (ctx: SessionContext, membershipId: string) =>
    tenantIdFor(ctx) ? readReceipt(getDb(), ctx, membershipId) : null,
};

export function registerMembershipsHandlers() {
  register('memberships', tierOperations);
  register('memberships', membershipOperations);
}
