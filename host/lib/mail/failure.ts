import type { SettingsRecord } from '../../../common/centre-settings.ts';
import { outage } from '../line.ts';
import { withoutSecrets } from '../outside.ts';
import type { Reason } from '../reasons.ts';

type MailError = Error & { code?: string; originalCode?: string };

const REASONS: Record<string, Reason> = {
  EENVELOPE: 'mail_address_refused',
};

/** These would meet every other message too. */
const OUTAGES: Record<string, Reason> = {
  EAUTH: 'mail_login_refused',
  EDNS: 'mail_server_unknown',
  ETIMEDOUT: 'mail_server_silent',
  ECONNECTION: 'mail_server_silent',
  ESOCKET: 'mail_server_silent',
  ETLS: 'mail_security_differs',
};

/** The mail client's error, with what it means to a person and without the centre's password. */
export function mailFailure(error: MailError, settings: SettingsRecord) {
  const { code = '', originalCode = '' } = error;
  const failure = Object.assign(new Error(withoutPassword(error.message, settings)), { code });
  const reason = reasonOfHandshake(originalCode) ?? OUTAGES[code];
  return reason
    ? outage(Object.assign(failure, { reason }))
    : Object.assign(failure, { reason: REASONS[code] });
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
