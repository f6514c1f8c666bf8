import { WEEKDAYS, weekdayKey } from '../../../common/schedule.ts';
import type { Wording } from '../mail/wording.ts';
import type { Notice } from './notice.ts';

/** "Friday, 7/3/2025". A text that isn't YYYY-MM-DD is returned unchanged. */
export function formatDate(day: string, { locale, language, text }: Wording) {
  const [year, month, date] = String(day ?? '')
    .split('-')
    .map(Number);
  const name = year && month && date && WEEKDAYS[new Date(Date.UTC(year, month - 1, date)).getUTCDay()];
  if (!name) return day;
  const weekday = locale === language ? text(`weekday.${weekdayKey(name)}`) : weekdayKey(name);
  return text('date', { weekday, date: `${date}/${month}/${year}` });
}

export type LessonNotice = LessonChange | Notice<'lesson_reminder'>;

/** Families also join online lessons from abroad, where clocks differ. */
export const withTimeZone = (time: string, notice: LessonNotice, { text }: Wording) =>
  notice.event === 'lesson_reminder' || notice.isOnline ? text('cairo_time', { time }) : time;

type LessonChange = Notice<'lesson_cancelled' | 'lesson_rescheduled'>;

/** The time that an earlier message gave. */
export function toldBefore(notice: LessonChange, words: Wording) {
  const { toldDate, toldTime } = notice;
  if (!toldDate || !toldTime) return;
  return { date: formatDate(toldDate, words), time: toldTime };
}

const PROVIDER_NAMES: Record<string, string> = { zoom: 'Zoom', teams: 'Microsoft Teams' };

export const providerName = (provider?: string | null) => PROVIDER_NAMES[provider ?? ''];

export const modeName = (mode: string, { text }: Wording) =>
  text(mode === 'hybrid' ? 'online.mode.hybrid' : 'online.mode.online');

/** The parameter's type makes the compiler report events that have no template. */
export const unknownEvent = (notice: never) =>
  new Error(`Unknown notification event: ${(notice as { event: string }).event}`);
