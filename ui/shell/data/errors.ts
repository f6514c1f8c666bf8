import { isTextKey, type TextKey, type TextParams } from '../../../common/texts.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import type { Translate } from '../contexts/language.tsx';

/** Codes that share another code's text. Every other code has its own, `errors.<the code in lower case>`. */
const ERROR_CODE_KEYS: Record<string, TextKey> = {
  USER_HAS_NO_TENANT: 'errors.no_tenant',
  RATE_LIMIT_EXCEEDED: 'errors.rate_limited',
  BOOKING_CODE_GROUP_MISMATCH: 'errors.code_group_mismatch',
  OTP_NOT_FOUND: 'errors.otp_invalid',
  INVALID_OTP_CODE: 'errors.otp_invalid',
  OTP_TOKEN_INVALID: 'errors.otp_invalid',
  OTP_TOKEN_EXPIRED: 'errors.otp_expired',
  // The database's own: a whole number beyond its column, a text beyond its index.
  22003: 'errors.number_too_large',
  54000: 'errors.text_too_long',
};

/** Of the host to its database, to a service outside, or of the window to the host. */
export const isLostConnection = ({ name, code }: Partial<CallFailure>) =>
  code === 'CONNECTION_LOST' || name === 'NetworkError';

/** `codes` for a call to the control service whose own text would blame the user: a gateway with nobody behind it. */
export const SERVICE_AWAY: Record<string, TextKey> = {
  HTTP_502: 'toasts.network_error',
  HTTP_503: 'toasts.network_error',
  HTTP_504: 'toasts.network_error',
};

/**
 * What to tell the user: the text of the error's code, filled from its details, else the screen's own text, else
 * the error's message. A lost connection is told as that: many a screen's text guesses at another cause.
 */
export function errToMessage(
  error: unknown,
  t: Translate,
  fallback: TextKey = 'common.error_generic',
): string {
  const { code, message, name, details } = (error ?? {}) as Partial<CallFailure>;
  const key = ERROR_CODE_KEYS[String(code)] ?? `errors.${code}`.toLowerCase();
  if (code && isTextKey(key)) return t(key, details as TextParams | undefined);
  if (isLostConnection({ name, code })) return t('toasts.network_error');
  return fallback === 'common.error_generic' && message ? message : t(fallback);
}

/** Something to tell the user: a text, or a text with its values and the tone of its toast. */
export type Message =
  TextKey | { key: TextKey; params?: TextParams; tone?: 'success' | 'info' | 'warning' | 'error' };

export function toNotice(message: Message, t: Translate) {
  const { key, params, tone }: Exclude<Message, string> =
    typeof message === 'string' ? { key: message } : message;
  return { text: t(key, params), tone };
}

/** Stops an action with a text of the screen. */
export function refuse(key: TextKey, params?: TextParams): never {
  throw new Refusal({ key, params });
}

export class Refusal extends Error {
  readonly reason: Message;
  constructor(reason: Message) {
    super('Refused by the screen');
    this.reason = reason;
  }
}
