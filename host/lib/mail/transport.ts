import type { PluginFunction, SendMailOptions, Transporter } from 'nodemailer';
import { isMailSetUp, type SettingsRecord } from '../../../common/centre-settings.ts';
import { getDb } from '../../../db/client.ts';
import { readSettings } from '../centre-settings.ts';
import { getCurrentSession } from '../identity/session.ts';
import { tenantIdFor } from '../identity/tenant.ts';
import { withPatience } from '../patience.ts';
import { refused } from '../reasons.ts';

let client: { key: string; transporter: Transporter } | undefined;

/** The signed-in user's centre: after a start without the database, the installation has none yet. */
export const mailTenantId = () => tenantIdFor(getCurrentSession());

/** Google shows it in four groups, and whoever copies it gets the blanks too. */
export const APP_PASSWORD = /^(\s*[a-z]{4}){4}\s*$/i;

async function loadSmtpSettings(tenantId: string | null): Promise<SettingsRecord> {
  const { smtpPassword, ...settings } = await readSettings(getDb(), tenantId);
  const isInGroups = APP_PASSWORD.test(smtpPassword ?? '');
  return { ...settings, smtpPassword: isInGroups ? smtpPassword?.replace(/\s/g, '') : smtpPassword };
}

let last: { tenantId: string | null; settings: SettingsRecord } | undefined;

/** If the database doesn't answer soon, the settings of the last mail are used, since other messages are waiting. */
async function currentSettings(tenantId: string | null) {
  const reading = loadSmtpSettings(tenantId).then(settings => {
    last = { tenantId, settings };
    return settings;
  });
  const known = last?.tenantId === tenantId ? last.settings : reading;
  return (await withPatience(reading.catch(() => undefined))) ?? known;
}

/**
 * Gmail locks accounts after some 80 logins in a row, so messages that follow each other share one. No more than ten
 * do: many web hosts keep the others of a connection for up to an hour. It is closed soon, since another desk may need
 * the account's only connection.
 */
const SHARED_LOGIN = { pool: true, maxMessages: 10, maxRequeues: 1, idleTimeout: 5000 } as const;

export async function getTransporter(tenantId = mailTenantId()) {
  const settings = await currentSettings(tenantId);
  const refusal = whyUnusable(settings);
  if (refusal) throw refused('mail_not_set_up', refusal);

  const { createTransport } = await import('nodemailer');
  const key = settingsKey(settings);
  if (client?.key !== key) {
    const transporter = createTransport({ ...SHARED_LOGIN, ...connectionOptions(settings) });
    transporter.use('stream', watchHandover);
    client = { key, transporter };
  }
  return { transporter: client.transporter, settings };
}

export type MailServer = Awaited<ReturnType<typeof getTransporter>>;

export async function isSmtpConfigured() {
  try {
    return isMailSetUp(await loadSmtpSettings(mailTenantId()));
  } catch {
    return false;
  }
}

function whyUnusable(settings: SettingsRecord) {
  if (!settings.smtpEnabled) return 'SMTP is not enabled in Settings → Emails';
  if (!isMailSetUp(settings)) return 'SMTP configuration is incomplete (host/username/password)';
}

const settingsKey = (settings: SettingsRecord) => JSON.stringify(connectionOptions(settings));

export function connectionOptions({
  smtpHost,
  smtpPort,
  smtpSecure,
  smtpUsername,
  smtpPassword,
}: SettingsRecord) {
  const port = Number(smtpPort) || 587;
  const secure = smtpSecure === 'ssl' || port === 465;
  return {
    host: smtpHost,
    port,
    secure,
    requireTLS: !secure && smtpSecure === 'tls',
    auth: { user: smtpUsername, pass: smtpPassword },
    connectionTimeout: 15_000,
    greetingTimeout: 15_000,
    socketTimeout: 30_000,
  };
}

export interface WatchedMail extends SendMailOptions {
  /** Called when the whole message has been sent. Only the server's answer tells whether it has arrived. */
  onHandedOver: () => void;
}

const watchHandover: PluginFunction<unknown> = ({ message, data }, done) => {
  message?.processFunc(stream => stream.once('end', (data as WatchedMail).onHandedOver));
  done();
};
