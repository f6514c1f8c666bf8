import type { TextKey } from './texts.ts';

/** Codes that share another code's text. */
const SHARED_TEXTS = {
  SESSION_EXPIRED: 'errors.auth_required',
  USER_HAS_NO_TENANT: 'errors.no_tenant',
  RATE_LIMIT_EXCEEDED: 'errors.rate_limited',
  BOOKING_CODE_GROUP_MISMATCH: 'errors.code_group_mismatch',
  STUDENT_ALREADY_ENROLLED_IN_GROUP: 'errors.student_already_enrolled',
  OTP_NOT_FOUND: 'errors.otp_invalid',
  INVALID_OTP_CODE: 'errors.otp_invalid',
  OTP_TOKEN_INVALID: 'errors.otp_invalid',
  OTP_TOKEN_EXPIRED: 'errors.otp_expired',
  // PostgreSQL's: a number too large for its column, a text too long for its index.
  22003: 'errors.number_too_large',
  54000: 'errors.text_too_long',
  // The operating system's.
  ENOSPC: 'errors.disk_full',
} satisfies Record<string, TextKey>;

export type CodeWithSharedText = Extract<keyof typeof SHARED_TEXTS, string>;

/** The key of an error code's text: usually `errors.` and the code in lower case. Not every code has a text. */
export const keyOfCode = (code: string) =>
  (SHARED_TEXTS as Record<string, string>)[code] ?? `errors.${code}`.toLowerCase();
