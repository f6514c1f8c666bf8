import { and, eq, notExists } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { isEmail } from '../../common/email.ts';
import { MIN_PASSWORD_LENGTH } from '../../common/password.ts';
import { ConnectionLostError, getDb, schema } from '../../db/client.ts';
import { recordActivity } from '../lib/activity.ts';
import {
  appChangePasswordRemote,
  appCreateFirstAdminRemote,
  appForgotPasswordRemote,
  appSignInRemote,
  appSignOutRemote,
} from '../lib/control/client.ts';
import { ensureDbCredential } from '../lib/control/credential.ts';
import { ensureTenantPermissions } from '../lib/identity/permission-seed.ts';
import {
  announceSessionChange,
  clearCurrentSession,
  clearPersistedSession,
  getCurrentSession,
  isComplete,
  persistSessionToken,
  type SessionContext,
  type SessionUser,
  setCurrentSession,
  tokenOfSignIn,
} from '../lib/identity/session.ts';
import { restoreSessionFromDisk } from '../lib/identity/session-restore.ts';
import {
  findTenantName,
  getActiveTenantId,
  isOfOtherTenant,
  keepTenantId,
  requireTenant,
  setActiveTenant,
} from '../lib/identity/tenant.ts';
import { withPatience } from '../lib/patience.ts';
import { codedError, refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { fieldsOf, ofTenant } from '../lib/rows.ts';

const { tenants, user: users } = schema;

interface FirstAdminStatus {
  needed: boolean | null;
  tenantName: string;
  ownerEmail: string | null;
}

export const authOperations = {
  async signIn({ email, password }: { email: string; password: string }) {
    announceSessionChange();
    const { token, user } = (await appSignInRemote({ email, password })) ?? {};
    if (!token || !user) throw refused('service_failed', 'No session token returned');
    try {
      await tokenOfSignIn.run(token, () => bindInstallation(user));
    } catch (error) {
      await appSignOutRemote(token).catch(() => {});
      throw error;
    }
    await startSession(user, token);
    await withPatience(
      Promise.all([
        ensureTenantPermissions(),
        recordActivity({ user }, 'auth.signin', `${user.email} signed in`),
      ]),
    );
    return { user };
  },

  /** Creates the owner of a centre that has no users yet. */
  async createFirstAdmin({ email, password, name }: { email: string; password: string; name?: string }) {
    if (!email || typeof email !== 'string') throw refused('invalid_email', 'Email is required');
    if (!isEmail(email.trim())) throw refused('invalid_email', 'A valid email is required');
    checkLength('Password', password);
    const tenantId = requireTenant();

    announceSessionChange();
    const reply = await appCreateFirstAdminRemote({ tenantId, email, password, name: name || email });
    const { token, user, autoSignedIn } = reply ?? {};
    if (!token || !user?.id) return { user: user ?? { email }, autoSignedIn: Boolean(autoSignedIn) };
    await startSession(user, token);
    await withPatience(
      recordActivity({ user }, 'auth.first_admin_created', `${user.email} created as the first admin`),
    );
    return { user, autoSignedIn: true };
  },

  /** `needed` is null if the database doesn't answer. The name is only returned while the centre has no users. */
  async getFirstAdminStatus(): Promise<FirstAdminStatus> {
    const tenantId = getActiveTenantId();
    const unnamed = { tenantName: '', ownerEmail: null };
    if (!tenantId) return { needed: false, ...unnamed };
    try {
      const waiting = await withPatience(findCentreWithoutUsers(tenantId));
      if (waiting) return { needed: waiting.length > 0, ...unnamed, ...waiting[0] };
    } catch (error) {
      console.warn('[auth] first administrator: the database gave no answer:', (error as Error).message);
    }
    return { needed: null, ...unnamed };
  },

  async signOut() {
    const session = getCurrentSession();
    // Before telling the control service, which can take long: a user who signs in meanwhile must stay signed in.
    clearCurrentSession();
    clearPersistedSession();
    if (session) {
      await withPatience(
        Promise.all([
          recordActivity(session, 'auth.signout', `${session.user.email} signed out`),
          appSignOutRemote(session.token).catch(() => {}),
        ]),
      );
    }
    return { ok: true };
  },

  async forgetPassword({ email, locale }: { email: string; locale?: string }) {
    if (!email || typeof email !== 'string') throw refused('invalid_email', 'Email is required');
    return appForgotPasswordRemote({ email, locale });
  },

  async resetPassword(_retired: { token: string; newPassword: string }): Promise<never> {
    throw codedError(
      'RESET_FLOW_RETIRED',
      'This password-reset method is no longer supported. Use "Forgot password" to receive a reset link by email.',
    );
  },

  async getSession() {
    return { user: getCurrentSession()?.user ?? null };
  },

  /** Tries again what the start could not do if the network was away. */
  async restoreSession() {
    if (!getCurrentSession()) await restoreSessionFromDisk();
    return authOperations.getSession();
  },

  async me(ctx: SessionContext) {
    return ctx.user;
  },

  async changePassword(
    ctx: SessionContext,
    { currentPassword, newPassword }: { currentPassword: string; newPassword: string },
  ) {
    if (!currentPassword) throw refused('invalid_value', 'Current password is required');
    checkLength('New password', newPassword);
    await appChangePasswordRemote({ token: ctx.token, currentPassword, newPassword });
    return { ok: true };
  },

  async updateProfile(ctx: SessionContext, input: { name?: string | null }) {
    const { name } = fieldsOf(input, ['name']);
    const { id, email, role, isActive, createdAt } = users;
    const [profile] = await getDb()
      .update(users)
      .set({ name, updatedAt: now() })
      .where(and(eq(users.id, ctx.user.id), ofTenant(ctx, users)))
      .returning({ id, email, name: users.name, role, isActive, createdAt });
    return profile;
  },
};

/** Binds this installation to the user's centre. Throws if it is bound to another one. */
async function bindInstallation(user: SessionUser) {
  if (isOfOtherTenant(user)) {
    throw refused(
      'other_center_account',
      'This account belongs to a different organization than this installation.',
    );
  }
  const { tenantId } = user;
  if (!tenantId) throw codedError('USER_HAS_NO_TENANT', 'This account is not linked to any tenant.');
  if (user.isActive === false) throw codedError('ACCOUNT_DISABLED', 'This account has been disabled.');
  if (!isComplete(user)) throw refused('service_failed', 'The account has no e-mail address');

  keepTenantId(tenantId);
  if (!(await ensureDbCredential()))
    throw new ConnectionLostError(new Error('The control service gave no way to the database'));
  setActiveTenant(tenantId, (await findTenantName(tenantId)) ?? '');
}

async function startSession(user: SessionUser, token: string) {
  setCurrentSession({ user, session: null, token });
  clearPersistedSession(); // if the new token can't be stored, the next start must not sign in the previous user
  await persistSessionToken(token);
}

async function findCentreWithoutUsers(tenantId: string) {
  const db = getDb();
  const staff = db.select({ id: users.id }).from(users).where(eq(users.tenantId, tenantId));
  return db
    .select({ tenantName: tenants.name, ownerEmail: tenants.ownerEmail })
    .from(tenants)
    .where(and(eq(tenants.id, tenantId), notExists(staff)));
}

function checkLength(label: string, password: string | null | undefined) {
  if (!password || password.length < MIN_PASSWORD_LENGTH) {
    throw refused('password_too_short', `${label} must be at least ${MIN_PASSWORD_LENGTH} characters`, {
      min: MIN_PASSWORD_LENGTH,
    });
  }
}

export function registerAuthHandlers() {
  register('auth', authOperations, [
    'signIn',
    'createFirstAdmin',
    'getFirstAdminStatus',
    'signOut',
    'forgetPassword',
    'resetPassword',
    'getSession',
    'restoreSession',
  ]);
}
