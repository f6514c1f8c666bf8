import type { Page } from 'playwright-core';
import { findBrowser } from '../../host/desktop/browser.ts';
import { giveHands } from './hands.ts';

/** The browser that the application itself would use, but without a window. See `giveHands`. */
export async function launchBrowser() {
  const { chromium } = await import('playwright-core'); // most test files open no window
  const browser = await chromium.launch({ executablePath: findBrowser() });
  await giveHands(browser);
  return browser;
}

/** Where no graphics device draws it, the blur behind a dialog takes most of a test's time. */
export async function withoutBlur(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  const features = [{ name: 'prefers-reduced-transparency', value: 'reduce' }];
  await devtools.send('Emulation.setEmulatedMedia', { features });
}
