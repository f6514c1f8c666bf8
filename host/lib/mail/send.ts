import { sql } from 'drizzle-orm';
import { now } from '../../../common/clock.ts';
import { ConnectionLostError, getDb, OutcomeUnknownError, schema } from '../../../db/client.ts';
import { CalledOffError, Outbox, type Round } from '../outbox.ts';
import { trustingSystem } from '../outside.ts';
import { withPatience } from '../patience.ts';
import { MAKER_NAME } from './brand.ts';
import { mailFailure } from './failure.ts';
import type { MailContent } from './layout.ts';
import { getTransporter, type MailServer, mailTenantId, type WatchedMail } from './transport.ts';

const ERROR_LENGTH = 1000;
const LOG_AGAIN_MS = 2000;

/** The record that a message is about. */
export interface Reference {
  type: string;
  id: string;
}

interface Mail extends MailContent {
  to: string;
  /** The sending centre; by default the current one. */
  tenantId?: string | null;
  /** The kind of the log entry. Without it nothing is logged. */
  logKind?: string;
  /** Logged in place of a subject that contains a secret. */
  logSubject?: string;
  reference?: Reference | null;
  round?: Round;
}

const outbox = new Outbox();

/** Logs the attempt, and throws if the message can't be sent. */
export async function sendMail(mail: Mail) {
  const { to, logKind: kind, logSubject: subject = mail.subject, reference, round } = mail;
  const { tenantId = mailTenantId() } = mail;
  const send = () =>
    outbox.carry(
      () => getTransporter(tenantId),
      server => deliver(server, mail),
      round,
    );
  return kind ? logged({ tenantId, kind, to, subject, reference }, send) : send();
}

async function deliver({ transporter, settings }: MailServer, { to, subject, text, html }: Mail) {
  const from = {
    name: settings.smtpFromName || MAKER_NAME,
    address: settings.smtpFromEmail || settings.smtpUsername || '',
  };
  let isHandedOver = false;
  const message: WatchedMail = {
    ...{ from, to, subject, text, html, date: now() },
    onHandedOver() {
      isHandedOver = true;
    },
  };
  try {
    return await trustingSystem(() => transporter.sendMail(message));
  } catch (error) {
    throw mailFailure(error as Error, settings, isHandedOver);
  }
}

interface LogEntry {
  tenantId?: string | null;
  kind: string;
  to?: string | null;
  subject?: string | null;
  status: 'sent' | 'failed';
  error?: unknown;
  reference?: Reference | null;
}

export async function logged<T>(entry: Omit<LogEntry, 'status' | 'error'>, send: () => Promise<T>) {
  try {
    const report = await send();
    await logMail({ ...entry, status: 'sent' });
    return report;
  } catch (error) {
    if (!(error instanceof CalledOffError)) await logMail({ ...entry, status: 'failed', error });
    throw error;
  }
}

/** Never throws: a message that was sent counts as sent even if it can't be logged. */
export async function logMail({
  tenantId = mailTenantId(),
  kind,
  to,
  subject,
  status,
  error,
  reference,
}: LogEntry) {
  const message = error instanceof Error ? error.message : String(error ?? '');
  const row = {
    tenantId,
    kind,
    toAddress: to ?? '',
    subject: subject ?? '',
    status,
    errorMessage: message.slice(0, ERROR_LENGTH) || null,
    referenceType: reference?.type,
    referenceId: reference?.id,
  };
  await withPatience(store(row, performance.now())); // the next message waits for this
}

/** Tries again until the database can be reached: without the entry, a family would be told again. */
async function store(row: typeof schema.emailLog.$inferInsert, endedAt: number) {
  // The database's clock is the same for all desks: the order of their messages decides what a family was told last.
  const sentAt = sql`now() - ${performance.now() - endedAt}::float8 * interval '1 millisecond'`;
  try {
    await getDb()
      .insert(schema.emailLog)
      .values({ ...row, sentAt });
  } catch (failure) {
    const isAway = failure instanceof ConnectionLostError || failure instanceof OutcomeUnknownError;
    if (isAway) setTimeout(store, LOG_AGAIN_MS, row, endedAt).unref();
    else console.error('[email] email_log insert failed:', (failure as Error).message);
  }
}
