import { useEffect } from 'react';
import { isLostConnection, Refusal } from './errors.ts';

const shown = new Set<() => unknown>();

/** Asks for what the screen shows anew when the host refuses an action. */
export function useRefreshOnceOutdated(refresh: () => unknown) {
  useEffect(() => {
    shown.add(refresh);
    return () => {
      shown.delete(refresh);
    };
  }, [refresh]);
}

/** Mostly somebody has deleted or changed a row meanwhile. A save whose answer was lost may have been stored. */
export function refreshAfter(failure: object) {
  if (!(failure instanceof Refusal || isLostConnection(failure))) refreshShown();
}

export function refreshShown() {
  for (const refresh of shown) refresh();
}
