import { defineConfig } from 'vitest/config';
import { PATIENCE_MS } from './tests/support/patience.ts';

export default defineConfig({
  test: {
    include: ['{common,db,host,ui,local,tests}/**/*.test.{ts,tsx}'],
    globalSetup: './tests/support/global-setup.ts',
    setupFiles: './tests/support/setup.ts',
    maxWorkers: '60%', // beside most of them work a host and a browser
    silent: 'passed-only',
    expect: { poll: { timeout: PATIENCE_MS } },
    // Longer than a wait inside them, so that a failure names what was waited for.
    testTimeout: 6 * PATIENCE_MS,
    hookTimeout: 6 * PATIENCE_MS,
  },
});
