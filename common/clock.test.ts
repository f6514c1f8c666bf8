import { afterEach, expect, it, vi } from 'vitest';
import { clockCorrection, correctClock, now, setSteadyClock, startClockComparison } from './clock.ts';

const HOUR = 3_600_000;
const START = Date.parse('2026-03-07T13:00:00.300Z');

afterEach(() => {
  vi.useRealTimers();
  setSteadyClock(() => Date.now());
  correctClock(0);
});

/** Compares the clock with a server that is `aheadMs` ahead and answers after `waitMs`. */
function ask(aheadMs: number, waitMs: number) {
  vi.useFakeTimers({ now: START });
  const compareClock = startClockComparison();
  vi.setSystemTime(START + waitMs);
  compareClock(new Date(START + waitMs / 2 + aheadMs).toUTCString());
}

it.each([
  ['right', 0],
  ['a trifle ahead', -200],
  ['an hour behind', HOUR],
  ['a day ahead', -24 * HOUR],
])('corrects a clock that is %s, the better the quicker it is answered', (_, ahead) => {
  ask(ahead, 9000);
  expect(Math.abs(clockCorrection() - ahead)).toBeLessThan(6000);
  ask(ahead, 100);
  expect(Math.abs(clockCorrection() - ahead)).toBeLessThan(1100);
  const learned = clockCorrection();
  ask(ahead, 9000);
  expect(clockCorrection()).toBe(learned);
});

it('doesn’t correct a clock if the time of the request explains the difference', () => {
  for (const wait of [0, 100, 9000]) ask(0, wait);
  expect(clockCorrection()).toBe(0);
});

it('learns nothing from a reply without a time, or while somebody sets this clock', () => {
  ask(0, -HOUR);
  startClockComparison()(null);
  expect(clockCorrection()).toBe(0);
});

it('goes on when this clock is set right or wrong, and while the computer sleeps', () => {
  let steady = 0;
  ask(-HOUR, 100);
  setSteadyClock(() => steady);
  const begun = +now();
  for (const [setTo, passed] of [
    [START - HOUR, 100],
    [START + 24 * HOUR, 200],
    [START + 32 * HOUR, 200 + 8 * HOUR],
  ] as const) {
    vi.setSystemTime(setTo);
    steady = passed;
    expect(+now() - begun).toBe(passed);
  }
});
