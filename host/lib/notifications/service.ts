import { WHATSAPP_SETTINGS_KEY } from '../../../common/centre-settings.ts';
import { type Database, getDb } from '../../../db/client.ts';
import { readSettings } from '../centre-settings.ts';
import { readVertical } from '../identity/tenant.ts';
import type { Reference } from '../mail/send.ts';
import type { Round } from '../outbox.ts';
import { withPatience } from '../patience.ts';
import { EmailChannel, UltraMsgChannel } from './channels.ts';
import type { ChannelNotice, NotificationRecipient, SendResult } from './notice.ts';

interface Request {
  tenantId: string | null;
  /** For whoever can read it beside something else: each round trip to the database is waited for. */
  manner?: Manner;
  recipients?: NotificationRecipient[];
  payload: ChannelNotice;
  reference?: Reference | null;
  logSubject?: string;
  /** Finds the row that the notice rests on, as long as it holds: once it's undone, nobody else is told. */
  findGround?: () => Promise<unknown[]>;
}

type Manner = Awaited<ReturnType<typeof readManner>>;

/** By which channels the centre tells its families, and in which wording. */
export async function readManner(db: Database, tenantId: string | null) {
  const [whatsApp, vertical] = await Promise.all([
    readSettings(db, tenantId, WHATSAPP_SETTINGS_KEY).catch(() => ({ enabled: false })),
    readVertical(tenantId, db).catch(() => undefined),
  ]);
  return { whatsApp, vertical };
}

/**
 * Tells families of an event, by e-mail and, where the centre has switched it on, by WhatsApp. Never fails: every
 * attempt is in the result. Call it after the commit.
 */
export async function sendNotification({
  tenantId,
  manner,
  recipients = [],
  payload,
  reference = null,
  logSubject,
  findGround = async () => [reference],
}: Request): Promise<SendResult> {
  const { whatsApp, vertical } = manner ?? (await readManner(getDb(), tenantId));
  const channels = whatsApp.enabled ? [EmailChannel, UltraMsgChannel] : [EmailChannel];
  const round = roundAbout(findGround);
  const notice = {
    tenantId,
    payload: { ...payload, _vertical: vertical || 'school' },
    reference,
    logSubject,
    whatsApp,
    round,
  };
  // Side by side: WhatsApp has to arrive while a mail server keeps everybody waiting.
  const attempts = recipients.flatMap(recipient =>
    channels.map(channel => channel.send({ ...notice, recipient })),
  );
  const outcomes = await Promise.all(attempts);
  const results = outcomes.filter(({ status }) => status !== 'dropped');
  const anySent = results.some(({ status }) => status === 'sent');
  return { results, anySent, ...(results.length < outcomes.length && { wasUndone: true }) };
}

function roundAbout(findGround: () => Promise<unknown[]>): Round {
  let wasUndone = false;
  return {
    startedAt: performance.now(),
    async holds() {
      // A database that is away is no reason to leave families untold.
      wasUndone ||= (await withPatience(findGround().catch(() => undefined)))?.length === 0;
      return !wasUndone;
    },
  };
}
