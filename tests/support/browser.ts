import type { Browser, Page } from 'playwright-core';
import { findBrowser } from '../../host/desktop/browser.ts';
import { giveHands } from './hands.ts';

let browser: Promise<Browser> | undefined;

/** The browser that the application itself would use, but without a window. A worker keeps it for all its test files. */
export function openBrowser() {
  browser ??= launch();
  return browser;
}

export const openContexts = async () => (await browser)?.contexts() ?? [];

export async function closePages() {
  for (const context of await openContexts()) await context.close();
}

async function launch() {
  const { chromium } = await import('playwright-core'); // most test files open no window
  const launched = await chromium.launch({ executablePath: findBrowser() });
  await giveHands(launched);
  return launched;
}

/** Where no graphics device draws it, the blur behind a dialog takes most of a test's time. */
export async function withoutBlur(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  const features = [{ name: 'prefers-reduced-transparency', value: 'reduce' }];
  await devtools.send('Emulation.setEmulatedMedia', { features });
}
