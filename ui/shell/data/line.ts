import { useSyncExternalStore } from 'react';
import { now } from '../../../common/clock.ts';
import type { CallFailure } from '../../../host/bridge.ts';

/*
 * Whether the database answers. When a call takes long or gets no answer, `api` reports it here, and a small query is
 * sent again and again until it is answered. Other calls don't show it: a long one may be an import, and some are
 * answered without the database.
 */

type Ask = () => Promise<unknown>;

/** How long the small query may take. On a slow connection it waits behind long lists. */
const PATIENCE_MS = 5000;

let silentSince: Date | undefined;
let isAsking = false;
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

export const answeredAgain = () =>
  new Promise<void>(resolve => {
    const stop = whenAnsweredAgain(() => {
      stop();
      resolve();
    });
  });

/**
 * The database or the host gave no answer. False for outside services, which can fail alone, and for a database that
 * answers, but takes no changes.
 */
export const isUnanswered = ({ code, reason }: Partial<CallFailure>) =>
  (code === 'CONNECTION_LOST' && reason !== 'database_read_only') || code === 'OUTCOME_UNKNOWN';

/** For a call that takes long: the connection is silent only if the small query isn't answered either. */
export const noteWait = (ask: Ask) => askUntilAnswered(ask);

/** For a call without an answer. The query follows later: if it succeeded at once, nobody could read the notice. */
export function noteLoss(ask: Ask) {
  tell(now());
  askUntilAnswered(ask, PATIENCE_MS);
}

/** Sends one query at a time. A refusal is an answer too. */
async function askUntilAnswered(ask: Ask, delayMs = 0) {
  if (isAsking) return;
  isAsking = true;
  const patience = setTimeout(tell, PATIENCE_MS, now());
  await sleep(delayMs);
  while (await ask().then(() => false, isUnanswered)) await sleep(PATIENCE_MS);
  clearTimeout(patience);
  isAsking = false;
  tell(undefined);
}

const sleep = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));
