import { chromium } from 'playwright-core';
import { findBrowser } from '../../host/desktop/browser.ts';

/** The browser that the application's own window uses, without a window. */
export const launchBrowser = () => chromium.launch({ executablePath: findBrowser() });
