import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, startBrowser } from './browser.ts';
import { createEncryption } from './encryption.ts';
import type { Desktop } from './index.ts';
import { acquireLock } from './lock.ts';
import { openInBrowser, userDataFolder } from './system.ts';
import { followTimeZone, openWindow, type ShellWindow } from './window.ts';

interface DesktopOptions {
  name: string;
  version: string;
  /** A PNG file. */
  icon: string;
  packaged: boolean;
  resources: string;
  /** Where the system's convention doesn't suit. */
  userData?: string;
}

export function createDesktop(options: DesktopOptions): Desktop {
  const { name, version, packaged, resources } = options;
  const userData = options.userData || userDataFolder(name);
  mkdirSync(userData, { recursive: true, mode: 0o700 });

  let releaseLock: (() => void) | null = null;
  let starting: Promise<Browser> | undefined;
  let window: ShellWindow | undefined;

  function browser(blankPage?: string) {
    starting ??= startBrowser({ name, profile: join(userData, 'browser'), blankPage });
    return starting;
  }

  async function endBrowser() {
    const running = await starting?.catch(() => undefined); // it may never have started
    starting = undefined;
    await running?.close();
  }

  return {
    name,
    version,
    packaged,
    userData,
    resources,
    encryption: createEncryption(name, userData),

    async acquireSingleInstanceLock(onSecondLaunch) {
      releaseLock = await acquireLock(userData, onSecondLaunch);
      return releaseLock !== null;
    },
    warmUp(blankPage) {
      browser(blankPage).catch(() => {}); // whoever opens the window hears of it
    },
    async openWindow(windowOptions) {
      if (window) await endBrowser(); // it makes one such window, when it starts
      const current = browser();
      window = await openWindow(await current, {
        ...windowOptions,
        // Else it was we who ended it.
        onClosed: () => starting === current && windowOptions.onClosed(),
      });
      return window;
    },
    isBrowserOutdated: async () => Boolean((await starting)?.isOutdated),
    followTimeZone() {
      starting?.then(followTimeZone).catch(() => {}); // a browser that starts later asks for it itself
    },
    openExternal: openInBrowser,
    showNotification(notice) {
      window?.notify({ ...notice, icon: `data:image/png;base64,${readFileSync(options.icon, 'base64')}` });
    },
    idleSeconds: () => window?.idleSeconds() ?? 0,
    isScreenLocked: () => window?.isScreenLocked() ?? false,

    async close() {
      // Unlike the browser's end, this lets the page send what was typed last.
      await Promise.race([window?.close().catch(() => {}), wait(2000)]);
      await endBrowser();
      releaseLock?.();
      releaseLock = null;
    },
  };
}
