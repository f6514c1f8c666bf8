/*
 * Pins the rounding of numbers, the fallback for unreadable amounts, and the steps of relative
 * time.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { formatDecimal, formatMoney, formatNumber, formatRelativeTime } from './format.ts';

// `Math.round` takes halves up, so -2.5 becomes -2, while the locale's formatter takes them away
// from zero, to -3.
test.each([
  [formatNumber(2.5, 'en'), '3'],
  [formatNumber(-2.5, 'en'), '-2'],
  [formatDecimal(-2.5, 'en'), '-3'],
  [formatMoney('1250', 'en', 'EGP', 2), '1,250.00 EGP'],
  [formatMoney('?', 'ar', 'جنيه'), '0 جنيه'],
])('%s', (text, expected) => {
  expect(text).toBe(expected);
});

// A negative age is an instant in the future, as when two clocks disagree.
test.each([
  [-60, 'just now'],
  [59, 'just now'],
  [60, '1m ago'],
  [23 * 3600 + 59 * 60, '23h ago'],
  [29 * 86400, '29d ago'],
  [400 * 86400, '13mo ago'],
])('%i seconds ago', (seconds, text) => {
  vi.useFakeTimers(); // otherwise 59 seconds could become 60
  onTestFinished(() => void vi.useRealTimers());
  expect(formatRelativeTime(new Date(Date.now() - seconds * 1000))).toBe(text);
});
