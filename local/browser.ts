import { spawnSync } from 'node:child_process';
import { findBrowser } from '../host/desktop/browser.ts';

/** Sees to the browser that shows the window. Root on Debian gets one installed; others are told what to install. */
export function ensureBrowser() {
  if (findBrowser()) return;
  if (process.getuid?.() === 0 && !spawnSync('apt-get', ['--version']).error) {
    console.log('Installing Chromium …');
    spawnSync('sh', ['-c', 'apt-get update -qq && apt-get install -qq -y chromium'], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  }
  if (!findBrowser()) {
    throw new Error('Install Google Chrome, Microsoft Edge or Chromium: one of them shows the window.');
  }
}
