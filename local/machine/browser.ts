import { findBrowser } from '../../host/desktop/browser.ts';
import { installPackage } from './debian.ts';

/** Installs a browser if there is none. */
export function ensureBrowser() {
  if (!findBrowser()) installPackage('chromium');
  if (findBrowser()) return;
  console.error('Install Google Chrome, Microsoft Edge or Chromium: one of them shows the window.');
  process.exit(1);
}
