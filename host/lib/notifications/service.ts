import { WHATSAPP_SETTINGS_KEY } from '../../../common/centre-settings.ts';
import { getDb } from '../../../db/client.ts';
import { readSettings } from '../centre-settings.ts';
import { readVertical } from '../identity/tenant.ts';
import { Line } from '../line.ts';
import type { Reference } from '../mail/send.ts';
import { withPatience } from '../patience.ts';
import { type Delivery, EmailChannel, UltraMsgChannel } from './channels.ts';
import type { ChannelNotice, ChannelResult, NotificationRecipient, SendResult } from './notice.ts';

interface Request {
  tenantId: string | null;
  recipients?: NotificationRecipient[];
  payload: ChannelNotice;
  reference?: Reference | null;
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
  findGround = async () => [reference],
}: Request): Promise<SendResult> {
  const [whatsApp, vertical] = await Promise.all([
    readSettings(getDb(), tenantId, WHATSAPP_SETTINGS_KEY).catch(() => ({ enabled: false })),
    readVertical(tenantId).catch(() => undefined),
  ]);
  const channels = whatsApp.enabled ? [EmailChannel, UltraMsgChannel] : [EmailChannel];
  const notice = { tenantId, payload: { ...payload, _vertical: vertical || 'school' }, reference, whatsApp };
  // A database that is away is no reason to leave families untold.
  const holds = async () => (await withPatience(findGround().catch(() => undefined)))?.length !== 0;

  // Side by side: WhatsApp has to arrive while a mail server keeps everybody waiting.
  const rounds = await Promise.all(channels.map(channel => tellAll(channel, recipients, notice, holds)));
  const results = recipients.flatMap((_, place) => rounds.flatMap(round => round[place] ?? []));
  const anySent = results.some(({ status }) => status === 'sent');
  return { results, anySent, ...(!(await holds()) && { wasUndone: true }) };
}

/** One message at a time: more some mail servers refuse, and others take for spam. */
async function tellAll(
  channel: typeof EmailChannel,
  recipients: NotificationRecipient[],
  notice: Omit<Delivery, 'recipient' | 'line'>,
  holds: () => Promise<boolean>,
) {
  const line = new Line();
  const results: ChannelResult[] = [];
  const waiting = [...recipients.entries()];
  for (const [place, recipient] of waiting) {
    if (!(await holds())) break;
    const result = await channel.send({ ...notice, recipient, line });
    if (result.status === 'postponed') waiting.push([place, recipient]);
    else results[place] = result;
  }
  return results;
}
