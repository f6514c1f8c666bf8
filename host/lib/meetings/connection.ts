import { and, eq, sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { MeetingProvider } from '../../../db/schema/academic.ts';
import { decryptToken, encryptToken } from './integration-tokens.ts';
import { type Credentials, ProviderError } from './provider.ts';

/* A centre's connection to a meeting provider: one row for each of the two. */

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

/**
 * Changes a connection unless somebody has replaced or ended it since it was read, and answers whether it did: each
 * has an encrypted secret of its own.
 */
export async function changeConnection(db: Database, connection: Connection, changes: Partial<Connection>) {
  const isTheSame = sql`${connections.clientSecretEnc} is not distinct from ${connection.clientSecretEnc}`;
  const changed = await db
    .update(connections)
    .set(changes)
    .where(and(theRow(connection), isTheSame))
    .returning({ id: connections.id });
  return changed.length > 0;
}

/** Whatever was obtained with earlier credentials belongs to another account, perhaps. */
const NOTHING_OBTAINED = {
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
    ...NOTHING_OBTAINED,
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

/** The ids stay, so that connecting again needs only the secrets. */
export const disconnect = (db: Database, key: ConnectionKey) =>
  db
    .update(connections)
    .set({ ...NOTHING_OBTAINED, clientSecretEnc: null, webhookSecretEnc: null, status: 'disconnected' })
    .where(theRow(key));

/** A failure as the connection's card shows it. */
export function describeFailure(error: unknown) {
  const code = error instanceof ProviderError ? `${error.code}: ` : '';
  return `${code}${(error as Error).message}`.slice(0, ERROR_LENGTH);
}

interface TokenSource {
  request(credentials: Credentials): Promise<string>;
  notConnected(): Error;
}

/** Makes a call with an access token, which is forgotten if that fails: it may lack a right that is granted by then. */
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

/** The kept token while it lasts; else a new one, which is kept. */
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
