import { lines, mailWording, paragraphs, type Wording } from '../mail/wording.ts';
import type { ChannelNotice, Notice } from './notice.ts';
import { formatDate, modeName, toldBefore, unknownEvent, withTimeZone } from './notice-values.ts';

/** WhatsApp shows *words* in bold and ~words~ struck through. */
export function renderWhatsApp(notice: ChannelNotice, recipientName: string, locale = 'ar') {
  const words = mailWording(locale, notice._vertical);
  return paragraphs(
    words.text('greeting_whatsapp', { recipientName }),
    ...bodyOf(notice, words),
    notice.centerName,
  );
}

function bodyOf(notice: ChannelNotice, words: Wording) {
  const { text } = words;
  const { groupName, centerName } = notice;
  const remarksOn = (change: Notice<'lesson_cancelled' | 'lesson_rescheduled'>) => {
    const { reason } = change;
    const told = toldBefore(change, words);
    return lines(
      reason && text('reason', { reason }),
      told && text('told_before', { ...told, time: withTimeZone(told.time, change, words) }),
    );
  };
  const lessonOf = (lesson: Notice<'lesson_cancelled' | 'lesson_reminder'>) => ({
    groupName,
    centerName,
    date: formatDate(lesson.lessonDate, words),
    time: withTimeZone(lesson.lessonTime, lesson, words),
  });

  switch (notice.event) {
    case 'lesson_cancelled':
      return [
        lines(text('cancelled.whatsapp', lessonOf(notice)), remarksOn(notice)),
        text('cancelled.whatsapp_no_absence'),
      ];
    case 'lesson_rescheduled':
      return [
        text('rescheduled.whatsapp', { groupName }),
        lines(
          `❌ ~${formatDate(notice.oldDate, words)} — ${withTimeZone(notice.oldTime, notice, words)}~`,
          `✅ *${formatDate(notice.newDate, words)} — ${withTimeZone(notice.newTime, notice, words)}*`,
          remarksOn(notice),
        ),
      ];
    case 'group_switched_online':
      return [
        text('online.text', {
          groupName: `*${groupName}*`,
          centerName,
          mode: modeName(notice.deliveryMode, words),
        }),
        text('online.whatsapp_link_follows'),
      ];
    case 'lesson_reminder':
      return [
        text('reminder.whatsapp', lessonOf(notice)),
        lines(
          text('reminder.whatsapp_link'),
          notice.meetingUrl,
          notice.meetingPassword && text('reminder.password', { meetingPassword: notice.meetingPassword }),
        ),
      ];
    default:
      throw unknownEvent(notice);
  }
}
