import tls from 'node:tls';
import { REDACTED } from '../../common/centre-settings.ts';
import type { Outlook } from './outbox.ts';

/* What talking to any outside service takes. */

/** Of a request that never left, for there was nobody to send it to. */
const UNSENT = /^(ECONNREFUSED|ENOTFOUND|EAI_AGAIN|EHOSTUNREACH|ENETUNREACH|UND_ERR_CONNECT_TIMEOUT)$/;

/** One request and its whole reply, within the time given. */
export async function exchange(url: string, request: RequestInit, timeoutMs: number) {
  try {
    // The signal ends the reading of the reply too.
    const response = await reach(url, { ...request, signal: AbortSignal.timeout(timeoutMs) });
    const { status, ok, headers } = response;
    return { status, ok, date: headers.get('date'), text: await response.text() };
  } catch (error) {
    const { name, message, cause } = error as Failure;
    const code = cause?.code ?? '';
    const outlook: Outlook = {
      isUntaken: UNSENT.test(code),
      isUnanswered: !UNSENT.test(code),
      isSilence: name === 'TimeoutError' || code.endsWith('TIMEOUT'),
    };
    // The failure's own code is dropped: on a screen it would look like a refusal of the service.
    const failure = new Error(cause?.message || message, { cause });
    throw Object.assign(failure, { name: 'NetworkError', ...outlook });
  }
}

type Failure = Error & { cause?: NodeJS.ErrnoException };

const UNKNOWN_ISSUER = /^(DEPTH_ZERO_SELF_SIGNED_CERT|SELF_SIGNED_CERT_IN_CHAIN|UNABLE_TO_(GET|VERIFY)_.*)$/;

/** An antivirus that scans HTTPS signs it anew, with a certificate that only the system knows. */
async function reach(url: string, request: RequestInit) {
  try {
    return await fetch(url, request);
  } catch (error) {
    if (!UNKNOWN_ISSUER.test((error as Failure).cause?.code ?? '')) throw error;
    trustAsSystem();
    return fetch(url, request);
  }
}

let trustsAsSystem = false;

/** Only once it is needed, since reading the system's list takes a while. It holds for every later connection. */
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

/** Some services quote the login in their refusal, and refusals are logged, stored and shown. */
export const withoutSecrets = (text: string, secrets: string[]) =>
  secrets.reduce((rest, secret) => rest.replaceAll(secret, REDACTED), text);
