/*
 * Checks the written forms of an instant in a fixed time zone, and the dash for what is no valid
 * time.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { formatDate, formatDateTime, formatInstant } from './instants.ts';

vi.stubEnv('TZ', 'Africa/Cairo');
afterAll(() => vi.unstubAllEnvs());

/**
 * Cairo is two hours ahead of UTC in January, so this is already 00:05 on the 5th there.
 */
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
