import { and, eq, gt, not } from 'drizzle-orm';
import { type Database, schema } from '../../db/client.ts';
import type { SessionContext } from './identity/session.ts';
import { type Caller, requireTenant } from './identity/tenant.ts';
import { ofTenant, referredBy } from './rows.ts';

const { branches, groups, user: users } = schema;

/** The condition to join a group's branch. It is joined only if the centre has several, since screens then name it. */
export const branchOfGroup = (db: Database, ctx: Caller) =>
  and(
    referredBy(ctx, branches, groups.branchId),
    gt(db.$count(branches, and(ofTenant(ctx, branches), not(branches.isArchived))), 1),
  );

/** For new rows without a chosen branch. A user who is limited to one branch couldn't see them in another. */
export const getBranchOfNew = async (db: Database, ctx: SessionContext) =>
  (await findOwnBranchId(db, ctx)) ?? getDefaultBranchId(db, requireTenant(ctx));

/** The only branch that the user may work in; null if he may work in all, as the owner always may. */
export async function findOwnBranchId(db: Database, ctx: SessionContext) {
  if (ctx.user.role === 'super_admin') return null;
  const [caller] = await db
    .select({ branchId: users.branchId })
    .from(users)
    .where(and(eq(users.id, ctx.user.id), ofTenant(ctx, users)));
  return caller?.branchId ?? null;
}

/** Adds the branch if the centre has none yet. */
export async function getDefaultBranchId(db: Database, tenantId: string): Promise<string> {
  const [branch] = await db
    .select({ id: branches.id })
    .from(branches)
    .where(and(eq(branches.tenantId, tenantId), branches.isDefault));
  if (branch) return branch.id;
  // A centre has only one: if another desk is adding it, this waits, and adds nothing.
  await db.insert(branches).values({ tenantId, name: 'Main Branch', isDefault: true }).onConflictDoNothing();
  return getDefaultBranchId(db, tenantId);
}
