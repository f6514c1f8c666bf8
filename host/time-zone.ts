import { now } from '../common/clock.ts';

const CENTRE_ZONE = 'Africa/Cairo';
const systemZone = Intl.DateTimeFormat().resolvedOptions().timeZone;
const systemSetting = process.env.TZ;

/** By how much people are wrong who set a clock by hand. No two zones are so close. */
const BY_HAND_MS = 10 * 60_000;

/**
 * Many a computer still stands in the time zone that it was sold with, and shows the right hour because someone set
 * its clock to it. The true time, told in that zone, would be the hour of another continent. So where the distance
 * between the zones is what the clock is wrong by, this process goes by the centre's. Says whether that is new.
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

/** What a zone's clocks are ahead of UTC. */
function offsetOf(timeZone: string, time: number) {
  const second = Math.floor(time / 1000) * 1000;
  return Date.parse(`${new Date(second).toLocaleString('sv', { timeZone })}Z`) - second;
}
