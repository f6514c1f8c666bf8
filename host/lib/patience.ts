import { setTimeout as wait } from 'node:timers/promises';

const PATIENCE_MS = 5000;

/** Waits for 5 seconds at most. Then the result is undefined, and the work goes on in the background. */
export const withPatience = <T>(work: Promise<T>) =>
  Promise.race([work, wait(PATIENCE_MS, undefined, { ref: false })]);
