import { and, eq } from 'drizzle-orm';
import { isOverdue } from '../../../common/memberships.ts';
import { type Database, schema } from '../../../db/client.ts';
import { activeIn, expireMemberships } from './changes.ts';

const { membershipTiers, studentMemberships } = schema;

/** The membership may have expired: `unlessOverdue` checks that. */
export async function readActiveMembership(db: Database, tenantId: string, studentId: string) {
  const [active] = await db
    .select({ membership: studentMemberships, tier: membershipTiers })
    .from(studentMemberships)
    .innerJoin(membershipTiers, eq(membershipTiers.id, studentMemberships.tierId))
    .where(and(activeIn(tenantId), eq(studentMemberships.studentId, studentId)));
  return active;
}

type Active = Awaited<ReturnType<typeof readActiveMembership>>;

export async function getActiveMembership(db: Database, tenantId: string, studentId: string | null) {
  if (!tenantId || !studentId) return undefined;
  return unlessOverdue(db, await readActiveMembership(db, tenantId, studentId));
}

/** Ends the membership if it has expired, since no timed job does. */
export async function unlessOverdue(db: Database, active: Active) {
  if (!active || !isOverdue(active.membership)) return active;
  const { tenantId, studentId } = active.membership;
  try {
    // Inside a caller's transaction this is a savepoint, so that a failure doesn't undo the caller's work.
    await db.transaction(transaction => expireMemberships(transaction, tenantId, [studentId]));
  } catch (error) {
    console.warn('[memberships] expire-on-read failed:', error);
  }
  return undefined;
}
