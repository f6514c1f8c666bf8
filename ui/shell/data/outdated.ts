import { useEffect } from 'react';
import { isLostConnection, Refusal } from './errors.ts';
import { whenAnsweredAgain } from './line.ts';

/** Reloads what is shown, without a loading mark or a message. */
type Refresh = () => unknown;

const shown = new Set<Refresh>();
const ofWindow = new Set<Refresh>();

/**
 * Reloads when the host refuses an action and when the connection is back. With `ofWindow`, also whenever a page is
 * opened.
 */
export function useRefreshOnceOutdated(
  refresh: Refresh,
  { loadedOnce = false, ofWindow: isOfWindow = false },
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

/** Mostly a colleague has changed or deleted the row. A save without an answer may have been stored. */
export function refreshAfter(failure: object) {
  if (!(failure instanceof Refusal || isLostConnection(failure))) refreshShown();
}

export function refreshShown() {
  for (const refresh of shown) refresh();
}

/** Permissions, branches and wording, which colleagues may have changed. */
export function refreshWindow() {
  for (const refresh of ofWindow) refresh();
}

whenAnsweredAgain(refreshShown);
