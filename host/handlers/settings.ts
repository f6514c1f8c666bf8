import { DEFAULT_FORM_KEY, DEFAULT_SETTINGS_KEY, redactSecrets } from '../../common/centre-settings.ts';
import { getDb } from '../../db/client.ts';
import { recordActivity } from '../lib/activity.ts';
import { readFormConfig, readSettings, writeFormConfig, writeSettings } from '../lib/centre-settings.ts';
import { mutationHandler, publicHandler } from '../lib/handlers.ts';
import { hasPermission, requirePermission } from '../lib/identity/permissions.ts';
import { getCurrentSession, type SessionContext } from '../lib/identity/session.ts';
import { requireTenant, tenantIdFor } from '../lib/identity/tenant.ts';

type Stored = Record<string, unknown>;

/*
 * Both `get`s are public, because the booking form needs them. With someone signed in they read his centre, where
 * his `save` goes too: the installation's is unknown after a start without the database.
 */

export const settingsOperations = {
  async get(key?: string): Promise<Stored> {
    const ctx = getCurrentSession();
    const [value, seesSecrets] = await Promise.all([
      readSettings(getDb(), tenantIdFor(ctx), key ?? DEFAULT_SETTINGS_KEY),
      ctx && hasPermission(ctx, 'settings.manage').catch(() => false),
    ]);
    return seesSecrets ? value : redactSecrets(value);
  },

  async save(ctx: SessionContext, { key = DEFAULT_SETTINGS_KEY, value }: { key?: string; value: Stored }) {
    await requirePermission(ctx, 'settings.manage');
    await writeSettings(getDb(), requireTenant(ctx), key, value);
    await recordActivity(ctx, 'settings.update', `Updated settings (${key})`, {
      resourceType: 'settings',
      resourceId: key,
    });
    return { ok: true };
  },
};

export const formConfigOperations = {
  get: (key?: string) => readFormConfig(getDb(), tenantIdFor(getCurrentSession()), key ?? DEFAULT_FORM_KEY),

  async save(ctx: SessionContext, { key = DEFAULT_FORM_KEY, config }: { key?: string; config: Stored }) {
    await requirePermission(ctx, 'settings.manage');
    await writeFormConfig(getDb(), requireTenant(ctx), key, config);
    return { ok: true };
  },
};

export function registerSettingsHandlers() {
  publicHandler('settings.get', settingsOperations.get);
  mutationHandler('settings.save', settingsOperations.save);
  publicHandler('formConfig.get', formConfigOperations.get);
  mutationHandler('formConfig.save', formConfigOperations.save);
}
