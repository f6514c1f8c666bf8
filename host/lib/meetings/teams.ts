import { randomBytes } from 'node:crypto';
import { now } from '../../../common/clock.ts';
import type { Database } from '../../../db/client.ts';
import { addressSetting } from '../../settings.ts';
import { type Connection, withAccessToken } from './connection.ts';
import { askProvider, type Credentials, ProviderError, postWithToken } from './provider.ts';

/** Only a name: no request goes to this address. */
const GRAPH_SCOPE = 'https://graph.microsoft.com/.default';
/** The longest time that Graph allows for call records. The control service renews the subscription. */
const SUBSCRIPTION_MAX_MINUTES = 4230;

class TeamsApiError extends ProviderError<
  'TEAMS_AUTH_FAILED' | 'TEAMS_NOT_CONNECTED' | 'TEAMS_SUBSCRIPTION_FAILED'
> {}

/** Graph sends it with every notification, so that the control service recognises genuine ones. */
export const generateClientState = () => randomBytes(32).toString('hex');

/** Checks the credentials by requesting an access token. `accountId` is the centre's Microsoft tenant. */
export async function probeCredentials({ accountId, clientId, clientSecret }: Credentials) {
  const url = `${addressSetting('MICROSOFT_LOGIN_URL')}/${encodeURIComponent(accountId)}/oauth2/v2.0/token`;
  const form = {
    grant_type: 'client_credentials',
    client_id: clientId,
    client_secret: clientSecret,
    scope: GRAPH_SCOPE,
  };
  const reply = await askProvider<{ access_token: string }>(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams(form),
    secrets: [clientSecret],
    refusal: (reason, status) =>
      new TeamsApiError('TEAMS_AUTH_FAILED', `Microsoft rejected the credentials ${reason}`, status),
  });
  if (!reply.access_token) throw new TeamsApiError('TEAMS_AUTH_FAILED', 'Microsoft returned no access_token');
  return reply.access_token;
}

const TOKEN_SOURCE = {
  request: probeCredentials,
  notConnected: () => new TeamsApiError('TEAMS_NOT_CONNECTED', 'Teams integration is missing credentials'),
};

const subscriptionsUrl = () => `${addressSetting('MICROSOFT_GRAPH_URL')}/subscriptions`;

export async function createCallRecordSubscription(
  db: Database,
  connection: Connection,
  notificationUrl: string,
  clientState: string,
) {
  const wanted = {
    changeType: 'created,updated',
    notificationUrl,
    resource: 'communications/callRecords',
    expirationDateTime: new Date(+now() + SUBSCRIPTION_MAX_MINUTES * 60_000).toISOString(),
    clientState,
  };
  const { id, expirationDateTime } = await withAccessToken(db, connection, TOKEN_SOURCE, token =>
    askProvider<{ id: string; expirationDateTime: string }>(subscriptionsUrl(), {
      ...postWithToken(token, wanted),
      secrets: [token, clientState],
      refusal: (reason, status) =>
        new TeamsApiError('TEAMS_SUBSCRIPTION_FAILED', `Subscription create failed ${reason}`, status),
    }),
  );
  if (!id || !expirationDateTime) {
    throw new TeamsApiError(
      'TEAMS_SUBSCRIPTION_FAILED',
      'Graph returned a subscription without id/expirationDateTime',
    );
  }
  return { id, expirationDateTime };
}

/** Never throws: a subscription that isn't deleted expires within three days. */
export async function deleteSubscription(db: Database, connection: Connection, subscriptionId: string) {
  try {
    await withAccessToken(db, connection, TOKEN_SOURCE, token =>
      askProvider(`${subscriptionsUrl()}/${encodeURIComponent(subscriptionId)}`, {
        method: 'DELETE',
        headers: { Authorization: `Bearer ${token}` },
        secrets: [token],
        refusal: reason => new Error(`Graph refused ${reason}`),
      }),
    );
  } catch (error) {
    console.warn('[teams] deleteSubscription failed (ignoring):', (error as Error).message);
  }
}
