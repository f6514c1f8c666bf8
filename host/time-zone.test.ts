/*
 * Checks that the process moves to Cairo's time zone only while the clock's correction matches the
 * distance between the zones; the rows share one process, so the last one tests the way back.
 */
import { expect, test, vi } from 'vitest';
import { correctClock, whenClockIsCorrected } from '../common/clock.ts';

// Has to come before the import, because time-zone.ts reads the system's zone once, while it
// loads.
vi.stubEnv('TZ', 'America/Los_Angeles');
const { followWallClock } = await import('./time-zone.ts');
whenClockIsCorrected(followWallClock);

test.each([
  ['is right', 0, 19],
  ['is wrong by something else', -3, 19],
  ['shows the hour of the centre', -10, 5],
  ['was put right', 0, 19],
])('in a far time zone, a clock that %s', (_, hours, shown) => {
  vi.setSystemTime(Date.parse('2026-12-27T03:46Z') - hours * 3_600_000 + 90_000);
  correctClock(hours * 3_600_000);
  expect(new Date('2026-12-27T03:46Z').getHours()).toBe(shown);
});
