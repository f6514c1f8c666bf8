import { randomBytes } from 'node:crypto';
import { and, eq } from 'drizzle-orm';
import { isEmail, normalizeEmail } from '../../../common/email.ts';
import { getDb, schema } from '../../../db/client.ts';
import type { Teacher } from '../../../db/schema/index.ts';
import { appCreateUserRemote, ControlError, mailPasswordLinkRemote } from '../control/client.ts';
import { finishServerCreatedUser, UserStampError } from './accounts.ts';

export type DashboardAccess =
  | { status: 'no_email' }
  /**
   * `elsewhere`: the account belongs to another centre, so the teacher needs another address here. `disabled`: it
   * belongs to this centre, and must be enabled first.
   */
  | { status: 'already_existed'; elsewhere?: true; disabled?: true }
  | {
      status: 'failed';
      reason: 'invalid_email' | 'signup_exception' | 'user_not_visible' | 'role_stamp_failed';
    }
  | { status: 'created_email_failed'; email: string; reason?: string | null }
  | { status: 'invited'; email: string };

const { user: users } = schema;

/**
 * Creates a teacher's account for the web dashboard, and mails him the link to set his password. Throws only if the
 * search for an existing account fails. Later errors are returned as a status.
 */
export async function provisionTeacherDashboardAccess(
  { tenantId, name, email: stored }: Pick<Teacher, 'tenantId' | 'name' | 'email'>,
  locale = 'ar',
): Promise<DashboardAccess> {
  const email = normalizeEmail(stored);
  if (!email) return { status: 'no_email' };
  if (!isEmail(email)) return { status: 'failed', reason: 'invalid_email' };
  if (await getDb().$count(users, eq(users.email, email))) return takenBy(tenantId, email);

  try {
    // Nobody uses this password: the teacher sets another one by the link.
    const password = randomBytes(20).toString('base64url');
    await appCreateUserRemote({ tenantId, email, password, name: name || email });
  } catch (error) {
    if (error instanceof ControlError && error.code === 'USER_EXISTS') {
      warn('user already exists (409 USER_EXISTS)');
      return takenBy(tenantId, email).catch(() => ({ status: 'failed', reason: 'signup_exception' }));
    }
    warn('create-user failed:', (error as Error).message);
    return { status: 'failed', reason: 'signup_exception' };
  }

  try {
    await finishServerCreatedUser(getDb(), { email, tenantId, role: 'teacher', isActive: true });
  } catch (error) {
    const { code, message } = error as Error & { code?: string };
    warn('user role stamp failed:', code ?? message);
    const reason = error instanceof UserStampError ? 'user_not_visible' : 'role_stamp_failed';
    return { status: 'failed', reason };
  }

  return invite(tenantId, email, locale === 'en' ? 'en' : 'ar');
}

/** An address can have only one account in all centres. A centre's own database login sees only its own accounts. */
async function takenBy(tenantId: string, email: string): Promise<DashboardAccess> {
  const [ours] = await getDb()
    .select({ isActive: users.isActive })
    .from(users)
    .where(and(eq(users.email, email), eq(users.tenantId, tenantId)));
  if (!ours) return { status: 'already_existed', elsewhere: true };
  return { status: 'already_existed', ...(!ours.isActive && { disabled: true }) };
}

async function invite(tenantId: string, email: string, locale: string): Promise<DashboardAccess> {
  try {
    const { mailed, reason } = await mailPasswordLinkRemote({ tenantId, email, locale });
    if (mailed) return { status: 'invited', email };
    warn('invite not sent:', reason ?? 'unknown');
    return { status: 'created_email_failed', email, reason };
  } catch (error) {
    if (error instanceof ControlError) warn('relay HTTP', error.status);
    else warn('reset email relay failed:', (error as Error).message);
    return { status: 'created_email_failed', email };
  }
}

const warn = (what: string, ...details: unknown[]) =>
  console.warn(`[teachers:provision] ${what}`, ...details);
