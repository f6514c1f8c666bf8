import type { SettingsRecord } from '../../../common/centre-settings.ts';
import type { FailureFlags } from '../outbox.ts';
import { withoutSecrets } from '../outside.ts';
import type { Reason } from '../reasons.ts';

type MailError = Error & { code?: string; originalCode?: string; responseCode?: number };

const REASONS: Record<string, Reason> = {
  EENVELOPE: 'mail_address_refused',
  EAUTH: 'mail_login_refused',
  EDNS: 'mail_server_unknown',
  ETIMEDOUT: 'mail_server_silent',
  ECONNECTION: 'mail_server_silent',
  ESOCKET: 'mail_server_silent',
  ETLS: 'mail_security_differs',
};

/** Troubles with the line, and not with the message. */
const OF_THE_LINE = ['EDNS', 'ETIMEDOUT', 'ECONNECTION', 'ESOCKET', 'ETLS', 'EPROTOCOL'];

/**
 * The mail client's error, with what it means to a person and to the next message, and without the centre's password.
 * A message that was handed over whole may be on its way, whatever became of the answer.
 */
export function mailFailure(error: MailError, settings: SettingsRecord, isHandedOver: boolean) {
  const { code = '', originalCode = '', responseCode = 0 } = error;
  const isForNow = responseCode >= 400 && responseCode < 500;
  const ofHandshake = reasonOfHandshake(originalCode);
  const flags: FailureFlags = {
    isOutage: Boolean(ofHandshake) || (responseCode >= 500 && (code === 'EAUTH' || code === 'ETLS')),
    isBusy: isForNow,
    isUntaken: isForNow || (!isHandedOver && OF_THE_LINE.includes(code)),
    isUnanswered: isHandedOver && !responseCode,
    isTimeout: code === 'ETIMEDOUT',
  };
  const reason = ofHandshake ?? (isForNow ? undefined : REASONS[code]);
  return Object.assign(new Error(withoutPassword(error.message, settings)), { code, reason, ...flags });
}

function reasonOfHandshake(code: string): Reason | undefined {
  if (/CERT|SIGNATURE/.test(code)) return 'mail_certificate';
  return /SSL|TLS|EPROTO/.test(code) ? 'mail_security_differs' : undefined;
}

/** Some servers quote the login in their refusal, as it was typed or as it went over the line. */
function withoutPassword(message: string, { smtpUsername, smtpPassword = '' }: SettingsRecord) {
  const spellings = [base64(`\0${smtpUsername}\0${smtpPassword}`), base64(smtpPassword), smtpPassword];
  return withoutSecrets(message, spellings);
}

const base64 = (text: string) => Buffer.from(text).toString('base64');
