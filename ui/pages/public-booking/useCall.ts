import { useState } from 'react';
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
