import { useEffect } from 'react';
import type { CallFailure } from '../../../host/bridge.ts';

/** How the host names refusals that are about a stored row, not about what was typed or who may. */
const OF_A_ROW = /gone|not_found|changed|taken|decided|undone|ended|closed|archived|full|exists|_has_|stock/i;

const shown = new Set<() => unknown>();

/** Asks for what the screen shows anew when an action finds that somebody has deleted or changed a row meanwhile. */
export function useRefreshOnceOutdated(refresh: () => unknown) {
  useEffect(() => {
    shown.add(refresh);
    return () => {
      shown.delete(refresh);
    };
  }, [refresh]);
}

export function refreshIfOutdated(failure: unknown) {
  const { code, reason } = (failure ?? {}) as Partial<CallFailure>;
  if (OF_A_ROW.test(`${code} ${reason}`)) refreshShown();
}

export function refreshShown() {
  for (const refresh of shown) refresh();
}
