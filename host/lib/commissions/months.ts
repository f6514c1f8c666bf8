import { addDays, addMonths, daysBetween } from '../../../common/day.ts';

/** Includes both days. */
export interface Period {
  periodStart: string;
  periodEnd: string;
}

/** The part of a calendar month that is in the period. */
export interface MonthSlice {
  start: string;
  end: string;
  /** YYYY-MM */
  label: string;
}

export function monthsInPeriod(periodStart: string, periodEnd: string): MonthSlice[] {
  const monthNumber = (day: string) => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7));
  const length = monthNumber(periodEnd) - monthNumber(periodStart) + 1;
  return Array.from({ length }, (_, i) => {
    const first = addMonths(`${periodStart.slice(0, 7)}-01`, i);
    return {
      start: i === 0 ? periodStart : first,
      end: i === length - 1 ? periodEnd : addDays(addMonths(first, 1), -1),
      label: first.slice(0, 7),
    };
  });
}

export const daysFrom = (start: string, end: string) =>
  Array.from({ length: daysBetween(start, end) + 1 }, (_, i) => addDays(start, i));

export const daysInCalendarMonth = (label: string) => daysBetween(`${label}-01`, addMonths(`${label}-01`, 1));
