import {
  arabicTime,
  chip,
  ctaButton,
  detailRow,
  detailTable,
  escape,
  infoPanel,
  note,
  paragraph,
} from '../mail/blocks.ts';
import { type MailContent, wrapEmail } from '../mail/layout.ts';
import { lines, mailWording, paragraphs, type Wording } from '../mail/wording.ts';
import type { Notice } from './notice.ts';
import {
  formatDate,
  type LessonNotice,
  modeName,
  providerName,
  toldBefore,
  unknownEvent,
  withTimeZone,
} from './notice-values.ts';

/** A mail without greeting and closing. */
interface Letter {
  subject: string;
  title: string;
  preheader: string;
  text: string;
  html: string;
}

export function renderEmail(notice: Notice, recipientName: string, locale = 'ar'): MailContent {
  const words = mailWording(locale, notice._vertical);
  const { subject, title, preheader, text, html } = letterOf(notice, words);
  const { centerName } = notice;
  // The old address may be a stranger's: the greeting has no name.
  const greeting = notice.event === 'parent_email_changed' ? 'email_changed.greeting' : 'greeting';
  const bodyHtml = lines(
    paragraph(words.html(greeting, { recipientName: words.isolate(recipientName) })),
    html,
  );
  return {
    subject,
    text: paragraphs(words.text(greeting, { recipientName }), text, words.text('closing', { centerName })),
    html: wrapEmail({ locale, centerName, title, preheader, bodyHtml }),
  };
}

function letterOf(notice: Notice, words: Wording): Letter {
  switch (notice.event) {
    case 'lesson_cancelled':
      return cancelled(notice, words);
    case 'lesson_rescheduled':
      return rescheduled(notice, words);
    case 'group_switched_online':
      return switchedOnline(notice, words);
    case 'lesson_reminder':
      return reminder(notice, words);
    case 'parent_email_changed':
      return emailChanged(notice, words);
    default:
      throw unknownEvent(notice);
  }
}

function cancelled(notice: Notice<'lesson_cancelled'>, words: Wording): Letter {
  const { text, html } = words;
  const { centerName } = notice;
  const lesson = lessonOf(notice, words);
  const remarks = remarksOn(notice, words);
  return {
    subject: text('cancelled.subject', lesson),
    title: text('cancelled.title'),
    preheader: text('cancelled.preheader', lesson),
    text: paragraphs(
      text('cancelled.text', { ...lesson, centerName }),
      remarks.text,
      text('cancelled.no_absence'),
    ),
    html: lines(
      paragraph(html('cancelled.html', inBold(lesson, words))),
      remarks.html,
      infoPanel(html('cancelled.no_absence'), 'info'),
    ),
  };
}

function rescheduled(notice: Notice<'lesson_rescheduled'>, words: Wording): Letter {
  const { text, html, isolate } = words;
  const { groupName } = notice;
  const remarks = remarksOn(notice, words);
  const move = {
    groupName,
    oldDate: formatDate(notice.oldDate, words),
    oldTime: formatTime(notice.oldTime, notice, words),
    newDate: formatDate(notice.newDate, words),
    newTime: formatTime(notice.newTime, notice, words),
  };
  const before = `<s style="color:#9ca3af;">${isolate(`${move.oldDate} — ${move.oldTime}`)}</s>`;
  const after = `<strong style="color:#047857;">${isolate(`${move.newDate} — ${move.newTime}`)}</strong>`;
  return {
    subject: text('rescheduled.subject', move),
    title: text('rescheduled.title'),
    preheader: text('rescheduled.preheader', move),
    text: paragraphs(text('rescheduled.text', move), remarks.text),
    html: lines(
      paragraph(html('rescheduled.html', inBold({ groupName }, words))),
      detailTable(
        detailRow(text('rescheduled.old_time'), before) + detailRow(text('rescheduled.new_time'), after),
      ),
      remarks.html,
    ),
  };
}

function remarksOn(notice: Notice<'lesson_cancelled' | 'lesson_rescheduled'>, words: Wording) {
  const { text, html } = words;
  const { reason } = notice;
  const before = toldBefore(notice, words);
  const told = before && { ...before, time: formatTime(before.time, notice, words) };
  return {
    text: paragraphs(reason && text('reason', { reason }), told && text('told_before', told)),
    html: lines(
      reason && paragraph(html('reason', { reason: escape(reason) })),
      told && paragraph(html('told_before', inBold(told, words))),
    ),
  };
}

function switchedOnline(notice: Notice<'group_switched_online'>, words: Wording): Letter {
  const { text, html } = words;
  const { groupName, centerName, deliveryMode } = notice;
  const mode = modeName(deliveryMode, words);
  const explained = deliveryMode === 'hybrid' ? text('online.mode.hybrid_explained') : mode;
  const provider = providerName(notice.meetingProvider) ?? '';
  const sentence = provider ? 'online.text_with_provider' : 'online.text';
  const valuesHtml = {
    ...inBold({ groupName, provider }, words),
    centerName: centreHtml(centerName, words),
    mode: `<strong>${escape(explained)}</strong>`,
  };
  return {
    subject: text('online.subject', { groupName, mode }),
    title: text('online.title'),
    preheader: text('online.preheader', { groupName, mode }),
    text: paragraphs(
      text(sentence, { groupName, centerName, provider, mode: explained }),
      text('online.link_follows'),
    ),
    html: lines(
      paragraph(html(sentence, valuesHtml)),
      infoPanel(`📧 ${html('online.link_follows')}`, 'success'),
    ),
  };
}

function reminder(notice: Notice<'lesson_reminder'>, words: Wording): Letter {
  const { text, html } = words;
  const { teacherName, meetingUrl, meetingPassword, reminderKind } = notice;
  const lesson = lessonOf(notice, words);
  const minutes = notice.minutesUntil ?? 15;
  const kind = reminderKind === 'final' || reminderKind === 'manual' ? reminderKind : 'lead';
  const provider = providerName(notice.meetingProvider);
  const teacherHtml = teacherName ? `<br>${html('reminder.teacher', inBold({ teacherName }, words))}` : '';
  return {
    subject: text(`reminder.subject.${kind}`, { ...lesson, minutes }),
    title: text(kind === 'final' ? 'reminder.title_final' : 'reminder.title', { minutes }),
    preheader: text('reminder.preheader', lesson),
    text: paragraphs(
      lines(text('reminder.text', lesson), teacherName && text('reminder.teacher', { teacherName })),
      lines(
        text('reminder.click_to_join'),
        meetingUrl,
        meetingPassword && text('reminder.password', { meetingPassword }),
      ),
      text('reminder.do_not_share'),
    ),
    html: lines(
      paragraph(html('reminder.text', inBold(lesson, words)) + teacherHtml),
      ctaButton(meetingUrl, text('reminder.join') + (provider ? ` (${provider})` : '')),
      note(`${html('reminder.copy_link')} ${chip(meetingUrl)}`),
      meetingPassword && note(html('reminder.password', { meetingPassword: chip(meetingPassword) })),
      infoPanel(`⚠️ ${html('reminder.do_not_share')}`, 'warning'),
    ),
  };
}

function emailChanged(notice: Notice<'parent_email_changed'>, words: Wording): Letter {
  const { text, html } = words;
  const { studentName, centerName, changedAt, newEmailMasked } = notice;
  const change = { studentName, centerName, changedAt };
  return {
    subject: text('email_changed.subject', change),
    title: text('email_changed.title'),
    preheader: text('email_changed.preheader', change),
    text: paragraphs(
      text('email_changed.text', { ...change, studentName: `"${studentName}"` }),
      text('email_changed.new_address', { newEmailMasked }),
      text('email_changed.authorized'),
      text('email_changed.not_authorized', change),
    ),
    html: lines(
      paragraph(
        html('email_changed.text', { ...inBold(change, words), centerName: centreHtml(centerName, words) }),
      ),
      paragraph(html('email_changed.new_address', { newEmailMasked: chip(newEmailMasked) })),
      infoPanel(html('email_changed.warning'), 'warning'),
    ),
  };
}

function lessonOf(notice: Notice<'lesson_cancelled' | 'lesson_reminder'>, words: Wording) {
  const { groupName, lessonDate, lessonTime } = notice;
  return { groupName, date: formatDate(lessonDate, words), time: formatTime(lessonTime, notice, words) };
}

const formatTime = (time: string, notice: LessonNotice, words: Wording) =>
  withTimeZone(words.isArabic ? arabicTime(time) : time, notice, words);

const inBold = (values: Record<string, string>, { strong }: Wording) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, strong(value)]));

const centreHtml = (name: string, { isArabic, strong }: Wording) => (isArabic ? strong(name) : escape(name));
