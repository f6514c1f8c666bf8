import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{common,db,host,ui,local,tests}/**/*.test.{ts,tsx}'],
    globalSetup: './tests/support/global-setup.ts',
    setupFiles: './tests/support/setup.ts',
    maxWorkers: '50%', // beside most of them work a host and a browser
    silent: 'passed-only',
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } }, // the usual second is too short on a busy machine
  },
});
