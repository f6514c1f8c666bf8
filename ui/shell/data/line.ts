import { useSyncExternalStore } from 'react';
import { now } from '../../../common/clock.ts';
import type { CallFailure } from '../../../host/bridge.ts';

/*
 * Whether the database answers is one fact about the window. `api`, where all calls pass, notes here which take long and
 * which are lost. From then on something small is asked until it is answered: a long call may be an import or a report,
 * and others are answered without the database.
 */

type Ask = () => Promise<unknown>;

/** How long the small question may take. On a poor line it shares the way with long lists. */
const PATIENCE_MS = 5000;

let silentSince: Date | undefined;
let asking: ReturnType<typeof setInterval> | undefined;
const listeners = new Set<() => void>();

function tell(since: Date | undefined) {
  if (Boolean(since) === Boolean(silentSince)) return;
  silentSince = since;
  for (const listener of listeners) listener();
}

function listen(listener: () => void) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const useSilence = () => useSyncExternalStore(listen, () => silentSince);

export const whenAnsweredAgain = (callback: () => void) => listen(() => silentSince || callback());

/** To the database, or to the host itself. A service outside may be away alone. */
export const hasLostLine = ({ code }: Partial<CallFailure>) =>
  code === 'CONNECTION_LOST' || code === 'OUTCOME_UNKNOWN';

/** The line is silent once the small question isn't answered either. */
export function noteWait(ask: Ask) {
  if (asking) return;
  const since = now();
  asking = setInterval(() => {
    tell(since);
    askOnce(ask);
  }, PATIENCE_MS);
  askOnce(ask);
}

/** Not asked at once: nobody could read a notice that goes as it comes. */
export function noteLoss(ask: Ask) {
  tell(now());
  asking ??= setInterval(askOnce, PATIENCE_MS, ask);
}

/** A refusal is an answer too. */
async function askOnce(ask: Ask) {
  if (await ask().then(() => false, hasLostLine)) return;
  clearInterval(asking);
  asking = undefined;
  tell(undefined);
}
