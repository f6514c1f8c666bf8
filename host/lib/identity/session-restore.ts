import { setTimeout as wait } from 'node:timers/promises';
import { appSessionRemote } from '../control/client.ts';
import {
  clearPersistedSession,
  isComplete,
  loadPersistedSessionToken,
  setCurrentSession,
  watchSessionChanges,
} from './session.ts';
import { boundTenantId, findTenantName, isOfOtherTenant, setActiveTenant } from './tenant.ts';

const ATTEMPTS = 3;

/**
 * Signs in the last user again, if the control service still knows his session. This can take half a minute. It has no
 * effect if somebody signs in or out meanwhile.
 */
export async function restoreSessionFromDisk() {
  const isOvertaken = watchSessionChanges();
  const token = await loadPersistedSessionToken();
  const reply = token && (await askForSession(token));
  if (!reply || isOvertaken()) return null;

  const { user, session = null } = reply;
  if (!user) return forget('server returned no session for stored token — clearing');
  if (user.isActive === false) return forget('persisted session belongs to a disabled account — clearing');
  if (isOfOtherTenant(user)) return forget('persisted session belongs to a different tenant — clearing');

  if (user.tenantId && !boundTenantId()) {
    const tenantName = await findTenantName(user.tenantId);
    if (isOvertaken()) return null;
    if (tenantName !== null) setActiveTenant(user.tenantId, tenantName);
  }
  setCurrentSession({ user, session, token });
  return user;
}

/** Null if the service couldn't be reached. */
async function askForSession(token: string) {
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    try {
      const reply = await appSessionRemote(token);
      if (reply && (!reply.user || isComplete(reply.user))) return reply;
      throw new Error('the reply is not the control service’s'); // but, say, the sign-in page of a hotel's network
    } catch (error) {
      const { message } = error as Error;
      console.warn(`[auth] session restore attempt ${attempt}/${ATTEMPTS} failed:`, message);
      if (attempt < ATTEMPTS) await wait(500 * attempt);
    }
  }
  console.warn('[auth] session restore failed after retries — keeping token for next launch');
  return null;
}

function forget(reason: string) {
  console.warn(`[auth] ${reason}`);
  clearPersistedSession();
  return null;
}
