import type { SettingsRecord, WHATSAPP_SETTINGS_KEY } from '../../../common/centre-settings.ts';
import { logged, type Reference, sendMail } from '../mail/send.ts';
import { CalledOffError, type FailureFlags, type Round } from '../outbox.ts';
import { reasonOf } from '../reasons.ts';
import { renderEmail } from './email-templates.ts';
import type { ChannelNotice, ChannelResult, NotificationRecipient, Outage } from './notice.ts';
import { dialledNumber, sendChatMessage } from './whatsapp-gateway.ts';
import { renderWhatsApp } from './whatsapp-templates.ts';

export interface Delivery {
  tenantId: string | null;
  recipient: NotificationRecipient;
  payload: ChannelNotice;
  reference: Reference | null;
  /** Logged in place of the mail's subject. */
  logSubject?: string;
  whatsApp: SettingsRecord<typeof WHATSAPP_SETTINGS_KEY>;
  round: Round;
}

export const EmailChannel = channel(
  'email',
  async ({ tenantId, recipient, payload, reference, logSubject, round }) => {
    const to = recipient.email?.trim();
    if (!to) return 'skipped';
    const content = renderEmail(payload, recipient.name, recipient.locale);
    await sendMail({
      ...content,
      to,
      round,
      tenantId,
      reference,
      logKind: payload.event,
      logSubject,
    });
    return 'sent';
  },
);

export const UltraMsgChannel = channel('whatsapp', async delivery => {
  const { tenantId, recipient, payload, reference, logSubject, whatsApp, round } = delivery;
  if (!recipient.phone?.trim()) return 'skipped';
  const { provider, instanceId, token, events } = whatsApp;
  const switches: Record<string, unknown> = events ?? {};
  if (switches[payload.event] === false) return 'skipped';
  // Another provider's token must not be sent to this gateway.
  if (provider && provider !== 'ultramsg') throw new Error(`Unsupported provider: ${provider}`);
  if (!instanceId || !token) throw new Error('Instance ID and token are required');

  const phone = dialledNumber(recipient.phone);
  if (!phone) throw new Error('The phone number is not valid');
  const body = renderWhatsApp(payload, recipient.name, recipient.locale);
  const entry = { tenantId, kind: payload.event, to: phone, subject: logSubject, reference };
  const isUrgent = payload.event === 'lesson_reminder'; // its lesson is about to begin
  await logged(entry, () => sendChatMessage({ instanceId, token }, { to: phone, body, isUrgent }, round));
  return 'sent';
});

/** `send` never throws: its result tells what went wrong. */
function channel(
  kind: ChannelResult['channel'],
  attempt: (delivery: Delivery) => Promise<'sent' | 'skipped'>,
) {
  return {
    async send(delivery: Delivery): Promise<ChannelResult> {
      const { recipient } = delivery;
      const payload = { ...delivery.payload, ...recipient.told };
      try {
        return { channel: kind, status: await attempt({ ...delivery, payload }), recipient };
      } catch (error) {
        if (error instanceof CalledOffError) return { channel: kind, status: 'dropped', recipient };
        const { message, isOutage, details } = error as Error & FailureFlags & Pick<Outage, 'details'>;
        const reason = isOutage ? reasonOf(error) : undefined;
        console.warn(`[notifications] ${payload.event} by ${kind} failed:`, message);
        const outage = reason && { reason, details };
        return { channel: kind, status: 'failed', recipient, error: message, outage };
      }
    },
  };
}
