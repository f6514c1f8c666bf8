import {
  codeBadge,
  ctaButton,
  detailRow,
  detailTable,
  escape,
  infoPanel,
  note,
  paragraph,
} from './blocks.ts';
import { MAKER_NAME } from './brand.ts';
import { type MailContent, wrapEmail } from './layout.ts';
import { type Reference, sendMail } from './send.ts';
import { lines, mailWording, type Wording } from './wording.ts';

/** How long a family can cancel a confirmed booking itself. */
export const CANCEL_WINDOW_HOURS = 24;

const DETAILS = ['studentName', 'subjectName', 'groupName', 'branchName'] as const;
const ROSE = '#e11d48';

interface Booking extends Partial<Record<(typeof DETAILS)[number] | 'centerName' | 'locale', string | null>> {
  attendanceCode: string;
  cancelUrl: string;
}

interface Confirmation extends Booking {
  to: string;
  /** The booking request. The log then says whether its family was told. */
  reference: Reference;
}

export function sendBookingConfirmationEmail({ to, reference, ...booking }: Confirmation) {
  // A round of its own: nobody waits for this mail, so a busy service can have minutes to take it.
  const round = { holds: async () => true };
  return sendMail({
    to,
    ...renderBookingConfirmation(booking),
    logKind: 'booking_confirmation',
    reference,
    round,
  });
}

export function renderBookingConfirmation(booking: Booking): MailContent {
  const { locale, attendanceCode: code, cancelUrl } = booking;
  const words = mailWording(locale);
  const { text, html } = words;
  const centre = booking.centerName || MAKER_NAME;
  const details = DETAILS.filter(name => booking[name]).map(name => ({
    label: text(`booking.detail.${name}`),
    value: booking[name],
  }));

  return {
    subject: text('booking.subject', { centre }),
    text: [
      text('booking.text', { centre }),
      '',
      ...details.map(({ label, value }) => `${label}: ${value}`),
      '',
      `${text('booking.code')}:`,
      code,
      '',
      text('booking.keep_code_text'),
      '',
      text('booking.cancel_text', { hours: CANCEL_WINDOW_HOURS }),
      cancelUrl,
      '',
      `— ${centre}`,
    ].join('\n'),
    html: wrapEmail({
      locale,
      centerName: centre,
      title: text('booking.title'),
      preheader: text('booking.preheader', { code }),
      bodyHtml: lines(
        paragraph(html('booking.html', { centre: words.strong(centre) })),
        detailTable(lines(...details.map(({ label, value }) => detailRow(label, words.isolate(value))))),
        `<div style="font-size:13px;font-weight:600;">${html('booking.code')}</div>`,
        codeBadge(code, 'success'),
        note(html('booking.keep_code_html')),
        cancelPanel(words, cancelUrl),
      ),
    }),
  };
}

function cancelPanel({ text, html }: Wording, cancelUrl: string) {
  const body = lines(
    `<strong>${html('booking.cancel_heading')}</strong><br>`,
    html('booking.cancel_html', { hours: CANCEL_WINDOW_HOURS }),
    ctaButton(cancelUrl, text('booking.cancel_button'), ROSE),
    `<div dir="ltr" style="font-size:11px;text-align:center;word-break:break-all;">${escape(cancelUrl)}</div>`,
  );
  return infoPanel(body, 'danger');
}
