/*
 * Works out first and last days, as text, for months, for the last twelve months and for the
 * window that commissions are counted in. That window falls back to the previous month if no
 * semester is given.
 */
import { now } from '../../../common/clock.ts';
import { addDays, addMonths, toDay, today, todayUtc } from '../../../common/day.ts';

/** Both days belong to the range. */
export interface DateRange {
  start: string;
  end: string;
}

interface Semester {
  status: string;
  startDate: string;
  endDate: string;
}

export const currentMonthRange = () => monthRange(0);
export const previousMonthRange = () => monthRange(-1);

/**
 * Takes the end as the day before the next month's first, so month lengths don't matter: -1 on
 * 2024-03-10 gives 2024-02-01 to 2024-02-29.
 */
function monthRange(monthsFromNow: number): DateRange {
  const start = addMonths(`${today().slice(0, 8)}01`, monthsFromNow);
  return { start, end: addDays(addMonths(start, 1), -1) };
}

export function lastTwelveMonthsRange(): DateRange {
  const at = now();
  // One day later than a year ago, since both ends count. `Date.UTC` rolls over: 2024-02-29 asks
  // for 30 February 2023 and gets 2 March.
  const start = Date.UTC(at.getFullYear() - 1, at.getMonth(), at.getDate() + 1);
  return { start: toDay(start), end: today() };
}

/** The running semester, else the one that ends last. */
function currentSemesterRange(semesters: Semester[]): DateRange | null {
  const now = todayUtc();
  const running = semesters.find(
    ({ status, startDate, endDate }) => status === 'active' && startDate <= now && now <= endDate,
  );
  // Days written year first sort correctly as text.
  const semester = running ?? semesters.toSorted((a, b) => b.endDate.localeCompare(a.endDate))[0];
  return semester ? { start: semester.startDate, end: semester.endDate } : null;
}

export function commissionWindowRange(window: 'month' | 'semester' | 'year', semesters: Semester[]) {
  if (window === 'year') return lastTwelveMonthsRange();
  return (window === 'semester' && currentSemesterRange(semesters)) || previousMonthRange();
}
