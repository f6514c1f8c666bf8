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

/** How the system and the driver say that the database is out of reach, which is nothing to show anybody. */
const LOST_CONNECTION =
  /\bE(CONN[A-Z]+|(HOST|NET)UNREACH|NOTFOUND|AI_AGAIN|TIMEDOUT|PIPE)\b|^Connection terminated/;

export const isLostConnection = ({ name, message = '' }: Partial<CallFailure>) =>
  name === 'NetworkError' || LOST_CONNECTION.test(message);

/**
 * What to tell the user: the text of the error's code, filled from its details, else the screen's own text, else
 * the error's message.
 */
export function errToMessage(
  error: unknown,
  t: Translate,
  fallback: TextKey = 'common.error_generic',
): string {
  const { code, message, name, details } = (error ?? {}) as Partial<CallFailure>;
  if (name === 'NetworkError') return t('toasts.network_error');
  const key = ERROR_CODE_KEYS[String(code)] ?? `errors.${code}`.toLowerCase();
  if (code && isTextKey(key)) return t(key, details as TextParams | undefined);
  if (fallback !== 'common.error_generic' || !message) return t(fallback);
  return LOST_CONNECTION.test(message) ? t('toasts.network_error') : message;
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
