import { hash } from 'node:crypto';
import { and, eq, isNull, or } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';
import { appCreateUserRemote } from '../control/client.ts';

const { user: users } = schema;

export class UserStampError extends Error {
  override readonly name = 'UserStampError';
  readonly code = 'USER_STAMP_FAILED';

  constructor(email: string) {
    super(
      `The account ${email} was created, but it is not visible to this centre's database connection, so its role could not be set. Please contact support.`,
    );
  }
}

interface Stamp {
  /** Trimmed and in lower case, as the control service was given it. */
  email: string;
  tenantId: string;
  role: StaffRole;
  isActive: boolean;
}

/**
 * Accounts that this computer had created when it lost the database, each with the digest of its password. Their
 * addresses are taken by now, so the next try must go on from there.
 */
const unfinished = new Map<string, string>();

export const isUnfinished = (email: string) => unfinished.has(email);

/** The first of two steps: the control service makes the account and keeps its password. */
export async function createServerUser(account: Parameters<typeof appCreateUserRemote>[0]) {
  const digest = hash('sha256', account.password);
  if (unfinished.get(account.email) === digest) return;
  await appCreateUserRemote(account);
  unfinished.set(account.email, digest);
}

/** Gives an account that the control service has just created its centre, role and status; answers its row. */
export async function finishServerCreatedUser(db: Database, { email, tenantId, role, isActive }: Stamp) {
  const [user] = await db
    .update(users)
    .set({ tenantId, role, isActive, updatedAt: new Date() })
    .where(and(eq(users.email, email), or(eq(users.tenantId, tenantId), isNull(users.tenantId))))
    .returning();
  unfinished.delete(email);
  // A centre's own login may not see a row without a tenant: the account would stay unusable, unnoticed.
  if (!user) throw new UserStampError(email);
  return user;
}
