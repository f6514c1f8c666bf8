import { useEffect } from 'react';
import { now } from '../../../common/clock.ts';
import { localDay } from '../../../common/day.ts';
import { whenAnsweredAgain } from './line.ts';

/** Reloads what is shown, without a loading mark or a message. */
type Refresh = () => unknown;

const shown = new Set<Refresh>();
const ofWindow = new Set<Refresh>();

/**
 * Reloads when the host refuses an action, when the connection is back, and when the window was left open. With
 * `ofWindow`, also whenever a page is opened.
 */
export function useRefreshOnceOutdated(
  refresh: Refresh,
  { loadedOnce = false, ofWindow: isOfWindow = false } = {},
) {
  useEffect(() => {
    if (loadedOnce) return;
    const places = isOfWindow ? [shown, ofWindow] : [shown];
    for (const place of places) place.add(refresh);
    return () => {
      for (const place of places) place.delete(refresh);
    };
  }, [refresh, loadedOnce, isOfWindow]);
}

let refreshedAt = now();

export function refreshShown() {
  refreshedAt = now();
  for (const refresh of shown) refresh();
}

/** Goes beside "No results": a colleague may have added what is searched since the page was opened. */
export function LookAgain() {
  useEffect(refreshShown, []);
  return null;
}

/** Permissions, branches and wording, which colleagues may have changed. */
export function refreshWindow() {
  for (const refresh of ofWindow) refresh();
}

whenAnsweredAgain(refreshShown);

const HOUR_MS = 3_600_000;
const PAUSE_MS = 30_000;

/** Many windows are never closed. Nothing changes under a hand, which would press something else. */
export function refreshInPauses() {
  let touchedAt = now();
  for (const touch of ['pointermove', 'pointerdown', 'touchmove', 'wheel', 'keydown'])
    addEventListener(touch, () => (touchedAt = now()), { capture: true, passive: true });

  setInterval(() => {
    const time = now();
    const isOld = +time - +refreshedAt >= HOUR_MS || localDay(time) !== localDay(refreshedAt);
    if (isOld && +time - +touchedAt >= PAUSE_MS) refreshShown();
  }, 1000);
}
