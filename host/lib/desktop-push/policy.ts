export const TICK_MS = 60_000;
const FOREGROUND_INTERVAL_MS = 60_000;
/** The service's database sleeps after 5 minutes without a query. An unused window must not keep it awake. */
const BACKGROUND_INTERVAL_MS = 15 * 60_000;
export const IDLE_PAUSE_SECONDS = 600;
/** Timers can fire a little early. */
const DRIFT_SLACK_MS = 5000;

export type IdleState = 'active' | 'idle' | 'locked' | 'unknown';

interface Moment {
  nowMs: number;
  lastPollMs?: number;
  idleState: IdleState;
  focused: boolean;
}

/** A skipped poll loses nothing: the next one gets everything since the last. */
export function shouldPollNow({ nowMs, lastPollMs = 0, idleState, focused }: Moment) {
  if (idleState === 'idle' || idleState === 'locked') return false;
  const interval = focused ? FOREGROUND_INTERVAL_MS : BACKGROUND_INTERVAL_MS;
  return nowMs - lastPollMs >= interval - DRIFT_SLACK_MS;
}
