import { setTimeout as wait } from 'node:timers/promises';

const PATIENCE_MS = 5000;

/** For what people need not wait for when a line hangs: it goes on by itself then, and the answer is undefined. */
export const withPatience = <T>(work: Promise<T>) =>
  Promise.race([work, wait(PATIENCE_MS, undefined, { ref: false })]);
