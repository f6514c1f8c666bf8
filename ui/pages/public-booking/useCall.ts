import { useState } from 'react';
import type { CallFailure } from '../../../host/bridge.ts';

/** Replaces `useAction`, whose messages are meant for staff. The public pages word failures themselves. */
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
