import { useEffect, useState } from 'react';
import type { CallFailure } from '../../../host/bridge.ts';

/**
 * A call of a public page. `useAction` won't do: it words failures for staff, and once, while these pages have
 * their own words and change their language with a failure on the screen.
 */
export function useCall() {
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState<CallFailure>();

  async function run(call: () => Promise<void>) {
    if (busy) return;
    setBusy(true);
    setFailure(undefined);
    await call().catch(setFailure);
    setBusy(false);
  }
  return { run, busy, failure, forget: () => setFailure(undefined) };
}

/** Milliseconds until that time, drawn anew every second until there are none. */
export function useTimeLeft(deadline: number) {
  const [, redraw] = useState(0);
  const left = Math.max(0, deadline - Date.now());
  const isRunning = left > 0;
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => redraw(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [isRunning]);
  return left;
}
