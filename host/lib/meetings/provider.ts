import { exchange, withoutSecrets } from '../outside.ts';
import type { Reason } from '../reasons.ts';

/* Shared by the Zoom and the Teams client. */

const TIMEOUT_MS = 15_000;
const EXCERPT_LENGTH = 400;

/** `status` is that of the provider's reply, if there was one. */
export class ProviderError<Code extends string = string> extends Error {
  readonly code: Code;
  readonly status: number | undefined;
  /** Set if the provider is only busy, and trying again later helps. */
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
  /** Removed from error messages, which quote the provider's reply. */
  secrets: string[];
  /** Makes the error for a reply outside 2xx. `reason` reads `(status): excerpt`. */
  refusal(reason: string, status: number): Error;
}

/** Any field of the reply may be missing. */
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
