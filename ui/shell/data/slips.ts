import { hasSetOutSince, SEEN_MS } from '../kit/presses/index.ts';
import { differ } from './changes.ts';

/** Tells what somebody means to do again from the second half of a double press, also where that comes by a key. */
export function watchForSlips() {
  let last: { act: unknown; endedAt?: number } | undefined;
  return {
    /** The same once more, before anybody can have seen what has come of it. */
    isSlip: (act: unknown) => last !== undefined && !differ(last.act, act) && !hasSetOutSince(last.endedAt),
    /** Answers what to call at its end. */
    begin(act: unknown) {
      const current: typeof last = { act };
      last = current;
      return () => {
        current.endedAt = performance.now();
        setTimeout(() => {
          if (last === current) last = undefined;
        }, SEEN_MS);
      };
    },
  };
}
