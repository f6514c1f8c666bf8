import { and, eq, isNull, or } from 'drizzle-orm';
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
  /** Trimmed and in lower case, as the control service was given it. */
  email: string;
  tenantId: string;
  role: StaffRole;
  isActive: boolean;
}

/** Gives an account that the control service has just created its centre, role and status; answers its row. */
export async function finishServerCreatedUser(db: Database, { email, tenantId, role, isActive }: Stamp) {
  const [user] = await db
    .update(users)
    .set({ tenantId, role, isActive, updatedAt: new Date() })
    .where(and(eq(users.email, email), or(eq(users.tenantId, tenantId), isNull(users.tenantId))))
    .returning();
  // A centre's own login may not see a row without a tenant: the account would stay unusable, unnoticed.
  if (!user) throw new UserStampError(email);
  return user;
}
