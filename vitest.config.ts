import { defineConfig } from 'vitest/config';
import { PATIENCE_MS } from './tests/support/patience.ts';

const FILES = '**/*.test.{ts,tsx}';

/** These see the application from outside, so a worker can keep its modules and its browser for the next file. */
const FROM_OUTSIDE = `{tests,host/handlers,ui/gallery,ui/pages}/${FILES}`;

export default defineConfig({
  test: {
    projects: [
      { test: { name: 'application', include: [FROM_OUTSIDE], isolate: false } },
      { test: { name: 'modules', include: [`{common,db,host,local,ui}/${FILES}`], exclude: [FROM_OUTSIDE] } },
    ],
    globalSetup: './tests/support/global-setup.ts',
    setupFiles: './tests/support/setup.ts',
    maxWorkers: '75%', // beside most of them work a host and a browser
    silent: 'passed-only',
    expect: { poll: { timeout: PATIENCE_MS } },
    // Longer than a wait inside them, so that a failure names what was waited for.
    testTimeout: 6 * PATIENCE_MS,
    hookTimeout: 6 * PATIENCE_MS,
  },
});
