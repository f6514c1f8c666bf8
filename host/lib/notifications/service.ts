import { WHATSAPP_SETTINGS_KEY } from '../../../common/centre-settings.ts';
import { getDb } from '../../../db/client.ts';
import { readSettings } from '../centre-settings.ts';
import { readVertical } from '../identity/tenant.ts';
import { Line } from '../line.ts';
import type { Reference } from '../mail/send.ts';
import { type Delivery, EmailChannel, UltraMsgChannel } from './channels.ts';
import type { ChannelNotice, ChannelResult, NotificationRecipient, SendResult } from './notice.ts';

interface Request {
  tenantId: string | null;
  recipients?: NotificationRecipient[];
  payload: ChannelNotice;
  reference?: Reference | null;
  /** Asked before each message: what the notice tells may be undone meanwhile. */
  isStillSo?: () => Promise<boolean>;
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
  isStillSo,
}: Request): Promise<SendResult> {
  const [whatsApp, vertical] = await Promise.all([
    readSettings(getDb(), tenantId, WHATSAPP_SETTINGS_KEY).catch(() => ({ enabled: false })),
    readVertical(tenantId).catch(() => undefined),
  ]);
  const channels = whatsApp.enabled ? [EmailChannel, UltraMsgChannel] : [EmailChannel];
  const notice = { tenantId, payload: { ...payload, _vertical: vertical || 'school' }, reference, whatsApp };

  // Side by side: WhatsApp has to arrive while a mail server keeps everybody waiting.
  const rounds = await Promise.all(channels.map(channel => tellAll(channel, recipients, notice, isStillSo)));
  const results = recipients.flatMap((_, place) => rounds.flatMap(round => round[place] ?? []));
  return { results, anySent: results.some(({ status }) => status === 'sent') };
}

/** One message at a time: more some mail servers refuse, and others take for spam. */
async function tellAll(
  channel: typeof EmailChannel,
  recipients: NotificationRecipient[],
  notice: Omit<Delivery, 'recipient' | 'line'>,
  isStillSo = async () => true,
) {
  const line = new Line();
  const results: ChannelResult[] = [];
  const waiting = [...recipients.entries()];
  for (const [place, recipient] of waiting) {
    if (!(await isStillSo())) break;
    const result = await channel.send({ ...notice, recipient, line });
    if (result.status === 'postponed') waiting.push([place, recipient]);
    else results[place] = result;
  }
  return results;
}
