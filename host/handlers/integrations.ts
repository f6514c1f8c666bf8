import { webhookUrl } from '../../common/webhooks.ts';
import { type Database, getDb, schema } from '../../db/client.ts';
import type { MeetingProvider } from '../../db/schema/academic.ts';
import { ensureIntegrationKey } from '../lib/control/credential.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { asText } from '../lib/input.ts';
import {
  type Connection,
  type ConnectionKey,
  changeConnection,
  describeFailure,
  disconnect,
  findConnection,
  saveConnection,
} from '../lib/meetings/connection.ts';
import type { Credentials } from '../lib/meetings/provider.ts';
import * as teams from '../lib/meetings/teams.ts';
import * as zoom from '../lib/meetings/zoom.ts';
import { codedError, refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ofTenant } from '../lib/rows.ts';
import { addressSetting } from '../settings.ts';

const { meetingIntegrations } = schema;

export type Integration = ReturnType<typeof publicShape>;
export type ZoomInput = Credentials & { webhookSecret?: string };
export type TeamsInput = Omit<Credentials, 'accountId'> & { azureTenantId: string };

export const integrationOperations = {
  async list(ctx: SessionContext) {
    const found = await getDb().select().from(meetingIntegrations).where(ofTenant(ctx, meetingIntegrations));
    return found.map(publicShape);
  },

  async zoomConnect(ctx: SessionContext, input: ZoomInput) {
    const key = await authorize(ctx, 'zoom');
    const credentials = readCredentials('Account ID', input?.accountId, input);
    await zoom.probeCredentials(credentials);
    await requireIntegrationKey();
    return publicShape(await saveConnection(getDb(), key, credentials, trimmed(input.webhookSecret)));
  },

  async zoomDisconnect(ctx: SessionContext) {
    const key = await authorize(ctx, 'zoom');
    await disconnect(getDb(), key);
    return { ok: true };
  },

  async teamsConnect(ctx: SessionContext, input: TeamsInput) {
    const key = await authorize(ctx, 'teams');
    const credentials = readCredentials('Microsoft tenant id', input?.azureTenantId, input);
    await teams.probeCredentials(credentials);
    await requireIntegrationKey();
    const db = getDb();
    const before = await findConnection(db, key);
    const clientState = teams.generateClientState();
    const connection = await saveConnection(db, key, credentials, clientState);
    // After storing the new connection: if the application stopped in between, the old one would still look intact.
    if (before?.subscriptionId) await teams.deleteSubscription(db, before, before.subscriptionId);
    await subscribe(db, connection, clientState);
    return publicShape((await findConnection(db, key)) as Connection);
  },

  async teamsDisconnect(ctx: SessionContext) {
    const key = await authorize(ctx, 'teams');
    const db = getDb();
    const before = await findConnection(db, key);
    if (before?.subscriptionId) await requireIntegrationKey();
    await disconnect(db, key);
    if (before?.subscriptionId) await teams.deleteSubscription(db, before, before.subscriptionId);
    return { ok: true };
  },
};

export function registerIntegrationsHandlers() {
  register('integrations', integrationOperations);
}

/** The screens get no secret and no token, not even an encrypted one. */
function publicShape(connection: Connection) {
  const { id, provider, accountId, clientId, lastError } = connection;
  // Connecting was interrupted: without a subscription, Teams reports no meetings.
  const isHalfDone = provider === 'teams' && connection.status === 'active' && !connection.subscriptionId;
  return {
    id,
    provider,
    accountId,
    clientId,
    status: isHalfDone ? 'error' : connection.status,
    lastError,
    lastEventAt: connection.lastEventAt?.toISOString() ?? null,
    subscriptionExpiresAt: connection.subscriptionExpiresAt?.toISOString() ?? null,
    createdAt: connection.createdAt.toISOString(),
    updatedAt: connection.updatedAt.toISOString(),
    hasClientSecret: Boolean(connection.clientSecretEnc),
    hasWebhookSecret: Boolean(connection.webhookSecretEnc),
  };
}

/** Throws if the user may not change the centre's connections. */
async function authorize(ctx: SessionContext, provider: MeetingProvider): Promise<ConnectionKey> {
  await requirePermission(ctx, 'integrations.manage');
  return { tenantId: requireTenant(ctx), provider };
}

const trimmed = (value: unknown) => asText(value).trim();

function readCredentials(accountLabel: string, accountId: unknown, app?: Partial<Credentials>): Credentials {
  const credentials = {
    accountId: trimmed(accountId),
    clientId: trimmed(app?.clientId),
    clientSecret: trimmed(app?.clientSecret),
  };
  if (Object.values(credentials).every(Boolean)) return credentials;
  throw codedError('MISSING_CREDENTIALS', `${accountLabel}, Client ID, and Client Secret are required`);
}

async function requireIntegrationKey() {
  if (await ensureIntegrationKey()) return;
  throw codedError(
    'INTEGRATION_KEY_UNAVAILABLE',
    'The control service could not be reached to set up meeting integrations. Check your connection and try again.',
  );
}

/**
 * If Teams refuses, the credentials stay stored, so that the centre can grant the missing consent and connect again. If
 * a colleague has connected meanwhile, this subscription is deleted, since the control service only knows the other
 * `clientState`.
 */
async function subscribe(db: Database, connection: Connection, clientState: string) {
  const address = webhookUrl(addressSetting('CONTROL_SERVICE_URL'), 'teams', connection.tenantId);
  try {
    const { id, expirationDateTime } = await teams.createCallRecordSubscription(
      db,
      connection,
      address,
      clientState,
    );
    const subscribed = { subscriptionId: id, subscriptionExpiresAt: new Date(expirationDateTime) };
    if (await changeConnection(db, connection, subscribed)) return;
    await teams.deleteSubscription(db, connection, id);
    throw refused('changed_meanwhile', 'Teams was connected or disconnected by somebody else meanwhile');
  } catch (error) {
    await changeConnection(db, connection, { status: 'error', lastError: describeFailure(error) });
    throw error;
  }
}
