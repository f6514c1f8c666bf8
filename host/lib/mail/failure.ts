import type { SettingsRecord } from '../../../common/centre-settings.ts';
import type { FailureFlags } from '../outbox.ts';
import { withoutSecrets } from '../outside.ts';
import type { Reason } from '../reasons.ts';

type MailError = Error & {
  code?: string;
  originalCode?: string;
  responseCode?: number;
  timeoutType?: string;
};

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
 * Adds what the screens and the outbox need to the mail client's error, and removes the centre's password. A message
 * that was handed over completely may arrive even if the server's answer is lost.
 */
export function mailFailure(error: MailError, settings: SettingsRecord, isHandedOver: boolean) {
  const { code = '', originalCode = '', responseCode = 0, timeoutType } = error;
  const isTemporary = responseCode >= 400 && responseCode < 500;
  const tlsReason = reasonOfTls(originalCode);
  const flags: FailureFlags = {
    isOutage: Boolean(tlsReason) || (responseCode >= 500 && (code === 'EAUTH' || code === 'ETLS')),
    isBusy: isTemporary,
    isUntaken: isTemporary || (!isHandedOver && CONNECTION_ERRORS.includes(code)),
    isTimeout: code === 'ETIMEDOUT' && timeoutType !== 'CONNECT_TIMEOUT',
  };
  const reason = tlsReason ?? (isTemporary ? undefined : REASONS[code]);
  return Object.assign(new Error(withoutPassword(error.message, settings)), { code, reason, ...flags });
}

function reasonOfTls(code: string): Reason | undefined {
  if (/CERT|SIGNATURE/.test(code)) return 'mail_certificate';
  return /SSL|TLS|EPROTO/.test(code) ? 'mail_security_differs' : undefined;
}

/** Some servers quote the login in their refusal, as text or in base64. */
function withoutPassword(message: string, { smtpUsername, smtpPassword = '' }: SettingsRecord) {
  const spellings = [base64(`\0${smtpUsername}\0${smtpPassword}`), base64(smtpPassword), smtpPassword];
  return withoutSecrets(message, spellings);
}

const base64 = (text: string) => Buffer.from(text).toString('base64');
