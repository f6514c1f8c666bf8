import type { CodeWithSharedText } from '../../common/refusal-codes.ts';
import type { TextParams } from '../../common/texts.ts';
import type texts from '../../locales/en/errors.json';
import type { SlugFault } from './tenant-slug.ts';

/** The key of a text in `errors` that says why something was refused. The screens show it below their own message. */
export type Reason = keyof typeof texts;

/** The values for a reason's text. An import can give several, and shows the text once for each. */
export type Details = TextParams | TextParams[];

/** Every code has a text: in `errors`, or on the only page that can get it. */
export type RefusalCode = Uppercase<Reason> | CodeWithSharedText | CodeOfOnePage;

type CodeOfOnePage =
  | 'ADDRESS_UNCONFIRMED'
  | 'CHILD_UNCONFIRMED'
  | 'EARLIER_UNCONFIRMED'
  | 'EXAM_EMPTY'
  | 'EXAM_INCOMPLETE'
  | 'PAYMENT_REJECTED'
  | 'QUESTION_INCOMPLETE'
  | 'SECOND_SEAT_UNCONFIRMED'
  | 'STUDENT_ALREADY_ENROLLED_IN_SUBJECT'
  | SlugFault
  | 'TRANSFER_UNCONFIRMED'
  | 'UNKNOWN_OPERATION'; // no page gets this one

/** The usual way to refuse something: every screen shows the reason's text, filled with `details`. */
export const refused = (reason: Reason, message: string, details?: Details) =>
  Object.assign(new Error(message), { reason }, details && { details });

/** For callers that react to the code: a screen asks a question, another program tries again. */
export const codedError = (code: RefusalCode, message: string, details?: unknown) =>
  Object.assign(new Error(message), { code }, details === undefined ? {} : { details });

/** For errors of the database and the system, by constraint or code. Most occur when two people save at once. */
const SYSTEM_REASONS: Record<string, Reason> = {
  uniq_active_subscription_per_student_group: 'student_already_enrolled',
  uniq_booking_codes_per_tenant: 'booking_code_taken',
  uniq_membership_tiers_name: 'tier_name_taken',
  uniq_membership_tiers_rank: 'tier_rank_taken',
  uniq_products_tenant_sku: 'product_code_taken',
  uniq_teachers_email_per_tenant: 'teacher_email_taken',
  '22P02': 'invalid_value',
  '23502': 'field_missing',
  '23505': 'changed_meanwhile',
  '23505 subject_teachers': 'teacher_listed_twice',
  '25006': 'database_read_only',
  // The next start gets the new login from the control service.
  '28000': 'database_login_changed',
  '28P01': 'database_login_changed',
  '40001': 'changed_meanwhile',
  '40P01': 'changed_meanwhile',
  CERT_HAS_EXPIRED: 'clock_wrong',
  CERT_NOT_YET_VALID: 'clock_wrong',
};

interface Refusal {
  reason?: Reason;
  code?: string;
  constraint?: string;
  table?: string;
  detail?: string;
  /** Set if the connection was lost. */
  cause?: { code?: string };
}

export function reasonOf(error: unknown): Reason | undefined {
  const { reason, code = '', constraint = '', table, detail, cause } = (error ?? {}) as Refusal;
  if (code === '23503') return whyLinked(table, detail);
  const names = [constraint, `${code} ${table}`, code, cause?.code ?? ''];
  return reason ?? names.map(name => SYSTEM_REASONS[name]).find(Boolean);
}

/** A foreign key refuses both to delete a row that others refer to, and to refer to a row that doesn't exist. */
function whyLinked(table?: string, detail?: string): Reason {
  if (detail?.includes('not present')) return 'gone';
  return table === 'attendance_sessions' ? 'group_has_sessions' : 'still_linked';
}
