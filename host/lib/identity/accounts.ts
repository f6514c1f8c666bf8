import { and, eq, isNull, or } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';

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
  /** Normalized, as it was sent to the control service. */
  email: string;
  tenantId: string;
  role: StaffRole;
  isActive: boolean;
}

/** The control service creates accounts disabled, and with a role that it chooses. This sets what was asked for. */
export async function finishServerCreatedUser(db: Database, { email, tenantId, role, isActive }: Stamp) {
  const [user] = await db
    .update(users)
    .set({ tenantId, role, isActive, updatedAt: now() })
    .where(and(eq(users.email, email), or(eq(users.tenantId, tenantId), isNull(users.tenantId))))
    .returning();
  // The centre's own database login may not see a row without a tenant: the account would stay unusable.
  if (!user) throw new UserStampError(email);
  return user;
}
