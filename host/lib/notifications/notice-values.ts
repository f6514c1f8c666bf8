import { WEEKDAYS, weekdayKey } from '../../../common/schedule.ts';
import type { Wording } from '../mail/wording.ts';
import type { Notice } from './notice.ts';

/** "Friday, 7/3/2025". What is no YYYY-MM-DD stays as it is. */
export function formatDate(day: string, { locale, language, text }: Wording) {
  const [year, month, date] = String(day ?? '')
    .split('-')
    .map(Number);
  const name = year && month && date && WEEKDAYS[new Date(Date.UTC(year, month - 1, date)).getUTCDay()];
  if (!name) return day;
  const weekday = locale === language ? text(`weekday.${weekdayKey(name)}`) : weekdayKey(name);
  return text('date', { weekday, date: `${date}/${month}/${year}` });
}

type LessonChange = Notice<'lesson_cancelled' | 'lesson_rescheduled'>;

/** When families expect the lesson by an earlier message, if a change takes that back. */
export function toldBefore(notice: LessonChange, words: Wording) {
  const { toldDate, toldTime } = notice;
  if (!toldDate || !toldTime) return;
  if ('newDate' in notice && notice.newDate === toldDate && notice.newTime === toldTime) return;
  return { date: formatDate(toldDate, words), time: toldTime };
}

const PROVIDER_NAMES: Record<string, string> = { zoom: 'Zoom', teams: 'Microsoft Teams' };

export const providerName = (provider?: string | null) => PROVIDER_NAMES[provider ?? ''];

export const modeName = (mode: string, { text }: Wording) =>
  text(mode === 'hybrid' ? 'online.mode.hybrid' : 'online.mode.online');

/** Takes no notice that the compiler knows: one that has no template yet doesn't compile. */
export const unknownEvent = (notice: never) =>
  new Error(`Unknown notification event: ${(notice as { event: string }).event}`);
