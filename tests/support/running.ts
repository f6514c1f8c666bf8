/** The `stop` of each ground that still runs. Apart from `ground.ts`, which tests of single modules needn't load. */
export const running = new Set<() => Promise<void>>();
