/** For each thing that a test waits for: only what never comes may fail it, not a machine that is busy. */
export const PATIENCE_MS = 30_000;
