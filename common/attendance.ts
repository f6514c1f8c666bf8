import { now } from './clock.ts';
import { startOfToday } from './day.ts';

/** How long an attendance code is valid, in seconds. */
export const ROTATION = { min: 10, max: 300, usual: 30 };

export const heldRotation = (seconds?: number | null) =>
  Math.min(ROTATION.max, Math.max(ROTATION.min, seconds ?? ROTATION.usual));

/** A session that began within this time may be of the same lesson, even if it runs past midnight, as in Ramadan. */
export const RECENT_MS = 12 * 3_600_000;

/** Sessions that began before this are those of earlier days. */
export const endOfEarlierDays = () => new Date(Math.min(+startOfToday(), +now() - RECENT_MS));
