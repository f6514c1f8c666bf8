import { hash, randomBytes } from 'node:crypto';
import { and, eq, isNull, or } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { DAY_MS } from '../../../common/day.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';
import { appCreateUserRemote, ControlError } from '../control/client.ts';
import { secretFile } from '../installation/secure-store.ts';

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
 * addresses are taken by now, so the next try must go on from there, also after a restart.
 */
const file = secretFile('unfinished-accounts.bin');
let loading: Promise<Map<string, string>> | undefined;

function unfinished() {
  loading ??= file.read().then(text => {
    const { keptAt, accounts } = JSON.parse(text ?? '{}');
    // After that someone may have finished them by hand, and what he chose must stand.
    return new Map<string, string>(+now() - keptAt < DAY_MS ? accounts : []);
  });
  return loading;
}

async function keep(accounts: Map<string, string>) {
  if (accounts.size > 0) await file.write(JSON.stringify({ keptAt: +now(), accounts: [...accounts] }));
  else file.remove();
}

export const isUnfinished = async (email: string) => (await unfinished()).has(email);

/** The first of two steps: the control service makes the account and keeps its password. */
export async function createServerUser(account: Parameters<typeof appCreateUserRemote>[0]) {
  const accounts = await unfinished();
  const digest = hash('sha256', account.password);
  if (accounts.get(account.email) === digest) return;
  await appCreateUserRemote(account);
  await keep(accounts.set(account.email, digest));
}

/** In the digest's place: the service never said whether it made the account. */
const PERHAPS = 'perhaps';

/**
 * The same for one who gets a link to set his password: whichever try made the account, the next one goes on from
 * it. His address must have been free before the first.
 */
export async function createInvitedUser(
  account: Omit<Parameters<typeof appCreateUserRemote>[0], 'password'>,
) {
  const accounts = await unfinished();
  const state = accounts.get(account.email);
  if (state && state !== PERHAPS) return;
  // Nobody ever learns this password: the link replaces it.
  const password = randomBytes(20).toString('base64url');
  try {
    await appCreateUserRemote({ ...account, password });
  } catch (error) {
    const refusal = error instanceof ControlError && error.status < 500 ? error : undefined;
    if (!refusal) await keep(accounts.set(account.email, PERHAPS));
    if (!state || refusal?.code !== 'USER_EXISTS') throw error;
  }
  await keep(accounts.set(account.email, hash('sha256', password)));
}

/** Gives an account that the control service has just created its centre, role and status; answers its row. */
export async function finishServerCreatedUser(db: Database, { email, tenantId, role, isActive }: Stamp) {
  const [user] = await db
    .update(users)
    .set({ tenantId, role, isActive, updatedAt: now() })
    .where(and(eq(users.email, email), or(eq(users.tenantId, tenantId), isNull(users.tenantId))))
    .returning();
  const accounts = await unfinished();
  if (accounts.delete(email)) await keep(accounts);
  // A centre's own login may not see a row without a tenant: the account would stay unusable, unnoticed.
  if (!user) throw new UserStampError(email);
  return user;
}
