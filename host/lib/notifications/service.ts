import { eq } from 'drizzle-orm';
import { WHATSAPP_SETTINGS_KEY } from '../../../common/centre-settings.ts';
import { getDb, schema } from '../../../db/client.ts';
import { readSettings } from '../centre-settings.ts';
import type { Reference } from '../mail/send.ts';
import { EmailChannel, UltraMsgChannel } from './channels.ts';
import type { ChannelNotice, ChannelResult, NotificationRecipient, SendResult } from './notice.ts';

const { tenants } = schema;

interface Request {
  tenantId: string | null;
  recipients?: NotificationRecipient[];
  payload: ChannelNotice;
  reference?: Reference | null;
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
}: Request): Promise<SendResult> {
  const [whatsApp, vertical] = await Promise.all([
    readSettings(getDb(), tenantId, WHATSAPP_SETTINGS_KEY).catch(() => ({ enabled: false })),
    readVertical(tenantId).catch(() => undefined),
  ]);
  const channels = whatsApp.enabled ? [EmailChannel, UltraMsgChannel] : [EmailChannel];
  const worded = { ...payload, _vertical: vertical || 'school' };

  // One at a time: mail servers and the gateway take a burst for spam.
  const results: ChannelResult[] = [];
  for (const recipient of recipients) {
    for (const channel of channels) {
      results.push(await channel.send({ tenantId, recipient, payload: worded, reference, whatsApp }));
    }
  }
  return { results, anySent: results.some(({ status }) => status === 'sent') };
}

async function readVertical(tenantId: string | null) {
  if (!tenantId) return undefined;
  const [tenant] = await getDb()
    .select({ vertical: tenants.vertical })
    .from(tenants)
    .where(eq(tenants.id, tenantId));
  return tenant?.vertical;
}
