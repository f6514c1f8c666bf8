import { now } from './clock.ts';
import { plain } from './search.ts';

/* Days are texts, YYYY-MM-DD. They are calculated in UTC, so that no time zone or summer time shifts them. */

export const DAY_MS = 24 * 60 * 60 * 1000;

export const toDay = (time: number) => new Date(time).toISOString().slice(0, 10);

export const addDays = (day: string, count: number) => toDay(Date.parse(day) + count * DAY_MS);

export const daysBetween = (from: string, to: string) => (Date.parse(to) - Date.parse(from)) / DAY_MS;

/** From 31 January, one month on is the last day of February. */
export function addMonths(day: string, count: number) {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number);
  const lastDate = new Date(Date.UTC(year, month + count, 0)).getUTCDate();
  return toDay(Date.UTC(year, month - 1 + count, Math.min(date, lastDate)));
}

/** The day in the application's time zone. */
export const localDay = (at: Date) => toDay(Date.UTC(at.getFullYear(), at.getMonth(), at.getDate()));

export const today = () => localDay(now());

/** In the application's time zone. */
export const startOfToday = () => new Date(`${today()}T00:00`);

/** For the days that are stored with an enrolment: the same on every computer. */
export const todayUtc = () => toDay(+now());

/** The timestamp that is stored for a picked day; null for an empty field. */
export const startOfDayUtc = (day: string) => (day ? `${day}T00:00:00.000Z` : null);

/** The last moment of a picked day in the application's time zone; null for an empty field. */
export const endOfDay = (day: string) => (day ? new Date(`${day}T23:59:59.999`).toJSON() : null);

const MONTHS =
  'jan يناي,feb فبرا,mar مارس,apr ابري,may مايو,jun يوني,jul يولي,aug اغسط,sep سبتم,oct اكتو,nov نوفم,dec ديسم'
    .split(',')
    .map(beginnings => beginnings.split(' '));

/** 1 to 12 for a month's name in English or Arabic, after `plain`; 0 for any other word. */
const monthNamed = (name: string) =>
  MONTHS.findIndex(beginnings => beginnings.some(begin => name.startsWith(begin))) + 1;

/** Reads 2026-10-12, 12/10/2026, 12-10-26, Oct 12, 2026 and 12 October 2026, also in Arabic; null for no real day. */
export function parseDay(text: string) {
  const typed = plain(text)
    .replace(/^(\p{L}+)[\s.]*(\d+)/u, '$2 $1')
    .replace(/\p{L}+/u, name => String(monthNamed(name)));
  const [, first = '', month = '', last = ''] = typed.match(/^(\d+)\D+(\d+)\D+(\d+)$/) ?? [];
  const [writtenYear, date] = first.length === 4 ? [first, last] : [last, first];
  const year = writtenYear.length === 2 ? `20${writtenYear}` : writtenYear;
  const day = `${year}-${month.padStart(2, '0')}-${date.padStart(2, '0')}`;
  const time = Date.parse(`${day}T00:00Z`);
  return year.length === 4 && time && toDay(time) === day ? day : null;
}
