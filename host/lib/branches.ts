import { and, eq } from 'drizzle-orm';
import { type Database, schema } from '../../db/client.ts';

const { branches } = schema;

/** The branch of whatever is created without one. A centre gets it when it is first asked for. */
export async function getDefaultBranchId(db: Database, tenantId: string): Promise<string> {
  const [found] = await db
    .select({ id: branches.id })
    .from(branches)
    .where(and(eq(branches.tenantId, tenantId), branches.isDefault));
  if (found) return found.id;

  const [created] = await db
    .insert(branches)
    .values({ tenantId, name: 'Main Branch', isDefault: true })
    .onConflictDoNothing()
    .returning({ id: branches.id });
  // Nothing was inserted when someone else was first; his row is there by now.
  return created?.id ?? getDefaultBranchId(db, tenantId);
}
