export const TICK_MS = 60_000;
const FOREGROUND_INTERVAL_MS = 60_000;
/** The service's database goes to sleep after 5 minutes without a query; a window left open must let it. */
const BACKGROUND_INTERVAL_MS = 15 * 60_000;
export const IDLE_PAUSE_SECONDS = 600;
/** A timer that fires a little early still polls. */
const DRIFT_SLACK_MS = 5000;

export type IdleState = 'active' | 'idle' | 'locked' | 'unknown';

interface Moment {
  nowMs: number;
  lastPollMs?: number;
  idleState: IdleState;
  focused: boolean;
}

/** Nothing is lost by waiting: the next poll brings all that came since the last. */
export function shouldPollNow({ nowMs, lastPollMs = 0, idleState, focused }: Moment) {
  if (idleState === 'idle' || idleState === 'locked') return false;
  const interval = focused ? FOREGROUND_INTERVAL_MS : BACKGROUND_INTERVAL_MS;
  return nowMs - lastPollMs >= interval - DRIFT_SLACK_MS;
}
