/*
 * Reads and saves a centre's settings and form configuration, and sends test messages by mail and
 * WhatsApp. The two reads fetch the current session themselves, since there may be none, and the
 * one for settings masks secrets for callers without `settings.manage`. The other operations
 * demand that right before they do anything else, then leave merging and storing to the shared
 * settings library.
 */
import {
  DEFAULT_FORM_KEY,
  DEFAULT_SETTINGS_KEY,
  redactSecrets,
  WHATSAPP_SETTINGS_KEY,
} from '../../common/centre-settings.ts';
import { now } from '../../common/clock.ts';
import { getDb } from '../../db/client.ts';
import { recordActivity } from '../lib/activity.ts';
import {
  readFormConfig,
  readSettings,
  type Stored,
  writeFormConfig,
  writeSettings,
} from '../lib/centre-settings.ts';
import { hasPermission, requirePermission } from '../lib/identity/permissions.ts';
import { getCurrentSession, type SessionContext } from '../lib/identity/session.ts';
import { findTenantName, readOfCentre, requireTenant, tenantIdFor } from '../lib/identity/tenant.ts';
import { assertGiven } from '../lib/input.ts';
import { sendMail } from '../lib/mail/send.ts';
import { renderSmtpTest } from '../lib/mail/smtp-test.ts';
import { dialledNumber, GatewayRefusal, sendTestMessage } from '../lib/notifications/whatsapp-gateway.ts';
import { codedError, reasonOf, refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';

// Both `get` operations are public, because the booking form needs them.

export const settingsOperations = {
  async get(key?: string): Promise<Stored> {
    const ctx = getCurrentSession();
    // The record and the right are looked up in parallel. A missing session or a failed permission
    // check counts as not having the right, so doubt leads to masked secrets and not to an error.
    const [value, seesSecrets] = await Promise.all([
      readOfCentre(ctx, db => readSettings(db, tenantIdFor(ctx), key ?? DEFAULT_SETTINGS_KEY), {}),
      ctx && hasPermission(ctx, 'settings.manage').catch(() => false),
    ]);
    return seesSecrets ? value : redactSecrets(value);
  },

  // Without `changes` the given `value` replaces the record; with it, the changes are merged into
  // what is stored, so edits made at the same time survive. The answer holds what was stored,
  // which can differ from the input, for example where the marker was sent for a secret.
  async save(ctx: SessionContext, input: { key?: string; value: Stored; changes?: Stored }) {
    const { key = DEFAULT_SETTINGS_KEY, value, changes } = input;
    await requirePermission(ctx, 'settings.manage');
    assertGiven({ value });
    const stored = await writeSettings(getDb(), requireTenant(ctx), key, value, changes);
    // Runs only after a successful write, and names the key but not the value, which may hold
    // secrets.
    await recordActivity(ctx, 'settings.update', `Updated settings (${key})`, {
      resourceType: 'settings',
      resourceId: key,
    });
    return { ok: true, value: stored };
  },

  async sendSmtpTest(ctx: SessionContext, input: { to?: string }) {
    await requirePermission(ctx, 'settings.manage');
    // A missing or blank recipient falls back to the user's own address: '  ' trims to '' and so
    // gives `ctx.user.email`.
    const to = String(input?.to ?? '').trim() || ctx.user.email;
    if (!to) throw refused('invalid_email', 'No recipient email provided');
    const tenantId = tenantIdFor(ctx);
    const centerName = tenantId && (await findTenantName(tenantId));
    await sendMail({ ...renderSmtpTest(to, centerName), to, tenantId, logKind: 'smtp_test' });
    return { ok: true, to };
  },

  /** Also works before WhatsApp is switched on for families. */
  async sendWhatsAppTest(ctx: SessionContext, input: { to: string }) {
    await requirePermission(ctx, 'settings.manage');
    const to = dialledNumber(String(input?.to ?? ''));
    // Also reached for a number that cannot be dialled, such as '0100', and not just for an empty
    // one.
    if (!to) throw codedError('INVALID_PHONE', 'Phone number is required');

    // Read from the store and not through `get`, which could give the marker in place of the
    // token.
    const { provider, instanceId, token } = await readSettings(
      getDb(),
      requireTenant(ctx),
      WHATSAPP_SETTINGS_KEY,
    );
    if (provider !== 'ultramsg')
      throw codedError('UNSUPPORTED_PROVIDER', 'Only the UltraMSG provider is supported in this build');
    if (!instanceId || !token)
      throw codedError('WHATSAPP_CONFIG_INCOMPLETE', 'Instance ID and token are required');

    const body = `Morvelo test message ✅ — sent at ${now().toLocaleString()}`;
    const { id } = await sendTestMessage({ instanceId, token }, { to, body }).catch(error => {
      // Only a refusal by the gateway becomes a coded failure, with its reason carried along;
      // other errors pass unchanged.
      if (!(error instanceof GatewayRefusal)) throw error;
      const failure = codedError('WHATSAPP_TEST_FAILED', `WhatsApp test failed: ${error.message}`);
      throw Object.assign(failure, { reason: reasonOf(error) });
    });
    return { ok: true, to, providerMessageId: id };
  },
};

export const formConfigOperations = {
  get(key?: string) {
    const ctx = getCurrentSession();
    // Unlike settings, a form config is returned without masking, so it must hold no secrets.
    return readOfCentre(ctx, db => readFormConfig(db, tenantIdFor(ctx), key ?? DEFAULT_FORM_KEY), null);
  },

  async save(ctx: SessionContext, input: { key?: string; config: Stored; changes?: Stored }) {
    const { key = DEFAULT_FORM_KEY, config, changes } = input;
    await requirePermission(ctx, 'settings.manage');
    assertGiven({ config });
    const stored = await writeFormConfig(getDb(), requireTenant(ctx), key, config, changes);
    return { ok: true, config: stored };
  },
};

export function registerSettingsHandlers() {
  // The listed operations run without a `ctx` argument, which is why `get` fetches the session
  // itself.
  register('settings', settingsOperations, ['get']);
  register('formConfig', formConfigOperations, ['get']);
}
