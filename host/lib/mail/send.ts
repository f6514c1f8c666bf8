import { sql } from 'drizzle-orm';
import { ConnectionLostError, getDb, OutcomeUnknownError, schema } from '../../../db/client.ts';
import { CalledOffError, type FailureFlags, Outbox, type Round } from '../outbox.ts';
import { withPatience } from '../patience.ts';
import { MAKER_NAME } from './brand.ts';
import { mailFailure } from './failure.ts';
import type { MailContent } from './layout.ts';
import { getTransporter, type MailServer, mailTenantId, type WatchedMail } from './transport.ts';

const ERROR_LENGTH = 1000;
/** Begins the log's error of a message that may have arrived: only the service's answer is missing. */
export const UNANSWERED = 'No answer: ';
const LOG_AGAIN_MS = 2000;

/** The record that a message is about. */
export interface Reference {
  type: string;
  id: string;
}

interface Mail extends MailContent {
  to: string;
  /** The sending centre, where the caller knows it. */
  tenantId?: string | null;
  /** Under which the attempt is logged; without one it isn't. */
  logKind?: string;
  /** For the log, in place of a subject that holds a secret. */
  logSubject?: string;
  reference?: Reference | null;
  round?: Round;
}

const outbox = new Outbox();

/** Sends one message through the centre's mail server. Every failure is raised, after it was logged. */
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
    ...{ from, to, subject, text, html },
    onHandedOver() {
      isHandedOver = true;
    },
  };
  try {
    return await transporter.sendMail(message);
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

/** Sends a message, and logs what became of it. */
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

/** Never fails: a mail that went out counts as sent, logged or not. */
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
  const mark = (error as FailureFlags | undefined)?.isUnanswered ? UNANSWERED : '';
  const row = {
    tenantId,
    kind,
    toAddress: to ?? '',
    subject: subject ?? '',
    status,
    errorMessage: (mark + message).slice(0, ERROR_LENGTH) || null,
    referenceType: reference?.type,
    referenceId: reference?.id,
  };
  await withPatience(store(row, performance.now())); // the next family waits for it
}

/** Whom the log doesn't know would be told again: what the database was away for is added once it's back. */
async function store(row: typeof schema.emailLog.$inferInsert, endedAt: number) {
  // By the database's clock, which all desks share: what a family heard last is told by it.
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
