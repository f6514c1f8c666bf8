import { Client } from 'pg';
import {
  ConnectionLostError,
  connectionOptions,
  getPool,
  resetPool,
  StatementError,
} from '../../../db/client.ts';
import { readKeptTenantId } from '../identity/tenant.ts';
import { secretFile } from '../installation/secure-store.ts';
import { isKey } from '../meetings/integration-tokens.ts';
import { withPatience } from '../patience.ts';
import { fetchDbCredentialRemote, postForTenant } from './client.ts';

/*
 * An installation is shipped without a database password. It asks the control service for one, for the centre it
 * works for, and keeps it for the starts without a connection. The best one is the centre's own login: the
 * database itself confines it to that centre's rows.
 */

const PROBE_TIMEOUT_MS = 8000;
const UPGRADE_MAX_PROBE_ELAPSED_MS = 5000;
const UPGRADE_FETCH_TIMEOUT_MS = 3000;
const UPGRADE_PROBE_TIMEOUT_MS = 3000;
/** Every failed call asks for a renewal. */
const RENEWAL_PAUSE_MS = 30_000;

const TENANT_ROLE_RE = /^morvelo_t_([0-9a-f]{8})([0-9a-f]{4})([0-9a-f]{4})([0-9a-f]{4})([0-9a-f]{12})$/;

export const {
  read: readCachedDbUrl,
  write: writeCachedDbUrl,
  remove: deleteCachedDbUrl,
} = secretFile('dbcred.bin');
export const { read: readCachedIntegrationKey, write: writeCachedIntegrationKey } =
  secretFile('integkey.bin');

/** What this module has put into DATABASE_URL. Any other value there was set from outside and is left alone. */
let managedDbUrl: string | undefined;

/** The centre whose own login a connection string holds; null for the login that all centres share. */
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

/** Whether a credential works: `auth` when it is dead for good, `error` when the database can't tell now. */
export async function probeDbUrl(url: string, { timeoutMs = PROBE_TIMEOUT_MS } = {}) {
  const client = new Client({
    ...connectionOptions(url),
    connectionTimeoutMillis: timeoutMs,
    query_timeout: timeoutMs,
  });
  client.on('error', () => {}); // the statement under way fails and tells; unheard, the event would end the host
  try {
    await client.connect();
    await client.query('SELECT 1');
    return 'ok';
  } catch (error) {
    return classifyDbProbeError(error as Error);
  } finally {
    client.end().catch(() => {}); // not awaited: a server that hangs never says goodbye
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

/** Sees to a connection string in DATABASE_URL; false when none is to be had now. */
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
    // At once, so that its first connection opens beside the probe's: each takes five round trips.
    if (publish(cached)) openConnection();
    const startedAt = performance.now();
    const outcome = await probeDbUrl(cached);
    const isQuick = performance.now() - startedAt <= UPGRADE_MAX_PROBE_ELAPSED_MS;
    if (outcome !== 'auth') {
      const published = publish(cached);
      if (outcome === 'error') await withPatience(renewDbCredential());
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

/** Whether it fails, and why, the probe tells. */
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

/** Compares with the centre of this moment: a sign-in can have bound the installation while we waited. */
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

/** The centre's own login, once the service offers one that works; the shared one serves until then. */
export async function tryUpgradeToTenantCredential() {
  try {
    return await fetchWorkingDbUrl(url => !isSharedDesktopCredential(url), {
      fetchMs: UPGRADE_FETCH_TIMEOUT_MS,
      probeMs: UPGRADE_PROBE_TIMEOUT_MS,
    });
  } catch (error) {
    console.warn('[control] tenant DB credential upgrade skipped:', (error as Error).message);
    return null;
  }
}

async function fetchWorkingDbUrl(
  isWanted: (url: string) => boolean,
  { fetchMs, probeMs }: { fetchMs?: number; probeMs?: number } = {},
) {
  const url = await fetchDbCredentialRemote(readKeptTenantId(), { timeoutMs: fetchMs });
  if (!url || !isOurs(url) || !isWanted(url)) return null;
  if ((await probeDbUrl(url, { timeoutMs: probeMs })) !== 'ok') return null;
  await writeCachedDbUrl(url);
  return url;
}

let renewedAt = Number.NEGATIVE_INFINITY;

/** The database is gone, or can only be read: both are left behind where it has moved. */
const MOVED = ['3D000', '25006'];

/** Told of every failed operation: behind a database out of reach may be one that has moved, or a new password. */
export function renewDbCredentialAfter(error: unknown) {
  const isRefused =
    error instanceof StatementError &&
    (MOVED.includes(error.code ?? '') || classifyDbProbeError(error) === 'auth');
  if (isRefused || error instanceof ConnectionLostError) void renewDbCredential();
}

/** The service knows where the database is by now. The credential in use stays until another one works. */
async function renewDbCredential() {
  if (performance.now() - renewedAt < RENEWAL_PAUSE_MS) return;
  renewedAt = performance.now();
  const current = process.env.DATABASE_URL;
  try {
    if (!current) await provideDbUrl();
    else if (current === managedDbUrl) publish(await fetchWorkingDbUrl(url => url !== current));
  } catch (error) {
    console.warn('[control] no other DB credential:', (error as Error).message);
  }
}

/** Sees to the key that protects the stored meeting integrations; false when it is not to be had now. */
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
  if (!isKey(key)) return null; // kept, it would end the meetings for good
  await writeCachedIntegrationKey(key);
  return key;
}
