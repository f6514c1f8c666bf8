import { WHATSAPP_SETTINGS_KEY } from '../../../common/centre-settings.ts';
import { getDb } from '../../../db/client.ts';
import { readSettings } from '../centre-settings.ts';
import { readVertical } from '../identity/tenant.ts';
import type { Reference } from '../mail/send.ts';
import type { Round } from '../outbox.ts';
import { withPatience } from '../patience.ts';
import { EmailChannel, UltraMsgChannel } from './channels.ts';
import type { ChannelNotice, NotificationRecipient, SendResult } from './notice.ts';

interface Request {
  tenantId: string | null;
  recipients?: NotificationRecipient[];
  payload: ChannelNotice;
  reference?: Reference | null;
  logSubject?: string;
  /** Finds the row that caused the notice. Once it finds none, the remaining families aren't told. */
  findCause?: () => Promise<unknown[]>;
}

/**
 * Sends a notice by e-mail and, if the centre has switched it on, by WhatsApp. Never throws: the result lists every
 * attempt. Call it after the commit.
 */
export async function sendNotification({
  tenantId,
  recipients = [],
  payload,
  reference = null,
  logSubject,
  findCause = async () => [reference],
}: Request): Promise<SendResult> {
  const [whatsApp, vertical] = await Promise.all([
    readSettings(getDb(), tenantId, WHATSAPP_SETTINGS_KEY).catch(() => ({ enabled: false })),
    readVertical(tenantId).catch(() => undefined),
  ]);
  const channels = whatsApp.enabled ? [EmailChannel, UltraMsgChannel] : [EmailChannel];
  const round = startRound(payload, findCause);
  const notice = {
    tenantId,
    payload: { ...payload, _vertical: vertical || 'school' },
    reference,
    logSubject,
    whatsApp,
    round,
  };
  // All at once, so that WhatsApp messages don't wait for a slow mail server.
  const attempts = recipients.flatMap(recipient =>
    channels.map(channel => channel.send({ ...notice, recipient })),
  );
  const outcomes = await Promise.all(attempts);
  const results = outcomes.filter(({ status }) => status !== 'dropped');
  const anySent = results.some(({ status }) => status === 'sent');
  const outages = new Map(results.flatMap(({ outage }) => (outage ? [[outage.reason, outage]] : [])));
  return {
    results,
    anySent,
    outages: [...outages.values()],
    ...(results.length < outcomes.length && { wasUndone: true }),
  };
}

function startRound({ event }: ChannelNotice, findCause: () => Promise<unknown[]>): Round {
  let wasUndone = false;
  return {
    // The desk works on while families are told of changed lessons. It waits for all other messages.
    isAwaited: event !== 'lesson_cancelled' && event !== 'lesson_rescheduled',
    async holds() {
      // If the database can't be reached, the families are told.
      wasUndone ||= (await withPatience(findCause().catch(() => undefined)))?.length === 0;
      return !wasUndone;
    },
  };
}
