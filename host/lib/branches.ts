import { and, eq } from 'drizzle-orm';
import { type Database, schema } from '../../db/client.ts';
import type { SessionContext } from './identity/session.ts';
import { requireTenant } from './identity/tenant.ts';
import { findOrAdd, ofTenant } from './rows.ts';

const { branches, user: users } = schema;

/** The branch of whatever a user creates without naming one. In another than his own he wouldn't see it. */
export const getBranchOfNew = async (db: Database, ctx: SessionContext) =>
  (await findPin(db, ctx)) ?? getDefaultBranchId(db, requireTenant(ctx));

/** The branch to which the user is bound in this moment, if he is. The owner never is. */
export async function findPin(db: Database, ctx: SessionContext) {
  if (ctx.user.role === 'super_admin') return null;
  const [caller] = await db
    .select({ branchId: users.branchId })
    .from(users)
    .where(and(eq(users.id, ctx.user.id), ofTenant(ctx, users)));
  return caller?.branchId ?? null;
}

/** A centre gets it when it is first asked for. */
export async function getDefaultBranchId(db: Database, tenantId: string): Promise<string> {
  const { id } = await findOrAdd(
    () =>
      db
        .select({ id: branches.id })
        .from(branches)
        .where(and(eq(branches.tenantId, tenantId), branches.isDefault)),
    () =>
      db
        .insert(branches)
        .values({ tenantId, name: 'Main Branch', isDefault: true })
        .onConflictDoNothing()
        .returning({ id: branches.id }),
  );
  return id;
}
