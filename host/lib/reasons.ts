import type { CodeWithSharedText } from '../../common/refusal-codes.ts';
import type { TextParams } from '../../common/texts.ts';
import type texts from '../../locales/en/errors.json';
import type { SlugFault } from './tenant-slug.ts';

/** Why something was refused: the name of a text in `errors`, which the screens show below their own. */
export type Reason = keyof typeof texts;

/** The values of a reason's text. In the list of an import it may be said of several things. */
export type Details = TextParams | TextParams[];

/** What the screens tell refusals apart by. Every code has a text: in `errors`, or on the page that can meet it. */
export type RefusalCode = Uppercase<Reason> | CodeWithSharedText | CodeOfOnePage;

type CodeOfOnePage =
  | 'ADDRESS_UNCONFIRMED'
  | 'CHILD_UNCONFIRMED'
  | 'EXAM_EMPTY'
  | 'EXAM_INCOMPLETE'
  | 'QUESTION_INCOMPLETE'
  | 'STUDENT_ALREADY_ENROLLED_IN_SUBJECT'
  | SlugFault
  | 'UNKNOWN_OPERATION'; // which no page can meet

/**
 * A refusal that a person can meet: every screen tells it by the text of its reason, which `details` fill. This is the
 * usual way. `codedError` is for what a caller must tell apart, to ask a question or to go on otherwise.
 */
export const refused = (reason: Reason, message: string, details?: Details) =>
  Object.assign(new Error(message), { reason }, details && { details });

/**
 * A refusal by whose code a caller goes on: a screen asks a question, another program tries again. `details` reach it
 * as plain data. Where a person only has to read why, it is `refused`.
 */
export const codedError = (code: RefusalCode, message: string, details?: unknown) =>
  Object.assign(new Error(message), { code }, details === undefined ? {} : { details });

/** The same error, whose text in the screens goes on to say this. */
export const withReason = <E extends Error>(error: E, reason: Reason) => Object.assign(error, { reason });

/** What the database or the system refuses, by constraint or else by code. Mostly two people saved at once. */
const FOREIGN_REASONS: Record<string, Reason> = {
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
  '40001': 'changed_meanwhile',
  '40P01': 'changed_meanwhile',
  CERT_NOT_YET_VALID: 'clock_behind',
};

interface Refusal {
  reason?: Reason;
  code?: string;
  constraint?: string;
  table?: string;
  detail?: string;
  /** Of a lost connection. */
  cause?: { code?: string };
}

export function reasonOf(error: unknown): Reason | undefined {
  const { reason, code = '', constraint = '', table, detail, cause } = (error ?? {}) as Refusal;
  if (code === '23503') return whyLinked(table, detail);
  const names = [constraint, `${code} ${table}`, code, cause?.code ?? ''];
  return reason ?? names.map(name => FOREIGN_REASONS[name]).find(Boolean);
}

/** A foreign key refuses two things: to delete a row that others need, and to refer to one that is gone. */
function whyLinked(table?: string, detail?: string): Reason {
  if (detail?.includes('not present')) return 'gone';
  return table === 'attendance_sessions' ? 'group_has_sessions' : 'still_linked';
}
