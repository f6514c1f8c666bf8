import { useSyncExternalStore } from 'react';
import { now } from '../../../common/clock.ts';
import type { CallFailure } from '../../../host/bridge.ts';

/*
 * Whether the database answers is one fact about the window. `api`, where all calls pass, notes here what comes of them.
 * A call that takes long may be an import or a report: only when something small isn't answered either, the line is silent.
 */

type Ask = () => Promise<unknown>;

/** How long the small question may take. On a poor line it shares the way with long lists. */
const SILENCE_MS = 5000;
const FIRST_RETRY_MS = 3000;
const LAST_RETRY_MS = 60_000;

/** The last answer before the silence: what is newer isn't shown. */
let silentSince: Date | undefined;
let toldAt = 0;
let answeredAt = now();
let doubt: ReturnType<typeof setTimeout> | undefined;
const listeners = new Set<() => void>();

function tell(since: Date | undefined) {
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

export function noteWait(ask: Ask) {
  if (doubt || silentSince) return;
  doubt = setTimeout(noteLoss, SILENCE_MS, ask);
  ask().catch(() => {});
}

export function noteLoss(ask: Ask) {
  if (silentSince) return;
  toldAt = performance.now();
  tell(answeredAt);
  askUntilAnswered(ask);
}

/** Soon at first, while somebody may be waiting, and ever more rarely through a night. */
async function askUntilAnswered(ask: Ask) {
  for (let ms = FIRST_RETRY_MS; silentSince; ms = Math.min(ms * 1.1, LAST_RETRY_MS)) {
    await new Promise(resolve => setTimeout(resolve, ms));
    await ask().catch(() => {});
  }
}

/** A refusal is one too. */
export function noteAnswer() {
  clearTimeout(doubt);
  doubt = undefined;
  if (!silentSince) answeredAt = now();
  // Not at once: on a full server some calls fail while others are answered, and each would ask for all lists again.
  else if (performance.now() - toldAt > FIRST_RETRY_MS) tell(undefined);
}
