import { and, eq, sql } from 'drizzle-orm';
import { isEmail, normalizeEmail } from '../../common/email.ts';
import { MIN_PASSWORD_LENGTH } from '../../common/password.ts';
import { getDb, schema } from '../../db/client.ts';
import type { StaffRole, User } from '../../db/schema/auth.ts';
import { recordActivity } from '../lib/activity.ts';
import { appCreateUserRemote, mailPasswordLinkRemote } from '../lib/control/client.ts';
import { finishServerCreatedUser } from '../lib/identity/accounts.ts';
import { requirePermission, requireRole } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { assertGiven } from '../lib/input.ts';
import { notifyByRoles } from '../lib/notifications/inbox.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ofTenant, ownedRows } from '../lib/rows.ts';

const { branches, user: users } = schema;
const rows = ownedRows(users, 'User');

export interface NewUser {
  email: string;
  password: string;
  name?: string;
  role?: StaffRole;
  isActive?: boolean;
  is_active?: boolean;
}

export type UserRecord = ReturnType<typeof recordOf>;

export const userOperations = {
  async list(ctx: SessionContext) {
    const staff = await getDb().select().from(users).where(ofTenant(ctx, users)).orderBy(users.email);
    return staff.map(recordOf);
  },

  async get(ctx: SessionContext, id: string) {
    const user = await rows.get(getDb(), ctx, id);
    return user && recordOf(user);
  },

  /** The control service creates the account with its password. The other columns are filled in here. */
  async create(ctx: SessionContext, input: NewUser) {
    await requirePermission(ctx, 'users.create');
    const role = input?.role || 'staff';
    await ensureCanManage(ctx, role, 'You do not have permission to create this user');
    if (typeof role !== 'string') throw refused('invalid_value', 'You cannot assign this role');
    const { email, password } = requireCredentials(input);
    const tenantId = requireTenant(ctx);

    // Fails early without the database: the account would stay without a role, and its address taken.
    await getDb().execute(sql`select 1`);
    await appCreateUserRemote({ tenantId, email, password, name: input.name || email });
    const isActive = input.isActive ?? input.is_active ?? true;
    const user = await finishServerCreatedUser(getDb(), { email, tenantId, role, isActive });
    await Promise.all([
      recordActivity(ctx, 'user.create', `Created user ${email} (${role})`, about(user)),
      tellOwners(ctx, user),
    ]);
    return recordOf(user);
  },

  async updateRole(ctx: SessionContext, { id, role }: { id: string; role: StaffRole }) {
    await requirePermission(ctx, 'users.edit');
    assertGiven({ role });
    const { role: from } = await rows.find(getDb(), ctx, id);
    await ensureCanManage(ctx, from, 'You do not have permission to edit this user');
    await ensureCanManage(ctx, role, 'You cannot assign this role');

    const user = await rows.update(getDb(), ctx, id, { role });
    const description = `Changed ${user.email} role: ${from} → ${user.role}`;
    await recordActivity(ctx, 'user.role_change', description, about(user, { from, to: user.role }));
    return recordOf(user);
  },

  /** Users are never deleted. Disabling takes its place, and needs its permission. */
  async setActive(ctx: SessionContext, { id, isActive }: { id: string; isActive: boolean }) {
    await requirePermission(ctx, isActive ? 'users.edit' : 'users.delete');
    // The text "false" would count as enabling in the check above, and be stored as false.
    if (typeof isActive !== 'boolean') throw refused('invalid_value', 'isActive must be true or false');
    const { role, email } = await rows.find(getDb(), ctx, id);
    await ensureCanManage(ctx, role, 'You do not have permission to change this user');

    const user = await rows.update(getDb(), ctx, id, { isActive });
    if (isActive) await recordActivity(ctx, 'user.enable', `Enabled user ${email}`, about(user));
    else await recordActivity(ctx, 'user.disable', `Disabled user ${email}`, about(user));
    return recordOf(user);
  },

  async setBranch(ctx: SessionContext, input: { id: string; branchId: string | null }) {
    await requirePermission(ctx, 'users.edit');
    requireTenant(ctx);
    const { id, role, email } = await rows.find(getDb(), ctx, input.id);
    if (role === 'super_admin')
      throw refused('owner_has_all_branches', 'The tenant owner cannot be scoped to a branch.');
    await ensureCanManage(ctx, role, 'You do not have permission to scope this user');
    const branchId = input.branchId || null;
    if (branchId && !(await isOwnBranch(ctx, branchId))) throw refused('gone', 'Branch not found');

    const user = await rows.update(getDb(), ctx, id, { branchId });
    const description = branchId ? `Pinned ${email} to a branch` : `Unpinned ${email} from branch scope`;
    await recordActivity(ctx, 'user.set_branch', description, about(user, { branchId }));
    return recordOf(user);
  },

  async sendResetLink(ctx: SessionContext, id: string) {
    const { role, email } = await rows.find(getDb(), ctx, id);
    await ensureCanManage(ctx, role, 'You do not have permission to reset this user');
    const { mailed, reason } = await mailPasswordLinkRemote({ tenantId: requireTenant(ctx), email });
    if (!mailed) throw refused('mail_not_sent', `The reset email was not sent (${reason ?? 'unknown'})`);
    return { ok: true, email };
  },
};

export function registerUsersHandlers() {
  register('users', userOperations);
}

/**
 * Permissions don't change this: nobody manages the owner, the owner manages everybody else, and an administrator those
 * below him. The caller's role is that of his sign-in.
 */
function ensureCanManage(ctx: SessionContext, role: StaffRole, refusal: string) {
  const isSenior = (caller: StaffRole) =>
    role !== 'super_admin' && (caller === 'super_admin' || (caller === 'admin' && role !== 'admin'));
  return requireRole(ctx, isSenior, 'role_out_of_reach', refusal);
}

function requireCredentials(input: NewUser) {
  const email = normalizeEmail(input?.email);
  if (!email) throw refused('invalid_email', 'Email is required');
  const { password } = input;
  if (typeof password !== 'string' || password.length < MIN_PASSWORD_LENGTH) {
    throw refused('password_too_short', `Password is required (min ${MIN_PASSWORD_LENGTH} chars)`, {
      min: MIN_PASSWORD_LENGTH,
    });
  }
  // The address of an account can't be corrected later.
  if (!isEmail(email)) throw refused('invalid_email', `${email} is no e-mail address`);
  return { email, password };
}

function tellOwners({ user: { email: actorEmail } }: SessionContext, { tenantId, email, role }: User) {
  return notifyByRoles(tenantId, ['super_admin'], {
    type: 'user_created',
    title: 'New user added',
    body: `${actorEmail} added ${email} as ${role}`,
    i18nKey: 'notifications.events.user_created',
    i18nParams: { actorEmail, userEmail: email, role },
    link: '/users',
  });
}

async function isOwnBranch(ctx: SessionContext, id: string) {
  return (await getDb().$count(branches, and(eq(branches.id, id), ofTenant(ctx, branches)))) > 0;
}

function recordOf({ id, email, name, role, isActive, tenantId, branchId, createdAt }: User) {
  return { id, email, name, role, isActive, tenantId, branchId, createdAt };
}

function about({ id }: User, metadata?: Record<string, unknown>) {
  return { resourceType: 'user', resourceId: id, metadata };
}
