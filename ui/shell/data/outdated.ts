import { useEffect, useSyncExternalStore } from 'react';
import { isLostConnection, Refusal } from './errors.ts';

/** Asks in silence for what is shown. `noteAnswer` and `noteSilence` hear what has come of it. */
type Refresh = () => unknown;

const shown = new Set<Refresh>();
const ofWindow = new Set<Refresh>();
/** Those that found no connection, and since when their data stands, if there is any. */
const left = new Map<Refresh, Date | undefined>();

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
      for (const place of [...places, left]) place.delete(refresh);
      tellLeft();
    };
  }, [refresh, lasting, isOfWindow]);
}

/** Mostly somebody has deleted or changed a row meanwhile. A save whose answer was lost may have been stored. */
export function refreshAfter(failure: object) {
  if (!(failure instanceof Refusal || isLostConnection(failure))) refreshShown();
}

export function refreshShown() {
  for (const refresh of shown) refresh();
  tellLeft(true); // on a silent line the answers take their time
}

/** What colleagues have changed meanwhile: rights, branches, the wording. */
export function refreshWindow() {
  for (const refresh of ofWindow) refresh();
}

const FIRST_RETRY_MS = 3000;
const LAST_RETRY_MS = 60_000;
let retry: ReturnType<typeof setTimeout> | undefined;

function refreshLeft() {
  for (const refresh of left.keys()) refresh();
}

/** Soon at first, while somebody may be waiting to look there, and ever more rarely through a night. */
function retryIn(ms: number) {
  retry = setTimeout(() => {
    refreshLeft();
    retryIn(Math.min(ms * 1.1, LAST_RETRY_MS));
  }, ms);
}

/** It is asked again until there is a connection. */
export function noteSilence(refresh: Refresh, since: Date | undefined, isAnew: boolean) {
  if (!shown.has(refresh)) return;
  left.set(refresh, since);
  tellLeft(isAnew);
  if (!retry) retryIn(FIRST_RETRY_MS);
}

/** A refusal is one too. Where one is answered, the others needn't wait for their turn. */
export function noteAnswer(refresh: Refresh) {
  if (left.delete(refresh)) tellLeft();
  refreshLeft();
}

interface Outdated {
  since: Date;
  /** Another one for each time that it is to be told. */
  telling: number;
}

let outdated: Outdated | undefined;
let tellings = 0;
const listeners = new Set<() => void>();

/** `isAnew` tells it again to whoever has been told. */
function tellLeft(isAnew = false) {
  if (left.size === 0) {
    clearTimeout(retry);
    retry = undefined;
  }
  const dates = [...left.values()].filter(since => since !== undefined);
  if (isAnew || !outdated) tellings++;
  outdated =
    dates.length > 0 ? { since: new Date(Math.min(...dates.map(Number))), telling: tellings } : undefined;
  for (const listener of listeners) listener();
}

function listen(listener: () => void) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Since when the oldest of what the screen shows stands, while there is no connection to refresh it. */
export const useOutdated = () => useSyncExternalStore(listen, () => outdated);
