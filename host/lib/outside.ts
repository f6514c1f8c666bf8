import tls from 'node:tls';
import { REDACTED } from '../../common/centre-settings.ts';
import type { FailureFlags } from './outbox.ts';

/* Requests to services on the internet. */

export async function exchange(url: string, request: RequestInit, timeoutMs: number) {
  try {
    const signal = AbortSignal.timeout(timeoutMs); // includes reading the reply
    const response = await trustingSystem(() => fetch(url, { ...request, signal }));
    const { status, ok, headers } = response;
    return { status, ok, date: headers.get('date'), text: await response.text() };
  } catch (error) {
    const { name, message, cause } = error as Failure;
    // Without a connection, the request was certainly not sent.
    const flags: FailureFlags = { isUntaken: failedToConnect(cause), isTimeout: name === 'TimeoutError' };
    // Without the failure's `code`: screens would take that for a refusal by the service.
    const failure = new Error(cause?.message || message, { cause });
    throw Object.assign(failure, { name: 'NetworkError', ...flags });
  }
}

interface Cause extends NodeJS.ErrnoException {
  /** One for each address, if the service has several. */
  errors?: NodeJS.ErrnoException[];
}

type Failure = Error & { cause?: Cause };

const failedToConnect = ({ code, syscall, errors }: Partial<Cause> = {}): boolean =>
  code === 'UND_ERR_CONNECT_TIMEOUT' ||
  syscall === 'connect' ||
  syscall === 'getaddrinfo' ||
  Boolean(errors?.every(failedToConnect));

const UNKNOWN_ISSUER = /^(DEPTH_ZERO_SELF_SIGNED_CERT|SELF_SIGNED_CERT_IN_CHAIN|UNABLE_TO_(GET|VERIFY)_.*)$/;

/** An antivirus that scans HTTPS or mail uses a certificate of its own, which only the operating system trusts. */
export async function trustingSystem<T>(connect: () => Promise<T>) {
  try {
    return await connect();
  } catch (error) {
    const { cause, originalCode } = error as Failure & { originalCode?: string };
    if (!UNKNOWN_ISSUER.test(cause?.code ?? originalCode ?? '')) throw error;
    trustAsSystem();
    return connect();
  }
}

let trustsAsSystem = false;

/** For all later connections. Not done at the start, since reading the system's certificates takes a while. */
function trustAsSystem() {
  if (trustsAsSystem) return;
  trustsAsSystem = true;
  tls.setDefaultCACertificates([...tls.getCACertificates('default'), ...tls.getCACertificates('system')]);
}

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Some services repeat the password in their error messages, which are logged, stored and shown. */
export const withoutSecrets = (text: string, secrets: string[]) =>
  secrets.reduce((rest, secret) => rest.replaceAll(secret, REDACTED), text);
