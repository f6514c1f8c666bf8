/*
 * Lists, creates, edits and archives the branches of a session's tenant, registered under the name
 * `branches`. A tenant has one default branch, which `list` and `summary` bring into being when it
 * is first needed. The default is never an archived branch: `setDefault` and `archive` lock the
 * row before they read its flags. Without a tenant, `list` and `summary` give an empty answer,
 * while the operations that write require one.
 */
import { and, desc, not } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { getDb, schema } from '../../db/client.ts';
import type { Branch } from '../../db/schema/branches.ts';
import { findOwnBranchId, getDefaultBranchId } from '../lib/branches.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant, tenantIdFor } from '../lib/identity/tenant.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { assertOwnReferences, ofTenant, ownedRows } from '../lib/rows.ts';

const { branches, user: users } = schema;
const rows = ownedRows(branches, 'Branch');

type Details = Partial<Pick<Branch, 'address' | 'phone' | 'managerUserId'>>;
export type BranchInput = Details & { name: string };

export const branchOperations = {
  async list(ctx: SessionContext, { includeArchived }: { includeArchived?: boolean }) {
    const tenantId = tenantIdFor(ctx);
    if (!tenantId) return [];
    const found = await listBranches(ctx, includeArchived);
    // The default sorts first and can't be archived, so the first row alone tells whether it
    // exists. With no rows at all, the test is false too.
    if (found[0]?.isDefault) return found;
    await getDefaultBranchId(getDb(), tenantId);
    // Read again to include the new default. If only Dokki was stored, the first read gives Dokki,
    // and this one gives the default followed by Dokki.
    return listBranches(ctx, includeArchived);
  },

  get: (ctx: SessionContext, id: string) => rows.get(getDb(), ctx, id),

  async summary(ctx: SessionContext) {
    const tenantId = tenantIdFor(ctx);
    if (!tenantId) return { enabled: false, defaultBranchId: null, count: 0, userBranchId: null };
    const db = getDb();
    // The default branch is added below: it may not be stored yet.
    const [defaultBranchId, others, userBranchId] = await Promise.all([
      getDefaultBranchId(db, tenantId),
      db.$count(branches, and(ofTenant(ctx, branches), not(branches.isArchived), not(branches.isDefault))),
      findOwnBranchId(db, ctx),
    ]);
    // The count leaves out the default whether or not its row existed by then, so adding 1 is
    // right in both cases. A default, Dokki and an archived Agouza give 1 + 1 = 2.
    return { enabled: true, defaultBranchId, count: others + 1, userBranchId };
  },

  async create(ctx: SessionContext, input: BranchInput) {
    await requirePermission(ctx, 'branches.create');
    // The name is checked before `detailsOf` takes the input apart, so a missing input gives the
    // error about the name, not a TypeError.
    const values = { tenantId: requireTenant(ctx), name: requireName(input?.name), ...detailsOf(input) };
    await assertOwnManager(ctx, values);
    const [branch] = await getDb().insert(branches).values(values).returning();
    return branch as Branch;
  },

  async update(ctx: SessionContext, { id, patch = {} }: { id: string; patch: Partial<BranchInput> }) {
    await requirePermission(ctx, 'branches.edit');
    requireTenant(ctx);
    await rows.find(getDb(), ctx, id);
    // A missing name stays unchanged, but a blank one is refused: unlike the details, a name can't
    // be cleared.
    const name = patch.name === undefined ? undefined : requireName(patch.name);
    const details = detailsOf(patch);
    await assertOwnManager(ctx, details);
    return rows.update(getDb(), ctx, id, { name, ...details });
  },

  async setDefault(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'branches.edit');
    requireTenant(ctx);
    // One transaction for both updates, so that a failure between them can't leave the tenant
    // without a default.
    await getDb().transaction(async db => {
      // Locked here and in `archive`: otherwise it could become the default while it is being archived.
      const branch = await rows.lock(db, ctx, id);
      if (branch.isArchived) throw refused('branch_archived', 'Cannot make an archived branch the default');
      // Leaves only the transaction's callback; the caller still gets `ok: true`, and nothing is
      // written.
      if (branch.isDefault) return;
      // The old default first: the unique index never allows two.
      await db
        .update(branches)
        .set({ isDefault: false, updatedAt: now() })
        .where(and(ofTenant(ctx, branches), branches.isDefault));
      await rows.update(db, ctx, id, { isDefault: true });
    });
    return { ok: true };
  },

  /** Branches aren't deleted, because students, groups, products and users refer to them. */
  async archive(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'branches.delete');
    requireTenant(ctx);
    await getDb().transaction(async db => {
      // Waits for a `setDefault` that holds the row, and then sees the flag it committed.
      const branch = await rows.lock(db, ctx, id);
      if (branch.isDefault) {
        throw refused(
          'branch_is_default',
          'Cannot archive the default branch. Promote another branch to default first.',
        );
      }
      await rows.update(db, ctx, id, { isArchived: true });
    });
    return { ok: true };
  },

  async unarchive(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'branches.edit');
    requireTenant(ctx);
    // Needs no lock, since clearing this flag can't produce an archived default.
    await rows.update(getDb(), ctx, id, { isArchived: false });
    return { ok: true };
  },
};

export function registerBranchesHandlers() {
  register('branches', branchOperations);
}

/**
 * Drizzle skips an undefined condition in `and`, so `includeArchived` simply drops that filter.
 * Descending order puts true before false, hence the default first, and `list` relies on that.
 */
function listBranches(ctx: SessionContext, includeArchived = false) {
  return getDb()
    .select()
    .from(branches)
    .where(and(ofTenant(ctx, branches), includeArchived ? undefined : not(branches.isArchived)))
    .orderBy(desc(branches.isDefault), branches.name);
}

const assertOwnManager = (ctx: SessionContext, { managerUserId }: Details) =>
  assertOwnReferences(getDb(), ctx, { User: [users, managerUserId] });

/**
 * Takes unknown because the input's type isn't enforced at run time. ' Dokki ' gives 'Dokki'; a
 * text of blanks is refused like a missing one.
 */
function requireName(name: unknown) {
  if (typeof name !== 'string' || !name.trim()) throw refused('name_required', 'Branch name is required');
  return name.trim();
}

/** An empty text clears the field, a missing one leaves it unchanged. */
function detailsOf({ address, phone, managerUserId }: Details): Details {
  // Undefined stays undefined, while null and blank texts become null. '0233 ' becomes '0233'.
  const tidy = (text?: string | null) => (text === undefined ? undefined : text?.trim() || null);
  return { address: tidy(address), phone: tidy(phone), managerUserId: tidy(managerUserId) };
}
