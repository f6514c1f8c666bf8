import { eq, getTableColumns } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { getDb, StatementError, schema } from '../../db/client.ts';
import { recordActivity } from '../lib/activity.ts';
import { ForbiddenError } from '../lib/errors.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant, tenantIdFor } from '../lib/identity/tenant.ts';
import { codedError, refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ofTenant } from '../lib/rows.ts';
import { validateTenantSlug } from '../lib/tenant-slug.ts';
import { takeTurn } from '../lib/turns.ts';
import {
  assertMaySwitch,
  getVerticalSwitchEligibility,
  isVertical,
  lockForVerticalSwitch,
  performVerticalSwitch,
} from '../lib/vertical-switch.ts';

const { students, tenants } = schema;

interface SwitchRequest {
  newVertical: string;
  /** Not stored: only the owner and support may read it, but admins see the activity log. */
  reason?: string | null;
  confirmationText?: string | null;
}

export const tenantOperations = {
  getCurrent: (ctx: SessionContext) => readTenant(tenantIdFor(ctx)),

  async updateSlug(ctx: SessionContext, input: { slug: string }) {
    await requirePermission(ctx, 'tenants.manage');
    const checked = validateTenantSlug(input?.slug);
    if (!checked.ok) throw codedError(checked.code, 'Invalid slug');
    const slug = checked.value;
    const tenantId = requireTenant(ctx);

    const before = await readTenant(tenantId);
    if (!before) throw refused('no_tenant', 'Tenant not found');
    if (before.slug === slug) return { ok: true, slug, unchanged: true };

    await claimSlug(tenantId, slug);
    await recordActivity(ctx, 'tenant.slug_changed', `Changed center URL to ${slug}`, {
      resourceType: 'tenant',
      resourceId: tenantId,
      metadata: { from: before.slug, to: slug },
    });
    return { ok: true, slug, unchanged: false };
  },

  async getVertical(ctx: SessionContext) {
    const tenantId = tenantIdFor(ctx);
    const [tenant] = tenantId
      ? await getDb()
          .select({
            ...getTableColumns(tenants),
            studentCount: getDb().$count(students, ofTenant(ctx, students)),
          })
          .from(tenants)
          .where(eq(tenants.id, tenantId))
      : [];
    return {
      vertical: tenant?.vertical || 'school',
      changedAt: tenant?.verticalChangedAt?.toISOString() ?? null,
      changedCount: tenant?.verticalChangedCount ?? 0,
      studentCount: tenant?.studentCount ?? 0,
      tenantCreatedAt: tenant?.createdAt.toISOString() ?? null,
    };
  },

  async checkVerticalSwitchEligibility(ctx: SessionContext) {
    const tenantId = tenantIdFor(ctx);
    return tenantId ? getVerticalSwitchEligibility(getDb(), tenantId) : null;
  },

  async setVertical(ctx: SessionContext, request: SwitchRequest) {
    const tenantId = requireTenant(ctx);
    await requirePermission(ctx, 'tenants.manage');
    if (ctx.user.role !== 'super_admin')
      throw new ForbiddenError('Only the account owner can switch vertical mode.');
    const to = String(request?.newVertical ?? '')
      .trim()
      .toLowerCase();
    if (!isVertical(to)) throw refused('invalid_value', 'newVertical must be "school" or "academic"');

    const switched = await getDb().transaction(async db => {
      // Waits for a running import, whose rows would be mixed with those of the new wording.
      await takeTurn(db, tenantId, 'import');
      const eligibility = await lockForVerticalSwitch(db, tenantId);
      if (eligibility.current === to) return null;
      assertMaySwitch(eligibility, String(request.confirmationText || '').trim());
      return {
        ...eligibility,
        ...(await performVerticalSwitch(db, { tenantId, eligibility, newVertical: to })),
      };
    });
    if (!switched) return { changed: false, alreadyOnVertical: true } as const;

    const { current: from, archived, restored, cooldownStarted, unlimited, freeWindow } = switched;
    const change = { from, to, archivedRows: archived, restoredRows: restored };
    await recordActivity(ctx, 'tenant.vertical_switched', `Switched workspace mode to ${to}`, {
      resourceType: 'tenant',
      resourceId: tenantId,
      metadata: { ...change, unlimited, freeWindow },
    });
    return { changed: true, ...change, cooldownStarted } as const;
  },
};

export function registerTenantsHandlers() {
  register('tenants', tenantOperations);
}

async function readTenant(tenantId: string | null) {
  if (!tenantId) return null;
  const { id, name, slug } = tenants;
  const [tenant] = await getDb().select({ id, name, slug }).from(tenants).where(eq(id, tenantId));
  return tenant ?? null;
}

/** Only the unique index can tell whether a slug is free, since the centre can't read other centres' rows. */
async function claimSlug(tenantId: string, slug: string) {
  try {
    await getDb().update(tenants).set({ slug, updatedAt: now() }).where(eq(tenants.id, tenantId));
  } catch (error) {
    const taken = error instanceof StatementError && error.code === '23505';
    throw taken ? codedError('SLUG_TAKEN', 'This URL is already taken by another center') : error;
  }
}
