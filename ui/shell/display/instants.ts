import { localDay as day } from '../../../common/day.ts';
import { numberLocale } from './format.ts';

/** Shown in the application's time zone; a missing or invalid one as "—". */
type Instant = Date | string | number | null | undefined;

const pad = (number: number) => String(number).padStart(2, '0');
const time = (at: Date) => `${pad(at.getHours())}:${pad(at.getMinutes())}`;

const MONTH_FIRST = { day: '2-digit', month: 'short', year: 'numeric', timeZone: 'UTC' } as const;
let monthFirst: Intl.DateTimeFormat | undefined;

/** A stored day as "Oct 12, 2026", in both languages. */
export function formatDay(stored: string) {
  monthFirst ??= new Intl.DateTimeFormat('en-US', MONTH_FIRST); // not at start-up, since the first one is slow
  return monthFirst.format(new Date(stored));
}

const PATTERNS = {
  'yyyy-MM-dd': day,
  'yyyy-MM-dd HH:mm': at => `${day(at)} ${time(at)}`,
  'MMM dd, yyyy': at => formatDay(day(at)),
  'MMM dd, yyyy HH:mm': at => `${formatDay(day(at))} ${time(at)}`,
  'MMM dd, yyyy • HH:mm': at => `${formatDay(day(at))} • ${time(at)}`,
  'HH:mm': time,
  'HH:mm:ss': at => `${time(at)}:${pad(at.getSeconds())}`,
} satisfies Record<string, (at: Date) => string>;

/** The same in both languages: put it into `<Ltr>` on a page. */
export const formatInstant = (instant: Instant, pattern: keyof typeof PATTERNS) =>
  written(instant, PATTERNS[pattern]);

/** "05 Jan 2026 · 14:30", with the month in the language. */
export const formatDateTime = (instant: Instant, language: string) =>
  written(instant, at => `${formatDate(at, language)} · ${time(at)}`);

/** In the format of this computer, not of the language on the screen. */
export const formatSystemDateTime = (instant: Instant) =>
  written(instant, at => at.toLocaleString(undefined, { numberingSystem: 'latn' }));

/** "05 Jan 2026", with the month in the language. */
export const formatDate = (instant: Instant, language: string) =>
  written(instant, at =>
    at.toLocaleDateString(language === 'ar' ? numberLocale(language) : 'en-GB', {
      day: '2-digit',
      month: 'short',
      year: 'numeric',
    }),
  );

function written(instant: Instant, write: (at: Date) => string) {
  const at = new Date(instant ?? Number.NaN);
  return Number.isNaN(at.getTime()) ? '—' : write(at);
}
