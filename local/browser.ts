import { findBrowser } from '../host/desktop/browser.ts';
import { installPackage } from './debian.ts';

/** Sees to the browser that shows the window. */
export function ensureBrowser() {
  if (!findBrowser()) installPackage('chromium');
  if (!findBrowser()) {
    throw new Error('Install Google Chrome, Microsoft Edge or Chromium: one of them shows the window.');
  }
}
