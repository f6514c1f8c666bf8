import { exchange, withoutSecrets } from '../outside.ts';
import type { Reason } from '../reasons.ts';

/* What talking to Zoom and talking to Microsoft have in common. */

const TIMEOUT_MS = 15_000;
const EXCERPT_LENGTH = 400;

/** A provider's refusal, with the status of its reply where there was one. */
export class ProviderError<Code extends string = string> extends Error {
  readonly code: Code;
  readonly status: number | undefined;
  /** Tells the one refusal that is nobody's fault, and passes. */
  readonly reason: Reason | undefined;
  constructor(code: Code, message: string, status = 0) {
    super(message);
    this.code = code;
    this.status = status || undefined;
    this.reason = status === 429 || status >= 500 ? 'provider_busy' : undefined;
  }
}

export interface Credentials {
  accountId: string;
  clientId: string;
  clientSecret: string;
}

interface Call extends RequestInit {
  /** Kept out of a refusal that quotes the request. */
  secrets: string[];
  /** Makes the error of a reply outside 2xx; `reason` is `(status): excerpt`. */
  refusal(reason: string, status: number): Error;
}

/** What the provider's reply holds; none of it is certain to be there. */
export async function askProvider<Reply>(url: string, { secrets, refusal, ...request }: Call) {
  const { ok, status, text } = await exchange(url, request, TIMEOUT_MS);
  if (ok) return (JSON.parse(text || 'null') ?? {}) as Partial<Reply>;
  const said = withoutSecrets(text, secrets);
  throw refusal(`(${status}): ${said.slice(0, EXCERPT_LENGTH)}`, status);
}

export const postWithToken = (token: string, body: object) => ({
  method: 'POST',
  headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
  body: JSON.stringify(body),
  secrets: [token],
});
