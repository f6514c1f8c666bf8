/** How long tests wait for something. Long, so that they don't fail because the machine is busy. */
export const PATIENCE_MS = 30_000;
