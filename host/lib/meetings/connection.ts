import { and, eq, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { MeetingProvider } from '../../../db/schema/academic.ts';
import { decryptToken, encryptToken } from './integration-tokens.ts';
import { type Credentials, ProviderError } from './provider.ts';

/* A centre has one row for Zoom and one for Teams. */

const { meetingIntegrations: connections } = schema;
const TOKEN_LIFETIME_SECONDS = 3500;
const REFRESH_LEEWAY_SECONDS = 60;
const ERROR_LENGTH = 500;

export type Connection = typeof connections.$inferSelect;
export type ConnectionKey = { tenantId: string; provider: MeetingProvider };

const theRow = ({ tenantId, provider }: ConnectionKey) =>
  and(eq(connections.tenantId, tenantId), eq(connections.provider, provider));

export async function findConnection(db: Database, key: ConnectionKey): Promise<Connection | undefined> {
  const [connection] = await db.select().from(connections).where(theRow(key));
  return connection;
}

/** Returns false if the connection was replaced or ended since it was read, which its encrypted secret shows. */
export async function changeConnection(db: Database, connection: Connection, changes: Partial<Connection>) {
  const isTheSame = sql`${connections.clientSecretEnc} is not distinct from ${connection.clientSecretEnc}`;
  const changed = await db
    .update(connections)
    .set(changes)
    .where(and(theRow(connection), isTheSame))
    .returning({ id: connections.id });
  return changed.length > 0;
}

/** Tokens and subscriptions of earlier credentials may belong to another account. */
const NO_TOKENS = {
  accessTokenEnc: null,
  refreshTokenEnc: null,
  accessTokenExpiresAt: null,
  subscriptionId: null,
  subscriptionExpiresAt: null,
};

export async function saveConnection(
  db: Database,
  key: ConnectionKey,
  { accountId, clientId, clientSecret }: Credentials,
  webhookSecret: string,
) {
  const values = {
    ...NO_TOKENS,
    accountId,
    clientId,
    clientSecretEnc: encryptToken(clientSecret),
    webhookSecretEnc: encryptToken(webhookSecret),
    status: 'active' as const,
    lastError: null,
  };
  const [connection] = await db
    .insert(connections)
    .values({ ...key, ...values })
    .onConflictDoUpdate({ target: [connections.tenantId, connections.provider], set: values })
    .returning();
  return connection as Connection;
}

/** Keeps the ids, so that only the secrets are needed to connect again. */
export const disconnect = (db: Database, key: ConnectionKey) =>
  db
    .update(connections)
    .set({ ...NO_TOKENS, clientSecretEnc: null, webhookSecretEnc: null, status: 'disconnected' })
    .where(theRow(key));

/** The text for the connection's card. */
export function describeFailure(error: unknown) {
  const code = error instanceof ProviderError ? `${error.code}: ` : '';
  return `${code}${(error as Error).message}`.slice(0, ERROR_LENGTH);
}

interface TokenSource {
  request(credentials: Credentials): Promise<string>;
  notConnected(): Error;
}

/** Forgets the token if the call fails: it may lack a right that the centre grants afterwards. */
export async function withAccessToken<T>(
  db: Database,
  connection: Connection,
  source: TokenSource,
  call: (token: string) => Promise<T>,
) {
  const token = await validAccessToken(db, connection, source);
  try {
    return await call(token);
  } catch (error) {
    await changeConnection(db, connection, { accessTokenEnc: null, accessTokenExpiresAt: null }).catch(
      () => {},
    );
    throw error;
  }
}

/** Reuses the stored token until it expires. */
async function validAccessToken(db: Database, connection: Connection, source: TokenSource) {
  const { accountId, clientId, clientSecretEnc, accessTokenExpiresAt } = connection;
  const kept = decryptToken(connection.accessTokenEnc);
  if (kept && Number(accessTokenExpiresAt) > +now() + REFRESH_LEEWAY_SECONDS * 1000) return kept;

  const clientSecret = decryptToken(clientSecretEnc);
  if (!clientId || !clientSecret) throw source.notConnected();
  const token = await source.request({ accountId, clientId, clientSecret });
  await changeConnection(db, connection, {
    accessTokenEnc: encryptToken(token),
    accessTokenExpiresAt: new Date(+now() + TOKEN_LIFETIME_SECONDS * 1000),
    lastError: null,
  });
  return token;
}
