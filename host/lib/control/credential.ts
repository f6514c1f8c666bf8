import { Client } from 'pg';
import { connectionOptions, getPool, resetPool } from '../../../db/client.ts';
import { readKeptTenantId } from '../identity/tenant.ts';
import { secretFile } from '../installation/secure-store.ts';
import { isKey } from '../meetings/integration-tokens.ts';
import { fetchDbCredentialRemote, postForTenant } from './client.ts';

/*
 * An installation has no database password at first. The control service gives it one, which is stored for starts while
 * the service can't be reached. It can be the shared login of all centres. The centre's own login is better, since the
 * database then allows access to that centre's rows only.
 */

const PROBE_TIMEOUT_MS = 8000;
const UPGRADE_MAX_PROBE_ELAPSED_MS = 5000;
const UPGRADE_FETCH_TIMEOUT_MS = 3000;
const UPGRADE_PROBE_TIMEOUT_MS = 3000;

const TENANT_ROLE_RE = /^morvelo_t_([0-9a-f]{8})([0-9a-f]{4})([0-9a-f]{4})([0-9a-f]{4})([0-9a-f]{12})$/;

export const {
  read: readCachedDbUrl,
  write: writeCachedDbUrl,
  remove: deleteCachedDbUrl,
} = secretFile('dbcred.bin');
export const { read: readCachedIntegrationKey, write: writeCachedIntegrationKey } =
  secretFile('integkey.bin');

/** The DATABASE_URL that was set by this module. Any other comes from the settings and isn't changed. */
let managedDbUrl: string | undefined;

/** Null for the login that all centres share. */
export function tenantIdOfDbUrl(url: string) {
  try {
    const login = TENANT_ROLE_RE.exec(decodeURIComponent(new URL(url).username));
    return login ? login.slice(1).join('-') : null;
  } catch {
    return null;
  }
}

export const isSharedDesktopCredential = (url: string) => tenantIdOfDbUrl(url) === null;

export function isDbUrlForOtherTenant(url: string, boundTenantId: string | null) {
  const [owner, bound] = [tenantIdOfDbUrl(url), boundTenantId?.trim().toLowerCase()];
  return Boolean(owner && bound && owner !== bound);
}

/** `auth`: the login is refused for good. `error`: the database couldn't be asked. */
export async function probeDbUrl(url: string, { timeoutMs = PROBE_TIMEOUT_MS } = {}) {
  const client = new Client({
    ...connectionOptions(url),
    connectionTimeoutMillis: timeoutMs,
    query_timeout: timeoutMs,
  });
  client.on('error', () => {}); // without a listener, a lost connection would end the process
  try {
    await client.connect();
    await client.query('SELECT 1');
    return 'ok';
  } catch (error) {
    return classifyDbProbeError(error as Error);
  } finally {
    client.end().catch(() => {}); // not awaited, since a server that hangs never answers
  }
}

const DEAD_CREDENTIAL =
  /password authentication failed|role "[^"]*" does not exist|authentication failed|is not permitted to log in/i;

export function classifyDbProbeError({ code, message }: { code?: string; message: string }) {
  return code === '28P01' || code === '28000' || DEAD_CREDENTIAL.test(message) ? 'auth' : 'error';
}

export function useDbUrl(url: string) {
  if (process.env.DATABASE_URL !== url) resetPool();
  process.env.DATABASE_URL = url;
  managedDbUrl = url;
}

export function dropManagedDbUrl() {
  if (managedDbUrl && process.env.DATABASE_URL === managedDbUrl) {
    delete process.env.DATABASE_URL;
    resetPool();
  }
  managedDbUrl = undefined;
}

/** Sets DATABASE_URL if it is missing. False if no credential is available now. */
export async function ensureDbCredential() {
  try {
    return await provideDbUrl();
  } catch (error) {
    console.warn('[control] ensureDbCredential failed:', (error as Error).message);
    return false;
  }
}

async function provideDbUrl() {
  const current = process.env.DATABASE_URL;
  if (current) {
    if (current !== managedDbUrl || !isForOtherTenant(current)) return true;
    console.warn('[control] DB credential belongs to another tenant — dropping it');
    dropManagedDbUrl();
  }

  const cached = await readOwnCachedDbUrl();
  if (cached) {
    // Before the probe, so that the pool connects at the same time: a connection takes five round trips.
    if (publish(cached)) openConnection();
    const startedAt = performance.now();
    const outcome = await probeDbUrl(cached);
    const isQuick = performance.now() - startedAt <= UPGRADE_MAX_PROBE_ELAPSED_MS;
    if (outcome !== 'auth') {
      const published = publish(cached);
      // The database may have moved.
      if (outcome === 'error') publish(await tryAnotherDbUrl(url => url !== cached));
      else if (isQuick && isSharedDesktopCredential(cached)) publish(await tryUpgradeToTenantCredential());
      return published;
    }
    console.warn('[control] cached DB credential rejected (auth) — refetching');
    dropManagedDbUrl();
  }

  const fetched = await fetchDbCredentialRemote(readKeptTenantId());
  if (!publish(fetched)) return publish(cached);
  await writeCachedDbUrl(fetched);
  return true;
}

/** Ignores errors, since the probe reports them. */
const openConnection = () =>
  getPool()
    .query('select 1')
    .then(null, () => {});

const isForOtherTenant = (url: string) => isDbUrlForOtherTenant(url, readKeptTenantId());

async function readOwnCachedDbUrl() {
  const cached = await readCachedDbUrl();
  if (!cached || isOurs(cached)) return cached;
  console.warn('[control] cached DB credential is unreadable or belongs to another tenant — discarding it');
  deleteCachedDbUrl();
  return null;
}

/** Check it again after every wait: a sign-in can have bound the installation to a centre meanwhile. */
const isOurs = (url: string) => isDbUrl(url) && !isForOtherTenant(url);

function isDbUrl(url: string) {
  try {
    return /^postgres(ql)?:$/.test(new URL(url).protocol) && Boolean(connectionOptions(url));
  } catch {
    return false;
  }
}

function publish(url: string | null | undefined): url is string {
  if (!url || !isOurs(url)) return false;
  useDbUrl(url);
  return true;
}

/** From the shared login to the centre's own. Null if the service has none yet, or it doesn't work. */
export const tryUpgradeToTenantCredential = () => tryAnotherDbUrl(url => !isSharedDesktopCredential(url));

async function tryAnotherDbUrl(isWanted: (url: string) => boolean) {
  try {
    const url = await fetchDbCredentialRemote(readKeptTenantId(), { timeoutMs: UPGRADE_FETCH_TIMEOUT_MS });
    if (!url || !isOurs(url) || !isWanted(url)) return null;
    if ((await probeDbUrl(url, { timeoutMs: UPGRADE_PROBE_TIMEOUT_MS })) !== 'ok') return null;
    await writeCachedDbUrl(url);
    return url;
  } catch (error) {
    console.warn('[control] tenant DB credential upgrade skipped:', (error as Error).message);
    return null;
  }
}

/** Sets the key that encrypts the stored meeting integrations. False if it isn't available now. */
export async function ensureIntegrationKey() {
  if (process.env.INTEGRATION_TOKEN_KEY) return true;
  try {
    const cached = await readCachedIntegrationKey();
    const key = isKey(cached) ? cached : await fetchIntegrationKey();
    if (key) process.env.INTEGRATION_TOKEN_KEY = key;
    return Boolean(key);
  } catch (error) {
    console.warn('[control] ensureIntegrationKey failed:', (error as Error).message);
    return false;
  }
}

async function fetchIntegrationKey() {
  const tenantId = readKeptTenantId();
  if (!tenantId) return null;
  const reply = await postForTenant<{ key?: string }>('integration-key', tenantId);
  const key = reply?.key?.trim();
  if (!isKey(key)) return null; // otherwise the invalid key would be used until the next start
  await writeCachedIntegrationKey(key);
  return key;
}
