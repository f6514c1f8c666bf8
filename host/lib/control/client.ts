import { randomUUID } from 'node:crypto';
import { ROTATION } from '../../../common/attendance.ts';
import { startClockComparison } from '../../../common/clock.ts';
import { readText, replaceFile } from '../../files.ts';
import { addressSetting } from '../../settings.ts';
import { type SessionUser, sessionToken } from '../identity/session.ts';
import { userFile } from '../installation/desktop.ts';
import { exchange, parseJson } from '../outside.ts';
import type { Reason } from '../reasons.ts';

/** An error that the control service replied. */
export class ControlError extends Error {
  readonly code: string;
  readonly status: number;
  readonly reason?: Reason;
  constructor(message: string, code: string, status: number) {
    super(message);
    this.code = code;
    this.status = status;
    if (status >= 500) this.reason = 'service_failed';
  }
}

const TIMEOUT_MS = 10_000;

const addressOf = (call: string) => `${addressSetting('CONTROL_SERVICE_URL')}/api/public/${call}`;

interface PostOptions {
  timeoutMs?: number;
  /** Makes the code and the message of an error if the reply has none. */
  unexplained?(status: number): { code: string; message: string };
}

/** Proves who asks, since the centre's id is no secret: every picture's URL has it. Older services ignore the header. */
async function sessionHeader(): Promise<Record<string, string>> {
  const token = await sessionToken();
  return token ? { 'X-Session-Token': token } : {};
}

/** Undefined if the reply is empty or no JSON. */
export async function postJson<T>(
  name: string,
  body: object,
  { timeoutMs = TIMEOUT_MS, unexplained }: PostOptions = {},
) {
  const request = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...('tenantId' in body && (await sessionHeader())) },
    body: JSON.stringify(body),
  };
  const compareClock = startClockComparison();
  const { status, ok, date, text } = await exchange(addressOf(name), request, timeoutMs);
  const reply = parseJson(text);
  if (reply) compareClock(date); // without JSON, it may be a proxy's page with an old date
  if (ok) return reply as T | undefined;
  const { code, message } = (reply as { error?: Partial<ControlError> } | undefined)?.error ?? {};
  const fallback = unexplained?.(status) ?? { code: `HTTP_${status}`, message: text || `HTTP ${status}` };
  throw new ControlError(message || fallback.message, code || fallback.code, status);
}

let deviceId: string | undefined;

/** Identifies this installation to the service. It is random, so that it reveals nothing about the computer. */
export function deviceIdentifier() {
  deviceId ??= readText(userFile('device-id')) || createDeviceIdentifier();
  return deviceId;
}

function createDeviceIdentifier() {
  const id = randomUUID();
  replaceFile(userFile('device-id'), id);
  return id;
}

export async function postForTenant<T>(
  name: string,
  tenantId: string,
  fields: object = {},
  options?: PostOptions,
) {
  if (!tenantId) throw new Error('tenantId is required');
  return postJson<T>(name, { tenantId, machineFingerprint: deviceIdentifier(), ...fields }, options);
}

interface SignedIn {
  token?: string;
  user?: SessionUser;
}

export function appSignInRemote({ email, password }: { email: string; password: string }) {
  return postJson<SignedIn>('app-signin', { email, password });
}

/** `user` is null if the service has no session for the token. */
export function appSessionRemote(token: string) {
  return postJson<{ user: SessionUser | null; session?: Record<string, unknown> }>('app-session', {
    token,
  });
}

export async function appSignOutRemote(token: string) {
  return token ? postJson('app-signout', { token }) : { ok: true };
}

export function appChangePasswordRemote(input: {
  token: string;
  currentPassword: string;
  newPassword: string;
}) {
  return postJson('app-change-password', input);
}

interface Account {
  tenantId: string;
  email: string;
  password: string;
  name?: string | null;
}

export function appCreateFirstAdminRemote({ tenantId, email, password, name }: Account) {
  return postForTenant<SignedIn & { autoSignedIn?: boolean }>('app-create-first-admin', tenantId, {
    email,
    password,
    name: name || null,
  });
}

export function appCreateUserRemote({ tenantId, email, password, name }: Account) {
  return postForTenant('app-create-user', tenantId, { email, password, name: name || null });
}

const MAILING = { timeoutMs: 12_000 };
const mailLocale = (locale?: string) => (locale === 'ar' ? 'ar' : 'en');

/** Always returns the same, since the result would reveal who has an account. */
export async function appForgotPasswordRemote({ email, locale }: { email: string; locale?: string }) {
  try {
    if (email) await postJson('app-forgot-password', { email, locale: mailLocale(locale) }, MAILING);
  } catch (error) {
    console.warn('[appForgotPasswordRemote] relay failed:', (error as Error).message);
  }
  return { ok: true };
}

/** For the centre's own users: here the service says whether the mail was sent. */
export async function mailPasswordLinkRemote(input: { tenantId: string; email: string; locale?: string }) {
  const { tenantId, email, locale } = input;
  const reply = await postForTenant<{ mailed?: boolean; reason?: string }>(
    'app-forgot-password',
    tenantId,
    { email, locale: mailLocale(locale) },
    MAILING,
  );
  return { mailed: reply?.mailed !== false, reason: reply?.reason ?? null };
}

export interface UnreadNotice {
  title: string;
  body: string | null;
  i18nKey: string | null;
  i18nParams: Record<string, unknown> | null;
  link: string | null;
}

/** Newest first. `sinceMs` is the `serverTimeMs` of the last reply. */
export async function notificationsUnreadRemote(input: {
  tenantId: string;
  userId: string;
  sinceMs?: number;
}) {
  const { tenantId, userId, sinceMs = 0 } = input;
  if (!userId) throw new Error('userId is required');
  return postForTenant<{ rows: UnreadNotice[]; serverTimeMs: number }>('notifications-unread', tenantId, {
    userId,
    sinceMs,
  });
}

const doorTokens = new Map<string, string>();

/** For the display at the door of an attendance session. The service never changes the token. */
export async function attendanceDoorTokenRemote(tenantId: string, sessionId: string) {
  if (!sessionId) throw new Error('sessionId is required');
  const known = doorTokens.get(sessionId);
  if (known) return known;
  const reply = await postForTenant<{ token?: unknown }>('attendance-door-token', tenantId, { sessionId });
  if (typeof reply?.token !== 'string') return undefined;
  if (reply.token) doorTokens.set(sessionId, reply.token);
  return reply.token;
}

interface SessionCode {
  publicCode: string | null;
  codeExpiresAt: string | null;
  rotationSeconds: number;
}

/** The code with which students can check in now. Only the service can calculate it. */
export async function sessionCodeRemote(tenantId: string, sessionId: string): Promise<SessionCode> {
  const token = await attendanceDoorTokenRemote(tenantId, sessionId).catch(() => undefined);
  const query = new URLSearchParams({ sessionId, tenantId, ...(token && { t: token }) });
  const { ok, status, text } = await exchange(addressOf(`attendance-session-code?${query}`), {}, TIMEOUT_MS);
  if (!ok) throw new Error(`Failed to fetch session code (HTTP ${status}): ${text}`);
  const reply = JSON.parse(text) as Partial<SessionCode> | null;
  return {
    publicCode: reply?.publicCode ?? null,
    codeExpiresAt: reply?.codeExpiresAt ?? null,
    rotationSeconds: Number(reply?.rotationSeconds ?? ROTATION.usual),
  };
}

/** Undefined if the service has no connection string for the centre. */
export async function fetchDbCredentialRemote(tenantId: string | null, options?: PostOptions) {
  if (!tenantId) return undefined;
  const reply = await postForTenant<{ url?: string }>('db-credentials', tenantId, {}, options);
  return reply?.url?.trim() || undefined;
}
