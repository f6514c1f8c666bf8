import { now } from './clock.ts';
import { latinDigits } from './digits.ts';

/* Days are texts, YYYY-MM-DD, and reckoned in UTC, so that no time zone or summer time can shift them. */

export const DAY_MS = 24 * 60 * 60 * 1000;

export const toDay = (time: number) => new Date(time).toISOString().slice(0, 10);

export const addDays = (day: string, count: number) => toDay(Date.parse(day) + count * DAY_MS);

/** Negative when the second is the earlier. */
export const daysBetween = (from: string, to: string) => (Date.parse(to) - Date.parse(from)) / DAY_MS;

/** The same day of another month, or that month's last day where it is shorter. */
export function addMonths(day: string, count: number) {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number);
  const lastDate = new Date(Date.UTC(year, month + count, 0)).getUTCDate();
  return toDay(Date.UTC(year, month - 1 + count, Math.min(date, lastDate)));
}

/** The day of an instant by this computer's time zone. */
export const localDay = (at: Date) => toDay(Date.UTC(at.getFullYear(), at.getMonth(), at.getDate()));

export const today = () => localDay(now());

/** The day that an enrolment is stamped with: the same on every computer. */
export const todayUtc = () => toDay(+now());

/** A picked day as the timestamp that is stored for it; null where none was picked. */
export const startOfDayUtc = (day: string) => (day ? `${day}T00:00:00.000Z` : null);

/** Reads 2026-10-12, 12/10/2026 and 12-10-2026, in Arabic digits too; null when the text names no real day. */
export function parseDay(text: string) {
  const typed = latinDigits(text).trim();
  const [, first = '', month = '', last = ''] = typed.match(/^(\d+)\D+(\d+)\D+(\d+)$/) ?? [];
  const [year, date] = first.length === 4 ? [first, last] : [last, first];
  const day = `${year}-${month.padStart(2, '0')}-${date.padStart(2, '0')}`;
  const time = Date.parse(`${day}T00:00Z`);
  return year.length === 4 && time && toDay(time) === day ? day : null;
}
