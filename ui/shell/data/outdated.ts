import { useEffect } from 'react';
import { isLostConnection, Refusal } from './errors.ts';
import { whenAnsweredAgain } from './line.ts';

/** Asks in silence for what is shown. */
type Refresh = () => unknown;

const shown = new Set<Refresh>();
const ofWindow = new Set<Refresh>();

/**
 * Asks for what the screen shows anew when the host refuses an action, and for what the whole window rests on with
 * every page that is opened, too.
 */
export function useRefreshOnceOutdated(refresh: Refresh, { lasting = false, ofWindow: isOfWindow = false }) {
  useEffect(() => {
    if (lasting) return;
    const places = isOfWindow ? [shown, ofWindow] : [shown];
    for (const place of places) place.add(refresh);
    return () => {
      for (const place of places) place.delete(refresh);
    };
  }, [refresh, lasting, isOfWindow]);
}

/** Mostly somebody has deleted or changed a row meanwhile. A save whose answer was lost may have been stored. */
export function refreshAfter(failure: object) {
  if (!(failure instanceof Refusal || isLostConnection(failure))) refreshShown();
}

export function refreshShown() {
  for (const refresh of shown) refresh();
}

/** What colleagues have changed meanwhile: rights, branches, the wording. */
export function refreshWindow() {
  for (const refresh of ofWindow) refresh();
}

whenAnsweredAgain(refreshShown);
