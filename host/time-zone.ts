import { now } from '../common/clock.ts';

const CENTRE_ZONE = 'Africa/Cairo';
const systemZone = Intl.DateTimeFormat().resolvedOptions().timeZone;
const systemSetting = process.env.TZ;

/** How far off a clock may be that was set by hand. No two time zones are that close. */
const BY_HAND_MS = 10 * 60_000;

/**
 * Some computers have the wrong time zone, and somebody set their clock so that it shows the right hour. After the
 * clock's correction, the application would show another continent's hour. So if the clock is wrong by the difference
 * between the two zones, this process uses the centre's time zone. Returns whether that is a change.
 */
export function followWallClock(correctionMs: number) {
  const zone = isSetByHand(correctionMs, systemZone) ? CENTRE_ZONE : systemSetting;
  if (zone === process.env.TZ) return false;
  if (zone) process.env.TZ = zone;
  else delete process.env.TZ;
  return true;
}

export function isSetByHand(correctionMs: number, zone: string) {
  const time = +now();
  const distance = offsetOf(CENTRE_ZONE, time) - offsetOf(zone, time - correctionMs);
  return distance !== 0 && Math.abs(distance + correctionMs) < BY_HAND_MS;
}

/** Milliseconds ahead of UTC. */
function offsetOf(timeZone: string, time: number) {
  const second = Math.floor(time / 1000) * 1000;
  return Date.parse(`${new Date(second).toLocaleString('sv', { timeZone })}Z`) - second;
}
