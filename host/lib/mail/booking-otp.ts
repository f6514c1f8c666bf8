import { codeBadge, note, paragraph } from './blocks.ts';
import { wrapEmail } from './layout.ts';
import { sendMail } from './send.ts';
import { lines, mailWording, paragraphs } from './wording.ts';

export const OTP_VALID_MINUTES = 10;

interface OtpEmail {
  to: string;
  code: string;
  centerName: string;
  locale?: string;
}

export function sendOtpEmail({ to, code, centerName: centre, locale }: OtpEmail) {
  const { text, html } = mailWording(locale);
  const minutes = OTP_VALID_MINUTES;
  return sendMail({
    to,
    subject: text('otp.subject', { centre, code }),
    logKind: 'booking_otp',
    logSubject: text('otp.subject', { centre, code: '••••••' }),
    text: paragraphs(
      `${text('otp.title')}:`,
      code,
      lines(text('otp.valid_text', { minutes }), text('otp.ignore_text')),
      `— ${centre}`,
    ),
    html: wrapEmail({
      locale,
      centerName: centre,
      title: text('otp.title'),
      preheader: text('otp.preheader', { code, minutes }),
      bodyHtml: lines(
        paragraph(html('otp.intro')),
        codeBadge(code),
        note(html('otp.valid_html', { minutes })),
        note(html('otp.ignore_html')),
      ),
    }),
  });
}
