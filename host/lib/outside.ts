import { REDACTED } from '../../common/centre-settings.ts';
import { outage } from './line.ts';

/* What talking to any outside service takes. */

/** One request and its whole reply, within the time given. */
export async function exchange(url: string, request: RequestInit, timeoutMs: number) {
  try {
    // The signal ends the reading of the reply too.
    const response = await fetch(url, { ...request, signal: AbortSignal.timeout(timeoutMs) });
    const { status, ok, headers } = response;
    return { status, ok, date: headers.get('date'), text: await response.text() };
  } catch (error) {
    // The failure's own code is dropped: on a screen it would look like a refusal of the service.
    const { message, cause } = error as Error;
    const failure = new Error((cause as Error | undefined)?.message || message);
    throw outage(Object.assign(failure, { name: 'NetworkError' }));
  }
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
