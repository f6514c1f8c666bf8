import type { SettingsRecord } from '../../../common/centre-settings.ts';
import type { FailureFlags } from '../outbox.ts';
import { withoutSecrets } from '../outside.ts';
import type { Reason } from '../reasons.ts';
import { APP_PASSWORD } from './transport.ts';

interface MailError extends Error {
  code?: string;
  originalCode?: string;
  timeoutType?: string;
  /** The server's. */
  response?: string;
  responseCode?: number;
  /** Set if it is for another host. */
  cert?: { subjectaltname?: string };
}

const REASONS: Record<string, Reason> = {
  EENVELOPE: 'mail_address_refused',
  EAUTH: 'mail_login_refused',
  EDNS: 'mail_server_unknown',
  ETIMEDOUT: 'mail_server_silent',
  ECONNECTION: 'mail_server_silent',
  ESOCKET: 'mail_server_silent',
  ETLS: 'mail_security_differs',
};

const CONNECTION_ERRORS = ['EDNS', 'ETIMEDOUT', 'ECONNECTION', 'ESOCKET', 'ETLS', 'EPROTOCOL'];

/**
 * The account has sent all that it may in a day: at Gmail, Microsoft or a web host. Only the reply's beginning counts,
 * since addresses contain such numbers too. A family's full mailbox is 5.2.2.
 */
const OVER_LIMIT = /^5\d\d[ -](5\.4\.5 |5\.1\.90 |5\.2\.0 .*SubmissionQuotaExceeded|.*relay quota)/i;

/** Microsoft's. Its 5.7.139 alone can also mean a wrong password. */
const PASSWORDS_OFF =
  /basic authentication is (disabled|not supported)|SmtpClientAuthentication is disabled/i;

/**
 * Adds what the screens and the outbox need to the mail client's error, and removes the centre's password. A message
 * that was handed over completely may arrive even if the server's answer is lost.
 */
export function mailFailure(error: MailError, settings: SettingsRecord, isHandedOver: boolean) {
  const { code = '', originalCode = '', responseCode = 0, timeoutType } = error;
  const isTemporary = responseCode >= 400 && responseCode < 500;
  const names = error.cert?.subjectaltname?.match(/(?<=DNS:)[^,\s]+/g);
  const refusal = names
    ? 'mail_certificate_of'
    : (reasonOfTls(originalCode) ?? reasonOfReply(error, settings));
  const flags: FailureFlags = {
    isOutage: Boolean(refusal) || (responseCode >= 500 && (code === 'EAUTH' || code === 'ETLS')),
    isBusy: isTemporary,
    isUntaken: isTemporary || (!isHandedOver && CONNECTION_ERRORS.includes(code)),
    isTimeout: code === 'ETIMEDOUT' && timeoutType !== 'CONNECT_TIMEOUT',
  };
  const reason = refusal ?? (isTemporary ? undefined : REASONS[code]);
  const details = names && { names: names.slice(0, 2).join(', ') };
  return Object.assign(new Error(withoutPassword(error.message, settings)), {
    code,
    reason,
    ...(details && { details }),
    ...flags,
  });
}

function reasonOfTls(code: string): Reason | undefined {
  if (code === 'CERT_NOT_YET_VALID') return 'clock_wrong';
  if (/CERT|SIGNATURE/.test(code)) return 'mail_certificate';
  return /SSL|TLS|EPROTO/.test(code) ? 'mail_security_differs' : undefined;
}

/** Why the server takes no message at all from the account, if it says so for good. */
function reasonOfReply({ code, response = '' }: MailError, { smtpPassword = '' }: SettingsRecord) {
  if (!response.startsWith('5')) return;
  if (OVER_LIMIT.test(response)) return 'mail_limit';
  if (PASSWORDS_OFF.test(response)) return 'mail_passwords_off';
  const isGoogle = /gsmtp|google\.com/i.test(response);
  if (code === 'EAUTH' && isGoogle && !APP_PASSWORD.test(smtpPassword)) return 'mail_app_password';
}

/** Some servers quote the login in their refusal, as text or in base64. */
function withoutPassword(message: string, { smtpUsername, smtpPassword = '' }: SettingsRecord) {
  const spellings = [base64(`\0${smtpUsername}\0${smtpPassword}`), base64(smtpPassword), smtpPassword];
  return withoutSecrets(message, spellings);
}

const base64 = (text: string) => Buffer.from(text).toString('base64');
