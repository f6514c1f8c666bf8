import { hash, randomBytes } from 'node:crypto';
import { and, eq, gte, isNull, lte, not, or, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { DAY_MS } from '../../../common/day.ts';
import { isEmail } from '../../../common/email.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { StaffRole } from '../../../db/schema/auth.ts';
import { appCreateUserRemote, ControlError } from '../control/client.ts';
import { secretFile } from '../installation/secure-store.ts';
import { refused } from '../reasons.ts';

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

/** An account that this computer has begun to create, but not finished. */
interface Begun {
  /** Of the password. Empty if two were tried, since only the service knows which one it stored. */
  digest: string;
  since: number;
  /** The service has confirmed that the account exists. */
  isMade?: boolean;
  /** This attempt continues an earlier one. */
  isResumed?: boolean;
  stampedAt?: number;
}

/** Stored, since the next attempt must continue such an account: the service refuses its address as taken. */
const file = secretFile('unfinished-accounts.bin');
let loading: Promise<Map<string, Begun>> | undefined;

function unfinished() {
  loading ??= file.read().then(text => {
    const { keptAt, begun } = JSON.parse(text ?? '{}');
    return new Map<string, Begun>(+now() - keptAt < DAY_MS ? begun : []);
  });
  return loading;
}

async function keep(accounts: Map<string, Begun>) {
  if (accounts.size > 0) await file.write(JSON.stringify({ keptAt: +now(), begun: [...accounts] }));
  else file.remove();
}

export const isUnfinished = async (email: string) => (await unfinished()).has(email);

type Account = Parameters<typeof appCreateUserRemote>[0];

/** The control service creates the account. `finishServerCreatedUser` must follow. */
export function createServerUser(account: Account) {
  const digest = hash('sha256', account.password);
  return makeAccount(account, begun => begun.digest === digest);
}

/** For users who get a link to set their password. The address must have been free before the first attempt. */
export function createInvitedUser(account: Omit<Account, 'password'>) {
  // Nobody uses this password: the user sets another one by the link.
  return makeAccount({ ...account, password: randomBytes(20).toString('base64url') }, () => true);
}

async function makeAccount(account: Account, canGoOnFrom: (begun: Begun) => boolean) {
  const { email, password } = account;
  // The address of an account can't be corrected later.
  if (!isEmail(email)) throw refused('invalid_email', `${email} is no e-mail address`);
  const accounts = await unfinished();
  const known = accounts.get(email);
  const earlier = known && canGoOnFrom(known) ? known : undefined;
  if (!earlier?.isMade) {
    const fresh = { digest: hash('sha256', password), since: +now() };
    try {
      await appCreateUserRemote(account);
      return await keep(accounts.set(email, { ...fresh, isMade: true }));
    } catch (error) {
      const refusal = error instanceof ControlError && error.status < 500 ? error : undefined;
      const perhaps = earlier ?? (known ? { ...known, digest: '' } : fresh);
      if (!refusal) await keep(accounts.set(email, perhaps));
      if (!earlier || refusal?.code !== 'USER_EXISTS') throw error;
    }
  }
  await keep(accounts.set(email, { ...earlier, isMade: true, isResumed: true }));
}

/** Changes this soon after a row was created are the service's. No colleague is that quick. */
const MAKING = sql`interval '10 seconds'`;
const MINUTE_MS = 60_000; // the clocks can differ by this much

/** False if a colleague has changed the account since, such as its role. */
const isUntouched = ({ since, stampedAt }: Begun) =>
  or(
    and(
      not(users.isActive),
      gte(users.createdAt, new Date(since - MINUTE_MS)),
      lte(users.updatedAt, sql`${users.createdAt} + ${MAKING}`),
    ),
    // The last attempt finished it, but the database's answer was lost.
    stampedAt ? eq(users.updatedAt, new Date(stampedAt)) : undefined,
  );

/** For an account that the control service has just created. */
export async function finishServerCreatedUser(db: Database, { email, tenantId, role, isActive }: Stamp) {
  const accounts = await unfinished();
  const begun = accounts.get(email);
  const condition = begun?.isResumed ? isUntouched(begun) : undefined;
  const stampedAt = begun?.stampedAt ?? +now();
  if (begun) begun.stampedAt = stampedAt;
  const [user] = await db
    .update(users)
    .set({ tenantId, role, isActive, updatedAt: new Date(stampedAt) })
    .where(and(eq(users.email, email), or(eq(users.tenantId, tenantId), isNull(users.tenantId)), condition))
    .returning();
  if (accounts.delete(email)) await keep(accounts);
  if (user) return user;
  if (condition) throw new ControlError('There is an account with this address', 'USER_EXISTS', 409);
  // The centre's own database login may not see a row without a tenant: the account would stay unusable.
  throw new UserStampError(email);
}
