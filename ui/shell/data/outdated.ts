import { useEffect, useSyncExternalStore } from 'react';
import { isLostConnection, Refusal } from './errors.ts';

/** Each answers since when its data stands, if there is no connection to refresh it. */
type Refresh = () => Promise<Date | undefined> | undefined;

const shown = new Set<Refresh>();
const ofWindow = new Set<Refresh>();
/** Those that could not be refreshed, and since when their data stands. */
const left = new Map<Refresh, Date>();

/**
 * Asks for what the screen shows anew when the host refuses an action, and for what the whole window rests on with
 * every page that is opened, too.
 */
export function useRefreshOnceOutdated(refresh: Refresh, isOfWindow = false) {
  useEffect(() => {
    const places = isOfWindow ? [shown, ofWindow] : [shown];
    for (const place of places) place.add(refresh);
    return () => {
      for (const place of [...places, left]) place.delete(refresh);
      tellLeft();
    };
  }, [refresh, isOfWindow]);
}

/** Mostly somebody has deleted or changed a row meanwhile. A save whose answer was lost may have been stored. */
export function refreshAfter(failure: object) {
  if (!(failure instanceof Refusal || isLostConnection(failure))) refreshShown();
}

export const refreshShown = () => ask(shown, true);

/** What colleagues have changed meanwhile: rights, branches, the wording. */
export function refreshWindow() {
  for (const refresh of ofWindow) refresh();
}

/** Asked once more meanwhile, they answer nothing at once, which is no news of their data. */
const underWay = new Set<Refresh>();

const RETRY_MS = 3000;
let retry: ReturnType<typeof setTimeout> | undefined;

/** What is left without a connection is asked again until there is one: somebody may be waiting to look there. */
async function ask(refreshes: Iterable<Refresh>, isAnew = false) {
  const ofEach = async (refresh: Refresh) => {
    const isFirst = !underWay.has(refresh);
    underWay.add(refresh);
    const since = await refresh();
    if (isFirst) underWay.delete(refresh);
    if (since && shown.has(refresh)) left.set(refresh, since);
    else if (isFirst) left.delete(refresh);
  };
  await Promise.all(Array.from(refreshes, ofEach));
  tellLeft(isAnew);
  clearTimeout(retry);
  if (left.size > 0) retry = setTimeout(() => ask(left.keys()), RETRY_MS);
}

let outdated: { since: Date } | undefined;
const listeners = new Set<() => void>();

/** `isAnew` tells it again to whoever has been told. */
function tellLeft(isAnew = false) {
  const since = left.size > 0 ? Math.min(...Array.from(left.values(), Number)) : undefined;
  if (!isAnew && since === outdated?.since.getTime()) return;
  outdated = since === undefined ? undefined : { since: new Date(since) };
  for (const listener of listeners) listener();
}

function listen(listener: () => void) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Since when the oldest of what the screen shows stands, while there is no connection to refresh it. */
export const useOutdated = () => useSyncExternalStore(listen, () => outdated);
