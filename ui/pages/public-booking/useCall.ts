import { useState } from 'react';
import type { CallFailure } from '../../../host/bridge.ts';

/**
 * Instead of `useAction`, which words a failure for staff. Here the page words it for families, in its current
 * language.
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
