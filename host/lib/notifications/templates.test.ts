import { expect, test } from 'vitest';
import { arabicTime, bdi, codeBadge } from '../mail/blocks.ts';
import { renderBookingConfirmation } from '../mail/booking-confirmation.ts';
import { mailWording } from '../mail/wording.ts';
import { renderEmail } from './email-templates.ts';
import type { ChannelNotice, Notice } from './notice.ts';
import { formatDate } from './notice-values.ts';
import { renderWhatsApp } from './whatsapp-templates.ts';

const lesson = { centerName: 'Nile', groupName: 'Physics', lessonDate: '2025-03-07', lessonTime: '16:00' };
const cancelled: ChannelNotice = { event: 'lesson_cancelled', ...lesson };
const reminder: ChannelNotice = { event: 'lesson_reminder', ...lesson, meetingUrl: 'https://meet.test/1' };
const online: ChannelNotice = { event: 'group_switched_online', ...lesson, deliveryMode: 'online' };

test.each([
  ['2025-03-07', 'en', 'Friday, 7/3/2025'],
  ['2025-3-7', 'ar', 'الجمعة 7/3/2025'],
  ['2025-03-07', 'fr', 'friday, 7/3/2025'],
  ['07/03/2025', 'en', '07/03/2025'],
  ['', 'ar', ''],
])('the day "%s" in %s reads "%s"', (day, locale, written) => {
  expect(formatDate(day, mailWording(locale))).toBe(written);
});

test.each<[Notice, string, string]>([
  [cancelled, 'ar', 'هذه الحصة لن يتم احتسابها كغياب'],
  [{ ...cancelled, _vertical: 'academic' }, 'ar', 'هذا السيشن لن يتم احتسابه كغياب'],
  [{ ...reminder, reminderKind: 'final' }, 'en', 'Starting in 15 minutes — Physics'],
  [{ ...reminder, reminderKind: 'manual' }, 'en', "Today's Physics meeting link"],
  [
    { ...reminder, teacherName: 'Hala', _vertical: 'academic' },
    'en',
    'at 16:00 Cairo time.\nDoctor: Hala\n\n',
  ],
  [{ ...online, meetingProvider: 'teams' }, 'en', 'will run online via Microsoft Teams starting'],
  [
    { ...online, deliveryMode: 'hybrid', meetingProvider: 'manual' },
    'en',
    'hybrid (in-person + online) starting',
  ],
])('a mail follows wording and optional fields: %#', (notice, locale, phrase) => {
  const { subject, text } = renderEmail(notice, 'Omar', locale);
  expect(`${subject}\n${text}`).toContain(phrase);
});

test('a cancellation, whole, by mail and by WhatsApp', () => {
  expect(renderEmail(cancelled, 'Omar', 'en').text.split('\n\n')).toEqual([
    'Hi Omar,',
    'Your Physics lesson scheduled for Friday, 7/3/2025 at 16:00 has been cancelled by Nile.',
    'This lesson will NOT count as an absence on your record. A replacement will be scheduled shortly.',
    'Thank you,\nNile',
  ]);
  expect(renderWhatsApp({ ...cancelled, reason: 'سفر' }, 'عمر').split('\n\n')).toEqual([
    'مساء الخير عمر 👋',
    'حصة *Physics* يوم الجمعة 7/3/2025 الساعة 16:00 اتلغى من Nile.\nالسبب: سفر',
    '✅ مش هيتحسب غياب\n📅 هنحدد موعد بديل قريب',
    'Nile',
  ]);
});

const HOSTILE = '"><img src=x>&**{date}**';
const FIELDS = `centerName groupName lessonDate lessonTime reason oldDate oldTime newDate newTime teacherName meetingUrl
  meetingPassword studentName subjectName newEmailMasked changedAt attendanceCode cancelUrl toldDate toldTime`;
const hostile = Object.fromEntries(FIELDS.split(/\s+/).map(name => [name, HOSTILE]));

test.each(['ar', 'en'])('in %s no value becomes markup, and no placeholder stays', locale => {
  const events = [
    'lesson_cancelled',
    'lesson_rescheduled',
    'group_switched_online',
    'lesson_reminder',
    'parent_email_changed',
  ];
  const mails = events.map(event => renderEmail({ ...hostile, event } as Notice, HOSTILE, locale));
  mails.push(renderBookingConfirmation({ ...hostile, attendanceCode: HOSTILE, cancelUrl: HOSTILE, locale }));

  for (const { subject, text, html } of mails) {
    expect(subject).toContain(HOSTILE);
    expect(html).toContain(`<td dir="${locale === 'ar' ? 'rtl' : 'ltr'}"`);
    const rest =
      html.replaceAll('&quot;&gt;&lt;img src=x&gt;&amp;**{date}**', '') +
      (subject + text).replaceAll(HOSTILE, '');
    expect(rest).not.toMatch(/<img|\{\w+\}|\*\*|undefined|\bmail\.\w/);
  }
});

test('a changed address has no WhatsApp text', () => {
  expect(() => renderWhatsApp({ event: 'parent_email_changed' } as never, '')).toThrow(
    'Unknown notification event: parent_email_changed',
  );
});

test('a confirmation without names still says who it is from', () => {
  const { subject, text, html } = renderBookingConfirmation({
    attendanceCode: 'K7M2QX',
    cancelUrl: 'https://c.test',
  });
  expect(subject).toBe('Morvelo — Booking confirmed');
  expect(text).toContain('is confirmed.\n\n\nStudent attendance code:\nK7M2QX\n');
  expect(html).toContain(codeBadge('K7M2QX', 'success'));
  expect(html).toMatch(/© \d{4} Morvelo</);
});

test('a confirmation names the first and last day of the term in Arabic too', () => {
  const { text, html } = renderBookingConfirmation({
    semester: { startDate: '2026-10-01', endDate: '2027-03-30' },
    attendanceCode: 'K7M2QX',
    cancelUrl: 'https://c.test',
    locale: 'ar',
  });
  const term = 'من 01 أكتوبر 2026 لحد 30 مارس 2027';
  const [plain, shown] = [text, html].map(part => part.replaceAll('\u00A0', ' '));
  expect(plain).toContain(`\nالترم: ${term}\n`);
  expect(shown).toContain(bdi(term));
});

test('only a whole word AM or PM turns Arabic', () => {
  expect([' 4:00 pm ', '9:00AM', 'AMPM', null].map(arabicTime)).toEqual(['4:00 م', '9:00AM', 'AMPM', '']);
});
