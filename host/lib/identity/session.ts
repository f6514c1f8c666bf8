import { AsyncLocalStorage } from 'node:async_hooks';
import type { StaffRole } from '../../../db/schema/auth.ts';
import type { Vertical } from '../../../db/schema/tenancy.ts';
import { secretFile } from '../installation/secure-store.ts';

/** The user as the control service describes it; kept unchanged while the session lasts. */
export interface SessionUser {
  id: string;
  email: string;
  name: string | null;
  role: StaffRole;
  tenantId: string | null;
  isActive: boolean;
  createdAt: string;
}

/** The window has nobody to show for a record without an address. */
export const isComplete = ({ id, email }: Partial<SessionUser>) => Boolean(id && email);

export interface SessionContext {
  user: SessionUser;
  session: Record<string, unknown> | null;
  /** Opaque; goes to the control service only, never to the screens. */
  token: string;
}

/** In which wording the window speaks that asked for the operation under way. Other callers don't say. */
export const windowWording = new AsyncLocalStorage<Vertical | undefined>();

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

/** Announced by whatever is about to sign someone in: it takes a while, and counts from its beginning. */
export function announceSessionChange() {
  changes++;
}

/** Tells, from now on, whether someone has begun to sign in, or has signed in or out. */
export function watchSessionChanges() {
  const seen = changes;
  return () => changes !== seen;
}

/** The token that a sign-in has just got: its session is the current one only once the installation serves it. */
export const tokenOfSignIn = new AsyncLocalStorage<string>();

/** By which the control service knows whom the installation works for; the last user's while he is being restored. */
export const sessionToken = async () =>
  tokenOfSignIn.getStore() ?? current?.token ?? (await loadPersistedSessionToken());

export const {
  read: loadPersistedSessionToken,
  write: persistSessionToken,
  remove: clearPersistedSession,
} = secretFile('session.bin');
