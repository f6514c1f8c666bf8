/*
 * Pins the first and last day of each commission window, seen from a chosen day.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { commissionWindowRange } from './date-ranges.ts';

// Each row fakes the clock, so the real one has to come back after each.
afterEach(() => void vi.useRealTimers());

const semester = (status: string, startDate: string, endDate: string) => ({ status, startDate, endDate });
const RUNNING = semester('active', '2026-01-01', '2026-05-31');
const LATER = semester('inactive', '2026-09-01', '2026-12-31');

test.each([
  ['2026-01-15', 'month', [], '2025-12-01', '2025-12-31'],
  ['2024-03-10', 'month', [], '2024-02-01', '2024-02-29'],
  ['2026-03-15', 'year', [], '2025-03-16', '2026-03-15'],
  ['2024-02-29', 'year', [], '2023-03-02', '2024-02-29'],
  ['2026-03-15', 'semester', [LATER, RUNNING], '2026-01-01', '2026-05-31'],
  ['2026-07-15', 'semester', [RUNNING, LATER], '2026-09-01', '2026-12-31'],
  ['2026-07-15', 'semester', [], '2026-06-01', '2026-06-30'],
] as const)('on %s the last %s', (day, window, semesters, start, end) => {
  // Without a "Z" this is local time, and noon keeps the local and the UTC day the same in zones
  // less than 12 hours away.
  vi.useFakeTimers({ now: new Date(`${day}T12:00`) });
  expect(commissionWindowRange(window, [...semesters])).toEqual({ start, end });
});
