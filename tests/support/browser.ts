import { findBrowser } from '../../host/desktop/browser.ts';

/** The browser that the application's own window uses, without a window. */
export async function launchBrowser() {
  const { chromium } = await import('playwright-core'); // most test files open no window
  return chromium.launch({ executablePath: findBrowser() });
}
