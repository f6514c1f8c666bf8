import { now } from '../../../common/clock.ts';
import { chip, infoPanel, note, paragraph } from './blocks.ts';
import { PRODUCT_NAME } from './brand.ts';
import { type MailContent, wrapEmail } from './layout.ts';

/** Always in English: it goes to the person who sets up the mail server. */
export function renderSmtpTest(to: string, centerName?: string | null): MailContent {
  const sentAt = now().toISOString();
  const details = `<b>Connection details</b>
<div style="margin-top:6px;">Sent at: ${chip(sentAt)}</div>
<div style="margin-top:6px;">Recipient: ${chip(to)}</div>`;

  return {
    subject: `${PRODUCT_NAME} — SMTP test ✅`,
    text: `This is a test email from ${PRODUCT_NAME} (${sentAt}). If you received it, outgoing email is configured correctly.`,
    html: wrapEmail({
      locale: 'en',
      centerName,
      preheader: 'SMTP configuration test — outgoing email is working.',
      title: 'SMTP test — success',
      bodyHtml:
        paragraph(
          'This is a test message from your SMTP configuration. If you received it, outgoing email is wired up correctly. ✅',
        ) +
        infoPanel(details, 'success') +
        note(`You can now send booking confirmations, OTPs, and lesson reminders from ${PRODUCT_NAME}.`),
    }),
  };
}
