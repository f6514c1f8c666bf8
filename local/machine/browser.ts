import { findBrowser } from '../../host/desktop/browser.ts';
import { installPackage } from './debian.ts';

/** Sees to the browser that shows the window, without which there is nothing to do. */
export function ensureBrowser() {
  if (!findBrowser()) installPackage('chromium');
  if (findBrowser()) return;
  console.error('Install Google Chrome, Microsoft Edge or Chromium: one of them shows the window.');
  process.exit(1);
}
