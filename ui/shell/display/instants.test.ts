import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { formatDate, formatDateTime, formatInstant, formatSheetDateTime } from './instants.ts';

vi.stubEnv('TZ', 'Africa/Cairo');
afterAll(() => vi.unstubAllEnvs());

const AFTER_MIDNIGHT = '2026-01-04T22:05:09Z';

test.each([
  [formatInstant(AFTER_MIDNIGHT, 'yyyy-MM-dd HH:mm'), '2026-01-05 00:05'],
  [formatInstant(AFTER_MIDNIGHT, 'MMM dd, yyyy • HH:mm'), 'Jan 05, 2026 • 00:05'],
  [formatDate(AFTER_MIDNIGHT, 'en'), '05 Jan 2026'],
  [formatDate(AFTER_MIDNIGHT, 'ar'), '05 يناير 2026'],
  [formatDateTime(AFTER_MIDNIGHT, 'ar'), '05 يناير 2026 · 00:05'],
  [formatInstant(null, 'HH:mm'), '—'],
  [formatInstant('infinity', 'MMM dd, yyyy'), '—'],
])('%s', (text, expected) => {
  expect(text).toBe(expected);
});

test('a spreadsheet gets the regional form without what makes a text of it', () => {
  const regional = vi.spyOn(Date.prototype, 'toLocaleString');
  onTestFinished(() => regional.mockRestore());
  regional
    .mockReturnValueOnce('5\u200F/1\u200F/2026، 12:05:09\u202Fص')
    .mockReturnValueOnce('1/5/2026, 12:05:09 AM');
  expect(formatSheetDateTime(AFTER_MIDNIGHT)).toBe('5/1/2026 12:05:09 ص');
  expect(formatSheetDateTime(AFTER_MIDNIGHT)).toBe('1/5/2026 12:05:09 AM');
});
