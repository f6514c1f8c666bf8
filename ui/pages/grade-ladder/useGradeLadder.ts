/*
 * Keeps the grade ladder in module state outside React, so that a load or a save in one screen
 * shows in the others. The hook reads `shared` and subscribes to it, and `publish` is the one
 * place that replaces it and tells the subscribers.
 */
import { useEffect, useSyncExternalStore } from 'react';
import { api } from '../../shell/data/api.ts';
import { DEFAULT_GRADE_LADDER, type Ladder, validateGradeLadder } from './ladder.ts';

const SETTINGS_KEY = 'grade_ladder';

/** `ladder` is the default until the centre's is `known`. After a failure, the next screen loads it again. */
let shared: { ladder: Ladder; status: 'loading' | 'known' | 'failed' } = {
  ladder: DEFAULT_GRADE_LADDER,
  status: 'loading',
};
let inFlight: Promise<Ladder> | undefined;
const subscribers = new Set<() => void>();

/** All screens share one ladder, which is loaded once. */
export function useGradeLadder() {
  const { ladder, status } = useSyncExternalStore(subscribe, () => shared);
  useEffect(() => {
    if (shared.status !== 'known') reload();
  }, []);
  return { ladder, loading: status === 'loading', failed: status === 'failed', save, reload, resetToDefault };
}

function subscribe(subscriber: () => void) {
  subscribers.add(subscriber);
  return () => subscribers.delete(subscriber);
}

function publish(ladder: Ladder, status: typeof shared.status) {
  // Needs a new object: React compares snapshots by identity and would miss a change made in
  // place.
  shared = { ladder, status };
  for (const subscriber of subscribers) subscriber();
  return ladder;
}

function reload() {
  publish(shared.ladder, 'loading');
  // Screens that ask during a load join the same request.
  inFlight ??= load().finally(() => {
    inFlight = undefined;
  });
  return inFlight;
}

async function load() {
  try {
    const stored = (await api.settings.get(SETTINGS_KEY))?.ladder;
    // A stored ladder with a fault, or none at all, gives the default and still counts as known.
    return publish(validateGradeLadder(stored) ? DEFAULT_GRADE_LADDER : (stored as Ladder), 'known');
  } catch {
    return publish(DEFAULT_GRADE_LADDER, 'failed');
  }
}

async function save(ladder: Ladder) {
  const fault = validateGradeLadder(ladder);
  if (fault) throw new Error(fault);
  await api.settings.save({ key: SETTINGS_KEY, value: { ladder } });
  // Reached only after the save succeeded; a failed one leaves the shared ladder as it was.
  publish(ladder, 'known');
}

const resetToDefault = () => save(DEFAULT_GRADE_LADDER);
