import { type OfferedHours, placeOf, weekdayKey } from '../../../common/schedule.ts';
import { translate } from '../../../common/texts.ts';
import type { Semester } from '../../../db/schema/index.ts';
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
  week?: OfferedHours[];
  semester?: Pick<Semester, 'startDate' | 'endDate'> | null;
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
  const { locale, week = [], semester, attendanceCode: code, cancelUrl } = booking;
  const words = mailWording(locale);
  const { text, html } = words;
  const centre = booking.centerName || MAKER_NAME;
  const common = (key: string) => translate(words.language, key);
  const details = [
    ...DETAILS.map(name => ({ label: text(`booking.detail.${name}`), value: booking[name] })),
    ...week.map(({ days, hours, ...line }) => ({
      label: days.map(day => text(`weekday.${weekdayKey(day)}`)).join(common('common.list_separator')),
      value: [hours, placeOf(line, common)]
        .filter(Boolean)
        // Isolated, since an Arabic text would show the end before the start.
        .map(part => (words.isArabic ? `\u2068${part}\u2069` : part))
        .join(' • '),
    })),
    { label: text('booking.detail.term'), value: semester && termOf(semester, words) },
  ].filter(({ value }) => value);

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

/** As the booking form shows it: "From 05 Jan 2026 to 30 May 2026". */
function termOf({ startDate, endDate }: Pick<Semester, 'startDate' | 'endDate'>, words: Wording) {
  const format = new Intl.DateTimeFormat(words.isArabic ? 'ar-EG-u-nu-latn' : 'en-GB', {
    day: '2-digit',
    month: 'short',
    year: 'numeric',
    timeZone: 'UTC',
  });
  const dayOf = (stored: string) => format.format(new Date(stored)).replaceAll(' ', '\u00A0'); // on one line
  return words.text('booking.term', { from: dayOf(startDate), to: dayOf(endDate) });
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
