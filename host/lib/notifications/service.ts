import { WHATSAPP_SETTINGS_KEY } from '../../../common/centre-settings.ts';
import { getDb } from '../../../db/client.ts';
import { readSettings } from '../centre-settings.ts';
import { readVertical } from '../identity/tenant.ts';
import type { Round } from '../line.ts';
import type { Reference } from '../mail/send.ts';
import { withPatience } from '../patience.ts';
import { EmailChannel, UltraMsgChannel } from './channels.ts';
import type { ChannelNotice, NotificationRecipient, SendResult } from './notice.ts';

interface Request {
  tenantId: string | null;
  recipients?: NotificationRecipient[];
  payload: ChannelNotice;
  reference?: Reference | null;
  logSubject?: string;
  /** Finds the row that the notice rests on, as long as it holds: once it's undone, nobody else is told. */
  findGround?: () => Promise<unknown[]>;
}

/**
 * Tells families of an event, by e-mail and, where the centre has switched it on, by WhatsApp. Never fails: every
 * attempt is in the result. Call it after the commit.
 */
export async function sendNotification({
  tenantId,
  recipients = [],
  payload,
  reference = null,
  logSubject,
  findGround = async () => [reference],
}: Request): Promise<SendResult> {
  const [whatsApp, vertical] = await Promise.all([
    readSettings(getDb(), tenantId, WHATSAPP_SETTINGS_KEY).catch(() => ({ enabled: false })),
    readVertical(tenantId).catch(() => undefined),
  ]);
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
  const results = (await Promise.all(attempts)).filter(({ status }) => status !== 'dropped');
  const anySent = results.some(({ status }) => status === 'sent');
  return { results, anySent, ...(!(await round.holds()) && { wasUndone: true }) };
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
