import { useEffect } from 'react';
import { isLostConnection, Refusal } from './errors.ts';

/** Each answers since when its data stands, if there is no connection to refresh it. */
type Refresh = () => Promise<Date | undefined> | undefined;

const shown = new Set<Refresh>();
const ofWindow = new Set<Refresh>();

/**
 * Asks for what the screen shows anew when the host refuses an action, and for what the whole window rests on with
 * every page that is opened, too.
 */
export function useRefreshOnceOutdated(refresh: Refresh, isOfWindow = false) {
  useEffect(() => {
    const places = isOfWindow ? [shown, ofWindow] : [shown];
    for (const place of places) place.add(refresh);
    return () => {
      for (const place of places) place.delete(refresh);
    };
  }, [refresh, isOfWindow]);
}

/** Mostly somebody has deleted or changed a row meanwhile. A save whose answer was lost may have been stored. */
export function refreshAfter(failure: object) {
  if (!(failure instanceof Refusal || isLostConnection(failure))) refreshShown();
}

/** Answers from when the oldest is that could not be refreshed. */
export async function refreshShown() {
  const outcomes = await Promise.all(Array.from(shown, refresh => refresh()));
  const left = outcomes.filter(since => since !== undefined);
  return left.length > 0 ? new Date(Math.min(...left.map(Number))) : undefined;
}

/** What colleagues have changed meanwhile: rights, branches, the wording. */
export function refreshWindow() {
  for (const refresh of ofWindow) refresh();
}
