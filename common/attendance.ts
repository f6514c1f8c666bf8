import { now } from './clock.ts';

/** How long an attendance code is valid, in seconds. */
export const ROTATION = { min: 10, max: 300, usual: 30 };

export const heldRotation = (seconds?: number | null) =>
  Math.min(ROTATION.max, Math.max(ROTATION.min, seconds ?? ROTATION.usual));

export const RECENT_MS = 12 * 3_600_000;

/** A recent session may be of the present lesson, even if that runs past midnight, as in Ramadan. */
export const isRecent = ({ startedAt }: { startedAt: Date }) => +now() - +startedAt <= RECENT_MS;
