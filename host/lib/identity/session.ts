import { AsyncLocalStorage } from 'node:async_hooks';
import type { StaffRole } from '../../../db/schema/auth.ts';
import { secretFile } from '../installation/secure-store.ts';

/** As the control service sent it at the sign-in. It isn't updated during the session. */
export interface SessionUser {
  id: string;
  email: string;
  name: string | null;
  role: StaffRole;
  tenantId: string | null;
  isActive: boolean;
  createdAt: string;
}

/** The window can't show a user without an address. */
export const isComplete = ({ id, email }: Partial<SessionUser>) => Boolean(id && email);

export interface SessionContext {
  user: SessionUser;
  session: Record<string, unknown> | null;
  /** Only for the control service: the screens never get it. */
  token: string;
}

let current: SessionContext | null = null;
let changes = 0;

export const getCurrentSession = () => current;

export function setCurrentSession(session: SessionContext) {
  changes++;
  current = session;
}

export function clearCurrentSession() {
  changes++;
  current = null;
}

/** Call it when a sign-in begins, so that the last session isn't restored meanwhile. */
export function announceSessionChange() {
  changes++;
}

/** Returns a function that tells whether somebody has signed in or out since, or has begun to sign in. */
export function watchSessionChanges() {
  const seen = changes;
  return () => changes !== seen;
}

/** The token of a sign-in under way, whose session isn't the current one yet. */
export const tokenOfSignIn = new AsyncLocalStorage<string>();

/** For requests to the control service. While the last session is being restored, it is that session's token. */
export const sessionToken = async () =>
  tokenOfSignIn.getStore() ?? current?.token ?? (await loadPersistedSessionToken());

export const {
  read: loadPersistedSessionToken,
  write: persistSessionToken,
  remove: clearPersistedSession,
} = secretFile('session.bin');
